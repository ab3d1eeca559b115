// placement_dialog.h: the settings of automatic placement.
#pragma once

namespace kdx {

void RunSetupAutoplaceDialog();  // command 489; then starts the placement

}  // namespace kdx
