// board_shape.h: where the outline on the keep-out layer leaves no room for components.
#pragma once

#include <vector>

#include "geometry/types.h"

namespace kdx {

// What of the area lies outside of the outline or on one of its lines, as rectangles. Just the lines when it is open.
std::vector<WorldBox> FindOutsideOfOutline(const WorldBox& area);

}  // namespace kdx
