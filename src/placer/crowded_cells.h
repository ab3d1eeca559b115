// crowded_cells.h: measures how well the connections of a placement can be routed.
#pragma once

#include <optional>
#include <span>

#include "common/function_ref.h"
#include "placer/placed_unit.h"

namespace kdx {

// Leads all connections roughly through a map of coarse cells, around what is full. Answers how much is too much in the
// end, in all cells together: the less, the less a router leaves open. Nothing when `goesOn` ended it.
std::optional<double> MeasureCrowding(std::span<const PlacedUnit> units, const PlacementTask& task,
                                      FunctionRef<bool()> goesOn);

}  // namespace kdx
