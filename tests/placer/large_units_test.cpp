// large_units_test.cpp: which units are arranged first, and together.
#include "placer/large_units.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>

#include "common/units.h"

namespace kdx {
namespace {

// Sixteen pins in a row, all on nets of their own from the first one on.
PlacedUnit MakeLong(int firstNet) {
  PlacedUnit unit;
  for (int n = 0; n < 16; ++n) {
    const WorldPoint at{Mil(50 * n), 0};
    unit.Pins.push_back({firstNet + n, at});
    unit.Lands.push_back({GrowBox({at.X, at.Y, at.X, at.Y}, Mil(15)), 0, firstNet + n});
  }
  unit.Body = {Mil(-50), Mil(-50), Mil(800), Mil(50)};
  unit.Slant = unit.Body;
  return unit;
}

TEST(LargeUnits, SocketsOnTheSameNetsStandInOneBlock) {
  std::array units = {MakeLong(0), MakeLong(100), MakeLong(0), PlacedUnit(), MakeLong(0)};
  units[3].Pins = {{0, {0, 0}}};
  units[3].Lands = {{{0, 0, Mil(20), Mil(20)}, 1, 0}};
  units[3].Body = units[3].Slant = {0, 0, Mil(20), Mil(20)};
  const PlacementTask task{{}, {0, 0, Mil(3000), Mil(2000)}, Mil(5), true, {}, 2, Mil(12), Mil(30)};
  ArrangeLargeUnits(units, task, 1, [] { return true; });
  EXPECT_FALSE(units[3].HasPlace);  // it is small
  std::array<WorldBox, 4> bodies;
  for (int n = 0; const int unit : {0, 2, 4, 1}) {
    ASSERT_TRUE(units[unit].HasPlace) << unit;
    WorldBox body = units[unit].Body;
    for (int turn = 0; turn < units[unit].Turn; ++turn) body = TurnBox(body);
    bodies[n++] = ShiftBox(body, units[unit].At);
    EXPECT_EQ(UnionBox(bodies[n - 1], task.Outline), task.Outline) << unit;
  }
  const WorldBox block = UnionBox(UnionBox(bodies[0], bodies[1]), bodies[2]);
  EXPECT_EQ(AreaOf(block), 3 * AreaOf(units[0].Body));  // side by side, without a gap
  EXPECT_EQ(OverlapOf(block, bodies[3]), 0);
}

}  // namespace
}  // namespace kdx
