// grid_router.h: the maze and smoothing passes: they search their way through the cells of the route grid, and rip up
// what stands in it.
#pragma once

#include "boarddb/records.h"
#include "router/tidy_tracks.h"

namespace kdx {

// Routes the parked connections with the passes that the settings ask for. The board lies on the route grid.
// `tidier`: from before the first pass whose tracks these may change.
void RunGridRouter(const TrackTidier& tidier);

// Routes one connection in the same way. All stay on their nets.
void RouteConnectionByMaze(Connection* connection);

}  // namespace kdx
