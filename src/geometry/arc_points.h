// arc_points.h: arcs as rows of straight pieces, for what can't hold them.
#pragma once

#include <vector>

#include "geometry/types.h"

namespace kdx {

// From the one end to the other, both included; no piece is further than `error` from the arc. A negative `sweep` runs
// clockwise.
std::vector<Point> PointsAlongArc(Point centre, Real radius, Real start, Real sweep, Real error);

}  // namespace kdx
