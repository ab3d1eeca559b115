// many_units_test.cpp: a board on which each unit looks only at those around it.
#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <vector>

#include "common/units.h"
#include "geometry/distances.h"
#include "placer/placement_refinement.h"

namespace kdx {
namespace {

// Places units by ImprovePlacement and RefinePlacement without a board database, and checks the
// result by geometry alone: inside the outline, on top of nothing and nearer to what they are
// joined to. The three constants tie the chain, its starting grid and the outlines together, so a
// change of one moves them all.
constexpr int count = 600, columns = 30;
constexpr Length pitch = Mil(200);

// Each is joined to the next one, and all to one net.
std::vector<PlacedUnit> MakeChain() {
  std::vector<PlacedUnit> units(count);
  // A shuffled list of the numbers 0 to 599 gives each unit a grid place of its own; the fixed
  // seed keeps the start the same from run to run.
  std::vector<int> places(count);
  for (int n = 0; n < count; ++n) places[n] = n;
  std::shuffle(places.begin(), places.end(), std::mt19937(1));
  for (int n = 0; n < count; ++n) {
    PlacedUnit& unit = units[n];
    // The right pin of unit 5 and the left pin of unit 6 are both on net 6. The last link is net
    // 600, so the common net has to be 601.
    unit.Pins = {{n, {Mil(-30), 0}}, {n + 1, {Mil(30), 0}}, {count + 1, {0, 0}}};
    for (const PlacedUnit::Pin& pin : unit.Pins)
      unit.Lands.push_back({GrowBox({pin.Place.X, 0, pin.Place.X, 0}, Mil(10)), 1, pin.Net});
    unit.Body = unit.Slant = {Mil(-50), Mil(-30), Mil(50), Mil(30)};
    // Place 31 is column 1 of row 1, which is 400, 400 mil.
    unit.At = {pitch * (places[n] % columns + 1), pitch * (places[n] / columns + 1)};
  }
  return units;
}

double LengthOfChain(const std::vector<PlacedUnit>& units) {
  double length = 0;
  for (int n = 1; n < count; ++n)
    length += double(ManhattanDistance(units[n - 1].At.X, units[n - 1].At.Y, units[n].At.X, units[n].At.Y));
  return length;
}

TEST(ManyUnits, ComeNearToWhatTheyAreJoinedToAndLieOnNothing) {
  std::vector<PlacedUnit> units = MakeChain();
  const double before = LengthOfChain(units);
  // One pitch is left free on each side: 6200 by 4200 mil.
  const WorldBox outline{0, 0, pitch * (columns + 1), pitch * (count / columns + 1)};
  ImprovePlacement(units, {{}, outline, Mil(10), true, {}, 2, Mil(12), Mil(30)}, [] { return true; });
  EXPECT_LT(LengthOfChain(units), before / 2);
  std::vector<WorldBox> bodies;
  for (const PlacedUnit& unit : units) {
    ASSERT_TRUE(unit.HasPlace);
    // The body is symmetric about its origin, so only odd turns change its box.
    const WorldBox body = ShiftBox(unit.Turn % 2 ? TurnBox(unit.Body) : unit.Body, unit.At);
    EXPECT_EQ(UnionBox(body, outline), outline);
    for (const WorldBox& other : bodies) EXPECT_EQ(OverlapOf(body, other), 0);
    bodies.push_back(body);
  }
}

TEST(ManyUnits, FindNoPlaceOnALine) {
  std::vector<PlacedUnit> units = MakeChain();
  // The callback says stop at its thousandth call, which bounds a search that cannot succeed: the
  // outline has no height.
  int looks = 1000;
  ImprovePlacement(units, {{}, {0, 0, pitch * columns, 0}, Mil(10), true, {}, 2, Mil(12), Mil(30)},
                   [&] { return --looks > 0; });
  EXPECT_TRUE(std::ranges::none_of(units, &PlacedUnit::HasPlace));
}

// The large one has pins at its corners, the other one lies on the other side.
TEST(ManyUnits, MayLieBehindOneAnotherWhereNoOtherPlaceIsLeft) {
  std::vector<PlacedUnit> units(2);
  // The large body covers 200 to 800 mil of a 1000 mil board. The strips left beside it are 200
  // mil wide, too narrow for the other unit's 420 mil, which does fit between the corner pins.
  for (const WorldPoint pin : {WorldPoint{-290, -290}, {290, -290}, {-290, 290}, {290, 290}}) {
    units[0].Holes.push_back(GrowBox({Mil(pin.X), Mil(pin.Y), Mil(pin.X), Mil(pin.Y)}, Mil(10)));
    units[0].Lands.push_back({units[0].Holes.back(), 0, -1});
  }
  units[0].Body = units[0].Slant = {Mil(-300), Mil(-300), Mil(300), Mil(300)};
  units[0].IsThrough = true;
  units[0].Movable = false;
  units[1].Body = units[1].Slant = {Mil(-210), Mil(-210), Mil(210), Mil(210)};
  units[1].Side = 2;
  units[0].At = units[1].At = {Mil(500), Mil(500)};
  const PlacementTask task{{}, {0, 0, Mil(1000), Mil(1000)}, Mil(10), true, {}, 2, Mil(12), Mil(30)};
  for (const bool farAround : {true, false}) {
    SCOPED_TRACE(farAround);
    farAround ? RefinePlacement(units, task, [](double) { return true; })
              : ImprovePlacement(units, task, [] { return true; });
    EXPECT_TRUE(units[1].HasPlace);
    EXPECT_EQ(UnionBox(ShiftBox(units[1].Body, units[1].At), task.Outline), task.Outline);
  }
}

}  // namespace
}  // namespace kdx
