// smoothing_pass.cpp: routes what is routed once more, with dearer vias and bends.
#include "router/smoothing_pass.h"

#include "boarddb/board.h"
#include "boarddb/connection.h"
#include "boarddb/lists.h"
#include "boarddb/walks.h"
#include "common/progress.h"
#include "router/copper_cells.h"
#include "router/grid_connection.h"
#include "router/maze_pass.h"
#include "router/move_costs.h"
#include "router/route_run.h"

namespace kdx {

namespace {

constexpr std::size_t mostDisplaced = 8;

int CountVias(Connection* connection) {
  int vias = 0;
  ForEachPrimitiveOfConnection(connection, [&](RoutedPrimitive* copper) { vias += copper->Kind == RecordKind::Via; });
  return vias;
}

// With no more vias than before, and all others in place.
bool SmoothAlone(Connection* connection) {
  RouteTrial trial;
  const int vias = CountVias(connection);
  trial.RipUp(connection);
  if (!RouteConnectionOnGrid(connection, trial, vias ? vias : GetMostVias()) || trial.GetGain() <= 0) return false;
  trial.Accept();
  return true;
}

// Straight through others, which find themselves another way, when that is better for all of them together.
bool SmoothThroughOthers(Connection* connection) {
  RouteTrial trial;
  trial.RipUp(connection);
  std::vector<Connection*> displaced;
  if (!RouteThroughOthers(connection, trial, displaced) || displaced.size() > mostDisplaced) return false;
  for (Connection* other : displaced)
    if (!RouteConnectionOnGrid(other, trial, GetMostVias())) return false;
  if (trial.GetGain() <= 0) return false;
  trial.Accept();
  return true;
}

// The old route comes back when the new one is no better.
bool Smooth(Connection* connection) {
  if (!IsConnectionRouted(connection)) return routeRun.PassRun > 0 && RouteWithRipUp(connection);
  if (!MayRipUp(connection)) return false;
  return SmoothAlone(connection) || (CountVias(connection) > 0 && SmoothThroughOthers(connection));
}

}  // namespace

void RunSmoothingPass() {
  for (Connection* connection = GetParkedConnections(); connection; AdvanceConnection(connection)) {
    if (OperationAborted) return;
    if (!ConnectionPassesRouteFilter(connection)) continue;
    if (Smooth(connection)) ++routeRun.RoutedInPass;
    RefreshRouteStatus();
  }
}

}  // namespace kdx
