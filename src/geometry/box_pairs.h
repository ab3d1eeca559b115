// box_pairs.h: which of many boxes overlap.
#pragma once

#include <span>

#include "common/function_ref.h"
#include "geometry/box_rows.h"

namespace kdx {

// Each two that overlap or touch, once, by their numbers.
void ForEachBoxPair(std::span<const NumberedBox> boxes, FunctionRef<void(int, int)> found);

}  // namespace kdx
