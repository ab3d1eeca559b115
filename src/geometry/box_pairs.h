// box_pairs.h: which of many boxes overlap.
#pragma once

#include <span>

#include "common/function_ref.h"
#include "geometry/types.h"

namespace kdx {

// Each two that overlap or touch, once, by their numbers. Boxes must be normalised.
void ForEachBoxPair(std::span<const WorldBox> boxes, FunctionRef<void(int, int)> found);

}  // namespace kdx
