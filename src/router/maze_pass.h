// maze_pass.h: routes what is open; where there is no way, other connections make room and find themselves another.
#pragma once

#include "boarddb/records.h"

namespace kdx {

// Whether it is routed. Never leaves fewer connections routed than before.
bool RouteWithRipUp(Connection* connection);

void RunMazePass();  // over the parked connections, in their order

}  // namespace kdx
