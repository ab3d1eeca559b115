// connection_order.cpp: rates and sorts the connections for the router.
#include "placer/connection_order.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "boarddb/board.h"
#include "boarddb/connection.h"
#include "boarddb/lists.h"
#include "boarddb/net.h"
#include "boarddb/settings.h"
#include "common/lists.h"
#include "common/units.h"
#include "placer/density_map.h"

namespace kdx {

namespace {

// The low 16 bits, which board files keep.
std::int16_t OrderKeyOf(const Pad& a, const Pad& b) {
  // In 64 bits, as differences and sums of coordinates could overflow an int.
  const std::int64_t length = std::abs(std::int64_t{a.X} - b.X) + std::abs(std::int64_t{a.Y} - b.Y);
  const std::int64_t corner = std::int64_t{std::min(a.X, b.X)} + std::min(a.Y, b.Y);
  // Pads at (100, 200) and (400, 600) have length 700 and corner 300: 70300, of which 4764 is
  // left. Keys wrap and can be negative, so a longer connection may have the smaller key.
  return static_cast<std::int16_t>(static_cast<std::uint64_t>(length * 100 + corner));
}

// What orders a connection; the smaller one is routed first.
auto RankOf(const Connection* connection) {
  const Pad *a = GetConnectionRealPadA(connection), *b = GetConnectionRealPadB(connection);
  const auto steps = [](std::int64_t sum) { return std::nearbyint(double(sum) / Mil(1000)); };
  // Upright ones come first, then level ones, then slanting ones and those without both pads.
  const int slant = !a || !b ? 2 : a->X == b->X ? 0 : a->Y == b->Y ? 1 : 2;
  // Compared from left to right; the minus puts the most crowded first. The sums group connections
  // by their middle, in steps of 500 mils.
  return std::tuple(GetNetPriority(GetConnectionNet(connection)), -connection->Density, slant,
                    a && b ? steps(std::int64_t{a->X} + b->X) : 0, a && b ? steps(std::int64_t{a->Y} + b->Y) : 0,
                    connection->OrderKey);
}

}  // namespace

void RateConnectionsByDensity() {
  Connection* first = GetParkedConnections();
  if (!first) return;
  const auto map = BuildRouterDensityMap(ToLength(GetRouterSettings().RouteGrid * 16));
  // All must be rated before the sort, since RankOf reads both values.
  for (Connection* connection = first; connection; AdvanceConnection(connection)) {
    const Pad *a = GetConnectionRealPadA(connection), *b = GetConnectionRealPadB(connection);
    connection->Density = map && a && b ? map->MeanDensity(a->X, a->Y, b->X, b->Y) : 0;
    connection->OrderKey = a && b ? OrderKeyOf(*a, *b) : 0;
  }
  // Sorting may put another connection first, so the head is stored again.
  SetParkedConnections(SortList(first, [](const Connection* a, const Connection* b) { return RankOf(a) < RankOf(b); }));
}

}  // namespace kdx
