// placement_refinement.h: shortens the connections of components that lie on the board without overlapping.
#pragma once

#include <span>

#include "common/function_ref.h"
#include "placer/placed_unit.h"

namespace kdx {

// Both move units to better places on the grid inside the outline and, when wanted, turn them. None lies on another one
// afterwards: those that find no room end above the outline, and have no place. `goesOn` is asked again and again, with
// the best places so far in `units`.

// Looks far around, and leaves the tracks room. The same units always end at the same places. `done` is the share of
// the work that lies behind, below 1.
void RefinePlacement(std::span<PlacedUnit> units, const PlacementTask& task, FunctionRef<bool(double done)> goesOn);

// Takes what is better at once.
void ImprovePlacement(std::span<PlacedUnit> units, const PlacementTask& task, FunctionRef<bool()> goesOn);

}  // namespace kdx
