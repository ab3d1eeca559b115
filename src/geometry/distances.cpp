// distances.cpp: how far points, segments and boxes lie apart.
#include "geometry/distances.h"

#include <cmath>
#include <cstdlib>

namespace kdx {

// Distances, and tests of nearness and overlap built on them. The measuring functions return the
// bare value; the tests shift their limits by the tolerance, so that rounding does not decide
// whether things touch.
bool RealsNearlyEqual(Real a, Real b) { return std::abs(a - b) < tolerance; }

Real Distance(Real x1, Real y1, Real x2, Real y2) {
  const Real dx = x2 - x1, dy = y2 - y1;
  return std::sqrt(dx * dx + dy * dy);
}

std::int64_t ManhattanDistance(Length x1, Length y1, Length x2, Length y2) {
  return std::abs(std::int64_t{x2} - x1) + std::abs(std::int64_t{y2} - y1);
}

Real PointToSegmentDistance(Real px, Real py, Real x1, Real y1, Real x2, Real y2) {
  const Real dx = x2 - x1, dy = y2 - y1, square = dx * dx + dy * dy;
  // The projection times the length: for (0, 0)-(10, 0) and the point (4, 3) it is 40 of 100, so
  // the foot lies between the ends and the distance is 30 / 10 = 3.
  const Real along = (px - x1) * dx + (py - y1) * dy;
  // Also takes a segment of length 0, so that the division below never meets a 0.
  if (!(along > 0)) return Distance(px, py, x1, y1);
  if (along >= square) return Distance(px, py, x2, y2);
  return std::abs((px - x1) * dy - (py - y1) * dx) / std::sqrt(square);
}

bool PointNearSegment(Real px, Real py, Real x1, Real y1, Real x2, Real y2, Real distance) {
  distance += tolerance;
  // Spares far points the root, and is the whole test for a segment of length 0.
  if (px < std::min(x1, x2) - distance || px > std::max(x1, x2) + distance) return false;
  if (py < std::min(y1, y2) - distance || py > std::max(y1, y2) + distance) return false;
  if (x1 == x2 && y1 == y2) return true;
  return PointToSegmentDistance(px, py, x1, y1, x2, y2) <= distance;
}

bool CirclesOverlap(Real x1, Real y1, Real x2, Real y2, Real r1, Real r2) {
  return Distance(x1, y1, x2, y2) < r1 + r2 + tolerance;
}

bool BoxesOverlap(const RealBox& a, const RealBox& b) {
  return b.X1 - tolerance <= a.X2 && a.X1 - tolerance <= b.X2 && b.Y1 - tolerance <= a.Y2 && a.Y1 - tolerance <= b.Y2;
}

bool BoxesOverlapByMargin(const RealBox& a, const RealBox& b) {
  return b.X1 + tolerance <= a.X2 && a.X1 + tolerance <= b.X2 && b.Y1 + tolerance <= a.Y2 && a.Y1 + tolerance <= b.Y2;
}

bool PointInBox(Real px, Real py, Real x1, Real y1, Real x2, Real y2) {
  return PointInBoxWithMargin(NormaliseBox(RealBox{x1, y1, x2, y2}), {px, py});
}

bool PointInBoxWithMargin(const RealBox& box, Point p) {
  return box.X1 <= p.X + tolerance && box.X2 >= p.X - tolerance && box.Y1 <= p.Y + tolerance &&
         box.Y2 >= p.Y - tolerance;
}

}  // namespace kdx
