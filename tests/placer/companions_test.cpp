// companions_test.cpp: which chip small parts belong to.
#include "placer/companions.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <vector>

#include "common/units.h"
#include "placer/placement_search.h"
#include "placer/supply_capacitors.h"

namespace kdx {
namespace {

// Builds small circuits out of two-row units and checks which chip a crystal or a supply capacitor
// is tied to, and that a placement search then brings it there. The tying functions write into the
// vector they are given: Leader is an index into that same vector, so the order of the units
// decides the expected numbers. Ties must be made before PlacementSearch is constructed, since it
// works from the tied units.
constexpr int ground = 0, supply = 1, none = -1;

// Two rows of pins, one of each pair on either side.
PlacedUnit MakeUnit(const std::vector<int>& nets, Length betweenRows = Mil(300), int side = 0,
                    Length pitch = Mil(100)) {
  PlacedUnit unit;
  // Even entries go to the left row and odd ones to the right, and each pair climbs by one pitch:
  // with the defaults entry 5 lies at 300, 200 mil.
  for (int n = 0; n < int(nets.size()); ++n) {
    const WorldPoint at{n % 2 * betweenRows, pitch * (n / 2)};
    unit.Lands.push_back({GrowBox({at.X, at.Y, at.X, at.Y}, Mil(20)), side, nets[n]});
    // A negative net leaves a land that takes room but gives no pin to connect.
    if (nets[n] >= 0) unit.Pins.push_back({nets[n], at});
    unit.Body = unit.Slant = UnionBox(unit.Body, GrowBox({at.X, at.Y, at.X, at.Y}, Mil(50)));
  }
  return unit;
}

TEST(Companions, SupplyCapacitorsServeNoPinHeaderButWhereThereIsNoChip) {
  const PlacedUnit header = MakeUnit({supply, ground, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11}, Mil(100));
  const PlacedUnit chip = MakeUnit({supply, 2, 3, 4, 5, ground}), capacitor = MakeUnit({supply, ground}, Mil(100), 1);
  std::vector<PlacedUnit> units = {header, chip, capacitor};
  TieSupplyCapacitors(units);
  // Index 1 is the chip, though the header comes first and carries both supply nets too.
  EXPECT_EQ(units[2].Leader, 1);
  units = {header, capacitor, capacitor};
  TieSupplyCapacitors(units);
  EXPECT_EQ(units[1].Leader, 0);
}

// Net 2 and 3 lead to the crystal.
TEST(Companions, ACrystalBelongsToTheChipThatBothItsPinsLeadTo) {
  const PlacedUnit crystal = MakeUnit({2, 3}), load = MakeUnit({2, ground}),
                   other = MakeUnit({3, 4, 5, 6, 7, 8, 9, 10});
  // The crystal is put in front at index 0, so leader 2 means the second unit of a case.
  const struct {
    std::string what;
    std::vector<PlacedUnit> units;  // after the crystal
    int leader;
    std::size_t ties;  // one for each pin of the chip that the crystal is joined to
  } cases[] = {
      {"both pins", {load, MakeUnit({2, 3, 4, 5, 6, 7, 8, 9})}, 2, 2},
      {"both, and one to another chip", {other, MakeUnit({2, 3, 4, 5, 6, 7, 8, 9})}, 2, 2},
      {"one through a resistor", {MakeUnit({3, 11}), MakeUnit({2, 11, 4, 5, 6, 7, 8, 9})}, 2, 1},
      {"one pin alone", {load, MakeUnit({3, 4, 5, 6, 7, 8, 9, 10})}, 2, 1},
      {"a pin of each of two chips", {other, MakeUnit({2, 4, 5, 6, 7, 8, 9, 10})}, none, 0},
      {"no chip", {load, MakeUnit({2, 3, 4})}, none, 0},
      {"with a resistor beside it that leads on to another chip",
       {other, MakeUnit({2, 3, 4, 5, 6, 7, 8, 9}), load, MakeUnit({3, ground}), MakeUnit({2, 3})},
       2,
       2},
  };
  for (const auto& [what, others, leader, ties] : cases) {
    std::vector<PlacedUnit> units = {crystal};
    units.insert(units.end(), others.begin(), others.end());
    TieCompanions(units);
    TieSupplyCapacitors(units);  // a crystal is none
    EXPECT_EQ(units[0].Leader, leader) << what;
    // With no leader the index is -1, and units[leader] below would read outside the vector.
    if (leader < 0) continue;
    // Ties are appended behind the two pins of the crystal itself, so they start at index 2. The
    // assertion ends the test before the loop could read past the pins.
    ASSERT_EQ(units[0].Pins.size(), 2 + ties) << what;
    const std::vector<PlacedUnit::Pin>& pins = units[leader].Pins;
    for (std::size_t tie = 2; tie < 2 + ties; ++tie)
      EXPECT_EQ(std::ranges::count(pins, units[0].Pins[tie].Net, &PlacedUnit::Pin::Net), 1) << what;
  }
}

WorldBox BoxOf(const PlacedUnit& unit) {
  WorldBox body = unit.Body;
  // The body is kept relative to the unit's own origin, so it has to be turned before it is
  // shifted to its place.
  for (int turn = 0; turn < unit.Turn; ++turn) body = TurnBox(body);
  return ShiftBox(body, unit.At);
}

// Small parts that are in the way go aside.
TEST(Companions, ACrystalIsDrawnToItsPinsPastWhatLiesThere) {
  std::vector<PlacedUnit> units = {MakeUnit({2, 3}), MakeUnit({2, 3, 4, 5, 6, 7, 8, 9})};
  units[0].At = {Mil(8000), Mil(8000)};
  units[1].At = {Mil(2000), Mil(2000)};
  // Four columns from 1500 to 2550 mil, two rows below the chip at 1700 and 1550 mil and two above
  // it at 2650 and 2800. Their nets, 10 to 25 and 30 to 45, occur once each, so nothing holds
  // these parts where they are.
  for (int n = 0; n < 16; ++n) {
    units.push_back(MakeUnit({10 + n, 30 + n}, Mil(100)));
    units.back().At = {Mil(1500) + n % 4 * Mil(350),
                       n < 8 ? Mil(1700) - n / 4 * Mil(150) : Mil(2350) + n / 4 * Mil(150)};
  }
  TieCompanions(units);
  const PlacementTask task{{}, {0, 0, Mil(10'000), Mil(10'000)}, Mil(5), true, {}, 2, Mil(12), Mil(30)};
  PlacementSearch(task, units, 1).DrawIn(Drawn::Crystals, [] { return true; });
  EXPECT_GT(OverlapOf(GrowBox(BoxOf(units[1]), Mil(300)), BoxOf(units[0])), 0);
  for (const PlacedUnit& a : units)
    for (const PlacedUnit& b : units) EXPECT_TRUE(&a == &b || OverlapOf(BoxOf(a), BoxOf(b)) == 0);
}

// The many tracks of a chip need room around it, but not from its own capacitors.
TEST(Companions, ASupplyCapacitorIsDrawnToAChipOfManyFinePins) {
  std::vector<int> nets = {supply, ground};
  while (nets.size() < 100) nets.push_back(int(nets.size()));
  // The last unit has the same hundred nets but rows only 100 mil apart, like a pin header.
  std::vector<PlacedUnit> units = {MakeUnit({supply, ground}, Mil(50), 1), MakeUnit(nets, Mil(300), 1, Mil(20)),
                                   MakeUnit(nets, Mil(100))};
  units[0].At = {Mil(3500), Mil(2000)};
  units[1].At = {Mil(2000), Mil(2000)};
  units[2].At = {Mil(8000), Mil(2000)};
  // Only the capacitor can move, so nearness at the end is its own doing.
  units[1].Movable = units[2].Movable = false;
  TieSupplyCapacitors(units);
  const PlacementTask task{{}, {0, 0, Mil(10'000), Mil(10'000)}, Mil(5), true, {}, 2, Mil(12), Mil(30)};
  PlacementSearch(task, units, 1).DrawIn(Drawn::All, [] { return true; });
  // At the start 1100 mil lie between the two bodies, from 2350 to 3450 mil.
  EXPECT_GT(OverlapOf(GrowBox(BoxOf(units[1]), Mil(200)), BoxOf(units[0])), 0);
}

}  // namespace
}  // namespace kdx
