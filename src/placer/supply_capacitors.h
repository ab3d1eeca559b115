// supply_capacitors.h: finds out which supply pin each capacitor serves.
#pragma once

#include <span>

#include "placer/placed_unit.h"

namespace kdx {

// Ties each capacitor between a supply net and ground to one pin of that net: each part with both nets gets its share,
// and each of its pins one in turn. The tie is a net of their own; `Leader` names the part. A capacitor that has a
// leader, but no nets, is tied to its middle. What is tied already keeps its ties: a crystal looks the same from here.
void TieSupplyCapacitors(std::span<PlacedUnit> units);

}  // namespace kdx
