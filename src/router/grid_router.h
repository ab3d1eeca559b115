// grid_router.h: the maze and smoothing passes: they search their way through the cells of the route grid, and rip up
// what stands in it.
#pragma once

#include "boarddb/records.h"
#include "common/function_ref.h"

namespace kdx {

// Routes the parked connections with the passes that the settings ask for. The board lies on the route grid.
void RunGridRouter();

// Routes the connections that `pick` answers, one by one until it answers null. They stay on their nets.
void RoutePickedConnections(FunctionRef<Connection*()> pick);

}  // namespace kdx
