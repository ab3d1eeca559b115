// route_run.cpp: the state of a routing run, and its filter.
#include "router/route_run.h"

#include <algorithm>

#include "boarddb/connection.h"
#include "boarddb/flags.h"
#include "boarddb/settings.h"
#include "boarddb/walks.h"

namespace kdx {

// Holds the state that the passes share, and answers what a run may work on: which connections and
// nets the filter lets through, and which layers have a direction. The layer partners and the
// connection counts are computed on request and then stored, so they must be refreshed when the
// settings or the board change.
RouteRun routeRun;
RouteRunSlots routeRunSlots;

// Gives a pointer to member, so that one result serves the counts of the pass and of the run.
// Whatever is neither via nor track counts as an arc, so pads must not be asked for.
int CopperCounts::*CountOf(RecordKind kind) {
  if (kind == RecordKind::Via) return &CopperCounts::Vias;
  return kind == RecordKind::Track ? &CopperCounts::Tracks : &CopperCounts::Arcs;
}

void RefreshRouteStatus() {
  // Calling an empty std::function throws, and the slot is empty while no window has filled it.
  if (routeRunSlots.Refresh) routeRunSlots.Refresh();
}

// What was ripped up passes even outside the filter, as it would otherwise stay open.
bool ConnectionPassesRouteFilter(const Connection* connection) {
  return IsConnectionRippedUp(connection) || IsConnectionChosen(connection);
}

// All limits that are set must hold together; for the selected components one marked end is
// enough.
bool IsConnectionChosen(const Connection* connection) {
  const RouteFilter& filter = routeRun.Filter;
  if (filter.Component && !ConnectionTouchesComponent(connection, filter.Component)) return false;
  if (filter.Net && GetConnectionNet(connection) != filter.Net) return false;
  return !filter.SelectedComponents || TestFlag(GetConnectionComponentA(connection), TraceMarkFlag) ||
         TestFlag(GetConnectionComponentB(connection), TraceMarkFlag);
}

bool NetPassesRouteFilter(const Net* net) { return !routeRun.Filter.Net || routeRun.Filter.Net == net; }

bool RunIsFiltered() { return routeRun.Filter.Component || routeRun.Filter.Net || routeRun.Filter.SelectedComponents; }

// The signal layer test comes first, so that the directions are read for such layers only.
bool IsRoutingLayer(int layer) { return IsSignalLayer(layer) && GetRouterSettings().LayerDirection[layer] != 0; }

bool AnyLayerHasDirection() {
  for (int layer = TopLayer; layer <= BottomLayer; ++layer)
    if (IsRoutingLayer(layer)) return true;
  return false;
}

void FillLayerPartners() {
  for (int layer = TopLayer; layer <= BottomLayer; ++layer) {
    // Odd layers pair with the next one and even layers with the one before: 3 with 4, and 4 with
    // 3.
    const int partner = layer % 2 ? layer + 1 : layer - 1;
    routeRun.LayerPartner[layer] = GetRouterSettings().BlindBuriedVias && IsRoutingLayer(partner) ? partner : 0;
  }
}

RouteMoment GetRouteMoment() { return {GetCurrentTime(), GetCurrentDate()}; }

void CountConnections() {
  routeRun.Connections = routeRun.RoutedConnections = 0;
  ForEachConnection([](Connection* connection) {
    ++routeRun.Connections;
    routeRun.RoutedConnections += IsConnectionRouted(connection);
  });
}

int CountRoutedPercent() {
  if (routeRun.Connections <= 0) return 0;
  // Adding half the divisor rounds to the nearest: 2 of 3 gives 201 / 3 = 67. So 199 of 200
  // already shows 100. The product is taken in 64 bits, as 100 times a large count could overflow
  // an int.
  return static_cast<int>((std::int64_t{routeRun.RoutedConnections} * 100 + routeRun.Connections / 2) /
                          routeRun.Connections);
}

}  // namespace kdx
