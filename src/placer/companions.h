// companions.h: finds out which small parts belong to one chip alone, as its crystal does.
#pragma once

#include <span>

#include "placer/placed_unit.h"

namespace kdx {

// Ties each part between two small nets to a pin of the chip that both of them lead to, or one when the other leads to
// none. The way may go through another small part, such as the resistor before a crystal.
void TieCompanions(std::span<PlacedUnit> units);

}  // namespace kdx
