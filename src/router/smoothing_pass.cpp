// smoothing_pass.cpp: routes what is routed once more, with dearer vias and bends.
#include "router/smoothing_pass.h"

#include "boarddb/board.h"
#include "boarddb/connection.h"
#include "boarddb/lists.h"
#include "boarddb/walks.h"
#include "common/progress.h"
#include "router/copper_cells.h"
#include "router/grid_connection.h"
#include "router/move_costs.h"
#include "router/route_run.h"

namespace kdx {

namespace {

int CountVias(Connection* connection) {
  int vias = 0;
  ForEachPrimitiveOfConnection(connection, [&](RoutedPrimitive* copper) { vias += copper->Kind == RecordKind::Via; });
  return vias;
}

// The old route comes back when the new one is no better.
bool Smooth(Connection* connection) {
  RouteTrial trial;
  if (!IsConnectionRouted(connection)) {
    if (!RouteConnectionOnGrid(connection, trial, GetMostVias())) return false;
    trial.Accept();
    return true;
  }
  if (!MayRipUp(connection)) return false;
  const double before = GetRouteCost(connection);
  const int vias = CountVias(connection);
  trial.RipUp(connection);
  if (!RouteConnectionOnGrid(connection, trial, vias ? vias : GetMostVias())) return false;
  if (GetRouteCost(connection) >= before) return false;
  trial.Accept();
  return true;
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
