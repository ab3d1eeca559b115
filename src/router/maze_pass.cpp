// maze_pass.cpp: routes what is open, and rips up what stands in the way.
#include "router/maze_pass.h"

#include <deque>

#include "boarddb/board.h"
#include "boarddb/connection.h"
#include "boarddb/lists.h"
#include "boarddb/pad.h"
#include "common/progress.h"
#include "router/copper_cells.h"
#include "router/grid_connection.h"
#include "router/rip_up_tree.h"
#include "router/route_grid.h"
#include "router/route_run.h"

namespace kdx {

namespace {

// A chain of connections that make room for each other ends after so many.
constexpr int longestChain = 40;

bool RouteByDisplacing(Connection* first) {
  RouteTrial trial;
  const int before = routeRun.RoutedConnections;
  std::deque<Connection*> waiting{first};
  for (int steps = 0; !waiting.empty() && steps < longestChain && !OperationAborted; ++steps) {
    Connection* const connection = waiting.front();
    waiting.pop_front();
    if (RouteConnectionOnGrid(connection, trial, GetMostVias())) continue;
    std::vector<Connection*> displaced;
    if (!RouteThroughOthers(connection, trial, displaced)) break;
    waiting.insert(waiting.end(), displaced.begin(), displaced.end());
  }
  if (OperationAborted || routeRun.RoutedConnections < before) return false;
  trial.Accept();
  return true;
}

}  // namespace

bool RouteWithRipUp(Connection* connection) {
  {
    RouteTrial trial;
    if (RouteConnectionOnGrid(connection, trial, GetMostVias())) {
      trial.Accept();
      return true;
    }
  }
  return RouteByDisplacing(connection) && IsConnectionRouted(connection);
}

void RunMazePass() {
  for (Connection* connection = GetParkedConnections(); connection; AdvanceConnection(connection)) {
    if (OperationAborted) return;
    if (IsConnectionRouted(connection) || !ConnectionPassesRouteFilter(connection)) continue;
    ++(RouteWithRipUp(connection) ? routeRun.RoutedInPass : routeRun.FailedInPass);
    RefreshRouteStatus();
  }
}

}  // namespace kdx
