// large_units.h: arranges the large components of a board before all others.
#pragma once

#include <span>

#include "common/function_ref.h"
#include "placer/placed_unit.h"

namespace kdx {

// Tries several arrangements and takes the one whose connections are shortest and least crowded. The small units have
// no places then. Ends as soon as `goesOn` says so.
void ArrangeLargeUnits(std::span<PlacedUnit> units, const PlacementTask& task, unsigned seed,
                       FunctionRef<bool()> goesOn);

}  // namespace kdx
