// pattern_route.cpp: routes single connections by fixed patterns.
#include "router/pattern_route.h"

#include "boarddb/connection.h"
#include "boarddb/connection_ends.h"
#include "boarddb/recorders.h"
#include "boarddb/settings.h"
#include "boarddb/slots.h"
#include "clearance/current_net.h"
#include "common/progress.h"
#include "router/line_patterns.h"
#include "router/route_run.h"
#include "router/tidy_tracks.h"

namespace kdx {

namespace {

// Tries the patterns with a horizontal and a vertical layer, which may be the same.
bool TryPair(int horizontal, int vertical) {
  const auto& directions = GetRouterSettings().LayerDirection;
  // Bit 1 of a layer's direction admits horizontal lines and bit 2 vertical ones, so a layer with
  // the value 3 passes both tests and can be paired with itself.
  if (!(directions[horizontal] & 1) || !(directions[vertical] & 2)) return false;
  // The patterns take no arguments and read their layers from the shared run state, so these must
  // be set before the first call.
  routeRun.HorizontalLayer = horizontal;
  routeRun.VerticalLayer = vertical;
  for (const LinePattern pattern : GetLinePatterns()) {
    if (OperationAborted) return false;
    if (pattern()) return true;
  }
  return false;
}

}  // namespace

void RouteConnectionOnLayerPairs() {
  routeRun.Routed = false;
  const auto tryPair = [](int horizontal, int vertical) {
    // The loops below run on after a success; without this test a later pair would overwrite the
    // result and the two layers.
    if (!routeRun.Routed && !OperationAborted) routeRun.Routed = TryPair(horizontal, vertical);
  };
  for (int layer = BottomLayer; layer >= TopLayer; --layer)
    if (routeRun.LayerPartner[layer]) tryPair(layer, routeRun.LayerPartner[layer]);
  // Then the other pairs, a layer with itself included; partners are skipped because they were
  // tried above.
  for (int horizontal = BottomLayer; horizontal >= TopLayer; --horizontal)
    for (int vertical = TopLayer; vertical <= BottomLayer; ++vertical)
      if (vertical != routeRun.LayerPartner[horizontal]) tryPair(horizontal, vertical);
}

void FinishConnection(Connection* connection) {
  UndrawRecord(connection);
  // The pass number is kept with the connection; pre-routed ones get 0.
  SetConnectionRouted(connection, routeRun.Pass);
  ++routeRun.RoutedInPass;
  ++routeRun.RoutedConnections;
  RefreshRouteStatus();
}

void RouteConnection(Connection* connection) {
  if (OperationAborted || IsConnectionRouted(connection) || !ConnectionPassesRouteFilter(connection)) return;
  if (!LoadConnectionEnds(connection)) return;
  const TrackTidier tidier(GetConnectionNet(connection));
  SetCurrentConnection(connection);
  RouteConnectionOnLayerPairs();
  if (routeRun.Routed) {
    FinishConnection(connection);
    tidier.Tidy();
  } else {
    ++routeRun.FailedInPass;
  }
  // The early returns above come before the connection is made current, so only this path has to
  // reset the net.
  SetCurrentNet(nullptr);
}

}  // namespace kdx
