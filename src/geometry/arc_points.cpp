// arc_points.cpp: the steps along an arc.
#include "geometry/arc_points.h"

#include <algorithm>
#include <cmath>

#include "geometry/angles.h"
#include "geometry/arcs.h"

namespace kdx {

// Divides the sweep into equal steps, using that a chord over s radians strays about radius * s² /
// 8. Radius 100 and error 0.5 allow 0.2 radians, so 90 degrees take 8 pieces.
std::vector<Point> PointsAlongArc(Point centre, Real radius, Real start, Real sweep, Real error) {
  const Real step = RadiansToDegrees(std::sqrt(8 * error / std::max(radius, error)));
  const int count = std::max(static_cast<int>(std::ceil(std::abs(sweep) / step)), 1);
  std::vector<Point> points;
  for (int i = 0; i <= count; ++i)
    points.push_back(PointOnCircle(centre.X, centre.Y, radius, NormaliseAngle(start + sweep * i / count)));
  return points;
}

}  // namespace kdx
