// large_units.cpp: alike units on the same nets, such as the sockets of a memory, are moved as one block.
#include "placer/large_units.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <limits>
#include <optional>
#include <vector>

#include "placer/crowded_cells.h"
#include "placer/placement_search.h"

namespace kdx {

namespace {

constexpr std::size_t largeFrom = 16;  // lands
constexpr int tries = 5;
constexpr double crowdingWeight = 0.2;  // of what is too much in the cells, as so many inches of connections

struct Member {
  int Unit;
  WorldPoint Offset;  // of its reference point from that of the block
};

struct Blocks {
  std::vector<PlacedUnit> Units;
  std::vector<std::vector<Member>> Members;
};

std::vector<int> NetsOf(const PlacedUnit& unit) {
  std::vector<int> nets;
  for (const PlacedUnit::Pin& pin : unit.Pins) nets.push_back(pin.Net);
  std::sort(nets.begin(), nets.end());
  nets.erase(std::unique(nets.begin(), nets.end()), nets.end());
  return nets;
}

// Of the same size, and on half of the nets.
bool BelongTogether(const PlacedUnit& a, const PlacedUnit& b) {
  const auto isSameLength = [](Length x, Length y) { return std::abs(x - y) < Mil(0.5); };
  if (!a.Movable || !b.Movable || a.IsAslant || b.IsAslant || a.Side != b.Side || a.Lands.size() != b.Lands.size() ||
      !isSameLength(a.Body.X2 - a.Body.X1, b.Body.X2 - b.Body.X1) ||
      !isSameLength(a.Body.Y2 - a.Body.Y1, b.Body.Y2 - b.Body.Y1))
    return false;
  const std::vector<int> own = NetsOf(a), other = NetsOf(b);
  std::vector<int> both;
  std::set_intersection(own.begin(), own.end(), other.begin(), other.end(), std::back_inserter(both));
  return 2 * both.size() >= own.size();
}

// Beside the others, long side to long side.
void Join(PlacedUnit& block, std::vector<Member>& members, const PlacedUnit& unit, int number) {
  const WorldBox &own = unit.Body, &all = block.Body;
  const WorldPoint by = own.X2 - own.X1 >= own.Y2 - own.Y1 ? WorldPoint{all.X1 - own.X1, all.Y2 - own.Y1}
                                                           : WorldPoint{all.X2 - own.X1, all.Y1 - own.Y1};
  for (const PlacedUnit::Pin& pin : unit.Pins)
    block.Pins.push_back({pin.Net, {pin.Place.X + by.X, pin.Place.Y + by.Y}});
  for (const PlacedUnit::Land& land : unit.Lands) block.Lands.push_back({ShiftBox(land.Box, by), land.Side, land.Net});
  for (const WorldBox& hole : unit.Holes) block.Holes.push_back(ShiftBox(hole, by));
  block.Body = UnionBox(all, ShiftBox(own, by));
  members.push_back({number, by});
}

Blocks JoinLargeUnits(std::span<const PlacedUnit> units) {
  Blocks blocks;
  std::vector<bool> isTaken(units.size());
  for (std::size_t n = 0; n < units.size(); ++n) {
    if (isTaken[n] || units[n].Lands.size() < largeFrom) continue;
    PlacedUnit& block = blocks.Units.emplace_back(units[n]);
    std::vector<Member>& members = blocks.Members.emplace_back(std::vector<Member>{{int(n), {0, 0}}});
    block.Leader = -1;
    block.HasPlace = !block.Movable;
    for (std::size_t other = n + 1; other < units.size(); ++other)
      if (!isTaken[other] && BelongTogether(units[n], units[other])) {
        Join(block, members, units[other], int(other));
        isTaken[other] = true;
      }
  }
  return blocks;
}

void PutMembers(const Blocks& blocks, std::span<PlacedUnit> units) {
  for (std::size_t n = 0; n < blocks.Units.size(); ++n) {
    const PlacedUnit& block = blocks.Units[n];
    for (const auto& [unit, offset] : blocks.Members[n]) {
      WorldPoint by = offset;
      for (int turn = 0; turn < block.Turn; ++turn) by = {-by.Y, by.X};
      units[unit].At = {block.At.X + by.X, block.At.Y + by.Y};
      units[unit].Turn = block.Turn;
      units[unit].HasPlace = block.HasPlace;
    }
  }
}

}  // namespace

void ArrangeLargeUnits(std::span<PlacedUnit> units, const PlacementTask& task, unsigned seed,
                       FunctionRef<bool()> goesOn) {
  for (PlacedUnit& unit : units) unit.HasPlace = !unit.Movable;
  const Blocks blocks = JoinLargeUnits(units);
  if (blocks.Units.empty()) return;
  PlacementSearch::Cost least{std::numeric_limits<double>::max(), 0};
  for (int n = 0; n < tries; ++n) {
    Blocks trial = blocks;
    PlacementSearch search(task, trial.Units, seed * unsigned(tries) + unsigned(n));
    if (!search.HasWork()) return;
    search.Arrange(Arrangement::Roomy, goesOn);
    PlacementSearch::Cost cost = search.Total();
    if (cost >= least) continue;
    const std::optional<double> excess = MeasureCrowding(trial.Units, task, goesOn);
    if (!excess) return;
    cost.Rest += crowdingWeight * Mil(1000) * *excess;
    if (cost >= least) continue;
    least = cost;
    PutMembers(trial, units);
  }
}

}  // namespace kdx
