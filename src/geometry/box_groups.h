// box_groups.h: which of many things hang together, where only those touch whose boxes overlap.
#pragma once

#include <span>

#include "common/function_ref.h"
#include "common/joined_numbers.h"
#include "geometry/box_rows.h"

namespace kdx {

// Joins those that touch, by the numbers of their boxes. `doTouch` is asked about those of different groups only: where
// much hangs together, that takes far fewer questions than there are boxes that overlap.
using TouchTest = FunctionRef<bool(const NumberedBox&, const NumberedBox&)>;
void JoinTouching(JoinedNumbers& groups, std::span<const NumberedBox> boxes, TouchTest doTouch);

}  // namespace kdx
