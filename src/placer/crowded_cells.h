// crowded_cells.h: tells before any routing where a placement leaves too little room for tracks.
#pragma once

#include <optional>
#include <span>

#include "common/function_ref.h"
#include "placer/placed_unit.h"

namespace kdx {

// Leads all connections roughly through a map of coarse cells on two layers, around what is full. Answers how many
// cells hold more than they can in the end: the fewer, the less a router leaves open. Nothing when `goesOn` ended it.
std::optional<int> CountCrowdedCells(std::span<const PlacedUnit> units, const WorldBox& outline,
                                     FunctionRef<bool()> goesOn);

}  // namespace kdx
