// density_map_test.cpp: the raster of how crowded the board is, and the order that the router takes from it.
#include "placer/density_map.h"

#include <gtest/gtest.h>

#include "placer/connection_order.h"
#include "support/boards.h"

namespace kdx {
namespace {

// Builds a density raster from tracks laid close together, then lets the router's connections be
// rated by such a map and reads their order back from the parked list. Board extents are computed
// first in both cases, after the last primitive has been placed.
TEST(DensityMap, CountsCopperUpToItsLimit) {
  const TestBoard board;
  // All twenty lie within 19 mil, so they crowd into one row of 50 mil cells.
  for (int i = 0; i < 20; ++i) PlaceTrack(Mil(1000), Mil(1000 + i), Mil(2000), Mil(1000 + i));
  ComputeBoardExtents();
  const auto map = BuildDensityMap();
  ASSERT_TRUE(map);
  EXPECT_EQ(map->CellSize, Mil(50));
  // Smoothed: the row above holds nothing.
  EXPECT_EQ(map->Cells[0][0], 8);
  EXPECT_EQ(map->Cells[10][1], 5);
}

TEST(DensityMap, OrdersConnectionsByPriorityThenByCrowd) {
  const TestBoard board;
  Component* part = PlaceComponent(0, 0, 0);
  const auto place = [&](const char* name, int x1, int y1, int x2, int y2) {
    return PlaceNet(name, {PlacePad(Mil(x1), Mil(y1), part), PlacePad(Mil(x2), Mil(y2), part)});
  };
  place("slanting", 6000, 1000, 7000, 2000);
  place("upright", 8000, 5000, 8000, 6000);
  place("crowded", 1000, 1000, 1100, 1100);
  // Priority 0 puts this net first, although it was made last and is the longest.
  place("urgent", 3000, 8000, 9000, 8000)->Priority = 0;
  ComputeBoardExtents();
  const ParkedConnectionsScope parked;
  RateConnectionsByDensity();
  std::vector<std::string> order;
  for (Connection* connection = GetParkedConnections(); connection; AdvanceConnection(connection))
    order.push_back(GetNetName(GetConnectionNet(connection)));
  EXPECT_EQ(order, (std::vector<std::string>{"urgent", "crowded", "upright", "slanting"}));
}

}  // namespace
}  // namespace kdx
