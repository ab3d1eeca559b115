// maze_pass.h: routes what is open; where there is no way, other connections make room and find themselves another.
#pragma once

#include <deque>

#include "router/route_changes.h"

namespace kdx {

// Routes the waiting connections one after the other. Where there is no way others make room, and wait as well. False
// when some still wait after so many steps, or when it becomes clear that they will.
bool RouteInTurn(std::deque<Connection*> waiting, RouteTrial& trial, std::size_t mostSteps);

// Whether it is routed. Never leaves fewer connections routed than before.
bool RouteWithRipUp(Connection* connection);

void RunMazePass();  // over the parked connections, in their order

}  // namespace kdx
