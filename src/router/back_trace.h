// back_trace.h: the way that a search has found, as runs of track.
#pragma once

#include "router/path_commit.h"
#include "router/path_search.h"

namespace kdx {

// From the target pad to the start pad, with the runs between the pads and the grid. A run without length is left out.
// False when the marks lead nowhere or the way has more than 1000 runs.
bool TraceBack(PathSearch& search, Path& path);

}  // namespace kdx
