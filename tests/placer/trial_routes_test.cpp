// trial_routes_test.cpp: what tells quickly how well a placement can be routed.
#include "placer/trial_routes.h"

#include <gtest/gtest.h>

#include <random>

#include "common/units.h"
#include "placer/crowded_cells.h"

namespace kdx {
namespace {

// Ten pins above one another, on the nets from the first one on or from the last one.
PlacedUnit MakeRow(WorldPoint at, bool isReversed) {
  PlacedUnit row;
  constexpr int pins = 10;
  for (int n = 0; n < pins; ++n)
    row.Lands.push_back({{Mil(-25), Mil(20 * n - 5), Mil(25), Mil(20 * n + 5)}, 1, isReversed ? pins - 1 - n : n});
  row.At = at;
  return row;
}

const PlacementTask task{{}, {0, 0, Mil(1000), Mil(1000)}, Mil(5), true, {}, 2, Mil(12), Mil(30)};

double CostOf(const std::vector<PlacedUnit>& units) {
  TrialRoutes routes(task, units);
  EXPECT_TRUE(routes.RouteAll([] { return true; }));
  return routes.Cost();
}

TEST(TrialRoutes, CrossingConnectionsCostMore) {
  const auto facing = [](bool isReversed) {
    return CostOf({MakeRow({Mil(200), Mil(400)}, false), MakeRow({Mil(600), Mil(400)}, isReversed)});
  };
  EXPECT_GT(facing(true), facing(false) + Mil(1000));
}

TEST(Crowding, IsWorstWhereConnectionsCrossInANarrowGap) {
  const auto crowding = [](Length gap, bool isReversed) {
    const std::vector<PlacedUnit> units = {MakeRow({Mil(300), Mil(400)}, false),
                                           MakeRow({Mil(300) + gap, Mil(400)}, isReversed)};
    return *MeasureCrowding(units, task, [] { return true; });
  };
  EXPECT_GT(crowding(Mil(150), true), crowding(Mil(500), true));
  EXPECT_GT(crowding(Mil(150), true), crowding(Mil(150), false));
}

TEST(TrialRoutes, FollowWhatMovesAndComeBackWithIt) {
  std::vector<PlacedUnit> units = {MakeRow({Mil(100), Mil(100)}, false), MakeRow({Mil(400), Mil(500)}, true),
                                   MakeRow({Mil(700), Mil(800)}, false)};
  TrialRoutes routes(task, units);
  ASSERT_TRUE(routes.RouteAll([] { return true; }));
  std::mt19937 random(1);
  for (int step = 0; step < 100; ++step) {
    const double before = routes.Cost();
    const std::vector<PlacedUnit> old = units;
    PlacedUnit& unit = units[random() % units.size()];
    unit.At = {Mil(200 + random() % 600), Mil(200 + random() % 600)};
    unit.Turn = int(random() % 4);
    const double most = step % 3 == 0 ? 2 * before : before;
    const bool isCheapEnough = routes.Follow(most);
    ASSERT_LE(isCheapEnough ? routes.Cost() : 0, most);
    if (isCheapEnough && step % 3 == 0) continue;
    units = old;
    routes.TakeBack();
    ASSERT_EQ(routes.Cost(), before) << step;
  }
  // As cheap as if they had been routed here at once, but for what the order of the nets makes.
  EXPECT_NEAR(routes.Cost(), CostOf(units), 0.3 * routes.Cost());
}

}  // namespace
}  // namespace kdx
