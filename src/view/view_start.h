// view_start.h: makes the view known to the folders below it.
#pragma once

namespace kdx {

// Once, at start-up: from then on commands and undo redraw what they change.
void InitViewDefaults();

}  // namespace kdx
