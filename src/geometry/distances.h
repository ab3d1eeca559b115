// distances.h: how far points, segments and boxes lie apart.
#pragma once

#include "geometry/types.h"

namespace kdx {

// What lies closer than this counts as touching.
inline constexpr Real tolerance = 0.001;

bool RealsNearlyEqual(Real a, Real b);

Real Distance(Real x1, Real y1, Real x2, Real y2);
std::int64_t ManhattanDistance(Length x1, Length y1, Length x2, Length y2);
Real PointToSegmentDistance(Real px, Real py, Real x1, Real y1, Real x2, Real y2);

// Whether the point lies within `distance` of the segment. A segment of length 0 counts as a square of that half-width.
bool PointNearSegment(Real px, Real py, Real x1, Real y1, Real x2, Real y2, Real distance);

bool CirclesOverlap(Real x1, Real y1, Real x2, Real y2, Real r1, Real r2);

// Boxes must be normalised. Those that touch overlap; for the second test they must share at least the tolerance.
bool BoxesOverlap(const RealBox& a, const RealBox& b);
bool BoxesOverlapByMargin(const RealBox& a, const RealBox& b);

constexpr bool BoxesOverlap(const WorldBox& a, const WorldBox& b) {
  return b.X1 <= a.X2 && a.X1 <= b.X2 && b.Y1 <= a.Y2 && a.Y1 <= b.Y2;
}

// The corners of the box may come in any order.
bool PointInBox(Real px, Real py, Real x1, Real y1, Real x2, Real y2);
inline bool PointInBox(Real px, Real py, const WorldBox& box) {
  return PointInBox(px, py, box.X1, box.Y1, box.X2, box.Y2);
}
bool PointInBoxWithMargin(const RealBox& box, Point p);

}  // namespace kdx
