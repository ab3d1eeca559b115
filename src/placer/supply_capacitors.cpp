// supply_capacitors.cpp: shares the capacitors of each pair of supply nets out among the parts on both.
#include "placer/supply_capacitors.h"

#include <algorithm>
#include <map>
#include <utility>
#include <vector>

namespace kdx {

namespace {

constexpr int leastSupply = 3;                // pads on a supply net
constexpr std::size_t headerFrom = 4;         // pins: what has three is as often a regulator
constexpr Length mostBetweenRows = Mil(200);  // of a pin header; those of chips stand farther apart

// It serves no one: its capacitors belong to chips, as long as there are any.
bool IsPinHeader(const PlacedUnit& unit) {
  if (unit.Lands.size() < headerFrom) return false;
  // Inside out at first, so that the first middle joined to it becomes the whole box.
  WorldBox pins{maxCoordinate, maxCoordinate, -maxCoordinate, -maxCoordinate};
  for (const PlacedUnit::Land& land : unit.Lands) {
    if (land.Side != 0) return false;
    const WorldPoint middle = MiddleOf(land.Box);
    pins = UnionBox(pins, {middle.X, middle.Y, middle.X, middle.Y});
  }
  // A single row gives 0 here and two rows 100 mil apart give 100, but rows 300 mil apart are no
  // header.
  return std::min(pins.X2 - pins.X1, pins.Y2 - pins.Y1) < mostBetweenRows;
}

struct Consumer {
  int Unit;
  std::vector<WorldPoint> Pins;  // on the supply net
  int Share = 0, Served = 0;     // capacitors
};

std::vector<Consumer> FindConsumers(std::span<const PlacedUnit> units, int supply, int ground) {
  std::vector<Consumer> consumers;
  for (int i = 0; i < int(units.size()); ++i) {
    if (units[i].Lands.size() < 3) continue;
    Consumer consumer{i, {}};
    bool hasGround = false;
    for (const PlacedUnit::Land& land : units[i].Lands) {
      hasGround |= land.Net == ground;
      if (land.Net == supply) consumer.Pins.push_back(MiddleOf(land.Box));
    }
    if (hasGround && !consumer.Pins.empty()) consumers.push_back(std::move(consumer));
  }
  const auto isHeader = [&](const Consumer& consumer) { return IsPinHeader(units[consumer.Unit]); };
  // Headers go only if another part remains; a list of nothing but headers stays whole.
  if (!std::all_of(consumers.begin(), consumers.end(), isHeader)) std::erase_if(consumers, isHeader);
  return consumers;
}

// Everybody gets one, the parts with most pads first; then the more, the more supply pins there are.
std::vector<Consumer*> ShareOut(std::span<const PlacedUnit> units, std::vector<Consumer>& consumers,
                                std::size_t count) {
  // `consumers` must not be empty, and must not grow while these pointers into it are in use.
  std::vector<Consumer*> served;
  // The leading 1 puts whoever has nothing yet before all others. With five capacitors, a part of
  // 48 pads and 4 supply pins and one of 8 pads and 1 pin get one each; then 4/2, 4/3 and 4/4 all
  // beat 1/2, so the first ends with four.
  const auto need = [&](const Consumer& consumer) {
    return consumer.Share == 0 ? std::pair(1, double(units[consumer.Unit].Lands.size()))
                               : std::pair(0, double(consumer.Pins.size()) / (consumer.Share + 1));
  };
  while (served.size() < count) {
    const auto next = std::max_element(consumers.begin(), consumers.end(),
                                       [&](const Consumer& a, const Consumer& b) { return need(a) < need(b); });
    ++next->Share;
    served.push_back(&*next);
  }
  return served;
}

}  // namespace

void TieSupplyCapacitors(std::span<PlacedUnit> units) {
  std::map<int, int> pads;
  int nets = 0;
  for (const PlacedUnit& unit : units)
    for (const PlacedUnit::Land& land : unit.Lands) ++pads[land.Net], nets = std::max(nets, land.Net + 1);
  // Numbers from here on belong to no land, so a pin that has one is a tie. New ties start above
  // those that exist already.
  const int firstTie = nets;
  for (const PlacedUnit& unit : units)
    for (const PlacedUnit::Pin& pin : unit.Pins) nets = std::max(nets, pin.Net + 1);
  const auto isTied = [&](const PlacedUnit& unit) {
    return std::ranges::any_of(unit.Pins, [&](const PlacedUnit::Pin& pin) { return pin.Net >= firstTie; });
  };
  const auto tie = [&](PlacedUnit& capacitor, WorldPoint own, int leader, WorldPoint pin) {
    // Both ends get the same number; it moves on only with the second.
    capacitor.Pins.push_back({nets, own});
    units[leader].Pins.push_back({nets++, pin});
    capacitor.Leader = leader;
  };

  std::map<std::pair<int, int>, std::vector<int>> capacitors;  // by supply and ground
  for (int i = 0; i < int(units.size()); ++i) {
    PlacedUnit& unit = units[i];
    // This comes before the test for ties, which then passes over the unit.
    if (unit.Leader >= 0 && unit.Pins.empty())
      tie(unit, MiddleOf(unit.Body), unit.Leader, MiddleOf(units[unit.Leader].Body));
    if (!unit.Movable || unit.Lands.size() != 2 || isTied(unit)) continue;
    int supply = unit.Lands[0].Net, ground = unit.Lands[1].Net;
    if (supply < 0 || ground < 0 || supply == ground) continue;
    // The net with more pads counts as ground. The capacitor's own pad counts too: a net of it and
    // one chip pad has 2 and is no supply.
    if (pads[supply] > pads[ground]) std::swap(supply, ground);
    if (pads[supply] >= leastSupply) capacitors[{supply, ground}].push_back(i);
  }
  for (auto& [pair, own] : capacitors) {
    const int supply = pair.first;
    std::vector<Consumer> consumers = FindConsumers(units, supply, pair.second);
    if (consumers.empty()) continue;
    // The smallest ones serve first.
    std::stable_sort(own.begin(), own.end(),
                     [&](int a, int b) { return AreaOf(units[a].Body) < AreaOf(units[b].Body); });
    // All shares must be known before the first pin is chosen, since the choice divides by them.
    const std::vector<Consumer*> served = ShareOut(units, consumers, own.size());
    for (std::size_t n = 0; n < own.size(); ++n) {
      Consumer& consumer = *served[n];
      // Spreads the share evenly over the pins: 4 capacitors on 6 pins take pins 0, 1, 3 and 4,
      // and 4 on 2 pins take 0, 0, 1 and 1. `Served` stays below `Share`, so the index stays in
      // range.
      const std::size_t pin = std::size_t(consumer.Served++) * consumer.Pins.size() / consumer.Share;
      PlacedUnit& capacitor = units[own[n]];
      // The tie replaces the pin on the whole supply net; the one on ground stays.
      std::erase_if(capacitor.Pins, [&](const PlacedUnit::Pin& each) { return each.Net == supply; });
      const PlacedUnit::Land& land = capacitor.Lands[capacitor.Lands[0].Net == supply ? 0 : 1];
      tie(capacitor, MiddleOf(land.Box), consumer.Unit, consumer.Pins[pin]);
    }
  }
}

}  // namespace kdx
