// close_routes_test.cpp: what of a placement stays open when real distances count.
#include "placer/close_routes.h"

#include <gtest/gtest.h>

#include <array>
#include <vector>

#include "common/units.h"

namespace kdx {
namespace {

// Connections on one layer whose only way is through the gap of a wall.
int CountOpenThrough(double gap, int connections) {
  const PlacementTask task{{}, {0, 0, Mil(1000), Mil(1000)}, Mil(5), true, {}, 1, Mil(12), Mil(30)};
  PlacedUnit wall, pads;
  wall.Lands = {{{0, Mil(490), Mil(500), Mil(510)}, 1, -1}, {{Mil(500 + gap), Mil(490), Mil(1000), Mil(510)}, 1, -1}};
  for (int net = 0; net < connections; ++net)
    for (double y : {300.0, 700.0}) {
      const double x = 400 + 200 * net;
      pads.Lands.push_back({{Mil(x), Mil(y), Mil(x + 20), Mil(y + 20)}, 1, net});
    }
  const std::vector<PlacedUnit> units = {wall, pads};
  return CloseRoutes(task, units, 0).CountOpen([] { return true; });
}

TEST(CloseRoutes, LeaveOpenWhatFindsNoRoomBetweenPads) {
  const struct {
    double Gap;  // a track with its clearances takes 18 mil, two of them 30
    int Connections, Open;
  } cases[] = {{12, 1, 1}, {24, 1, 0}, {24, 2, 1}, {48, 2, 0}};
  for (const auto& [gap, connections, open] : cases)
    EXPECT_EQ(CountOpenThrough(gap, connections), open) << gap << ", " << connections;
}

// A pad within a ring of others is left by a via, where it has room for one.
TEST(CloseRoutes, KnowWhereAViaFits) {
  const auto countOpen = [](double room) {
    const PlacementTask task{{}, {0, 0, Mil(1000), Mil(1000)}, Mil(5), true, {}, 2, Mil(12), Mil(30)};
    PlacedUnit ring, pads;
    const double low = 500 - room, high = 500 + room;
    for (const auto& [x1, y1, x2, y2] : {std::array{low - 20, low - 20, high + 20, low},
                                         {low - 20, high, high + 20, high + 20},
                                         {low - 20, low, low, high},
                                         {high, low, high + 20, high}})
      ring.Lands.push_back({{Mil(x1), Mil(y1), Mil(x2), Mil(y2)}, 1, -1});
    pads.Lands = {{{Mil(495), Mil(495), Mil(505), Mil(505)}, 1, 0}, {{Mil(800), Mil(800), Mil(810), Mil(810)}, 1, 0}};
    const std::vector<PlacedUnit> units = {ring, pads};
    return CloseRoutes(task, units, 0).CountOpen([] { return true; });
  };
  EXPECT_EQ(countOpen(15), 1);
  EXPECT_EQ(countOpen(40), 0);
}

}  // namespace
}  // namespace kdx
