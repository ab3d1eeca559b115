// intersections.cpp: where segments and circles meet.
#include "geometry/intersections.h"

#include <cmath>

namespace kdx {

// Finds meeting points in closed form. For a circle and a segment, the centre is split into a part
// along the segment's direction and a part away from it; two circles are met from the middle of
// their common chord. Two segments first try their ends and then solve for the crossing of their
// lines. Solutions that nearly coincide are returned as one point.
Line SegmentDirection(const Segment& s) {
  const Real length = Distance(s.X1, s.Y1, s.X2, s.Y2);
  return {s.X1, s.Y1, (s.X1 - s.X2) / length, (s.Y1 - s.Y2) / length};
}

Intersections CircleSegmentIntersections(const Circle& circle, const Segment& segment) {
  if (segment.X1 == segment.X2 && segment.Y1 == segment.Y2) return {};
  const Point ends[] = {{segment.X1, segment.Y1}, {segment.X2, segment.Y2}};
  Intersections found;
  for (const Point& end : ends)
    if (RealsNearlyEqual(Distance(circle.X, circle.Y, end.X, end.Y), circle.Radius))
      (found.Count++ == 0 ? found.P1 : found.P2) = end;
  if (found.Count == 2) return found;

  const Line line = SegmentDirection(segment);
  const Real dx = circle.X - line.X, dy = circle.Y - line.Y;
  // The direction runs backwards, so places on the segment are 0 or negative: (0, 0)-(10, 0) and a
  // circle of radius 3 about (5, 0) give `along` -5 and the points at -8 and -2, which are x = 8
  // and x = 2.
  const Real away = line.DX * dy - line.DY * dx, along = line.DX * dx + line.DY * dy;
  const Real square = circle.Radius * circle.Radius - away * away;
  // The line misses the circle, but an end that lies within the tolerance of it still counts.
  if (square < 0) return found;
  const Real half = RealsNearlyEqual(0, square) ? 0 : std::sqrt(square);
  const RealBox box = NormaliseBox(RealBox{segment.X1, segment.Y1, segment.X2, segment.Y2});
  // An end found above would be met again below and counted twice.
  found = {};
  for (const Real at : {along - half, along + half}) {
    const Point p = {line.X + at * line.DX, line.Y + at * line.DY};
    if (PointInBoxWithMargin(box, p) && Distance(p.X, p.Y, circle.X, circle.Y) <= circle.Radius + tolerance)
      (found.Count++ == 0 ? found.P1 : found.P2) = p;
    if (half == 0) break;
  }
  return found;
}

Intersections CircleCircleIntersections(const Circle& a, const Circle& b) {
  const Real dx = a.X - b.X, dy = a.Y - b.Y, square = dx * dx + dy * dy;
  if (square == 0) return {};
  const Real rA = a.Radius * a.Radius, rB = b.Radius * b.Radius;
  // Negative when the circles lie apart or one inside the other. Radii of 5 with centres 6 apart
  // give 3600 - 1296 = 2304; `half` is then 48 / 72, which puts the points 4 to either side of the
  // middle.
  const Real chord = 2 * (rA + rB) * square - square * square - (rB - rA) * (rB - rA);
  if (chord + tolerance < 0) return {};
  const Real at = 0.5 - (rB - rA) / (2 * square);
  const Point middle = {a.X - at * dx, a.Y - at * dy};
  if (chord <= tolerance) return {1, middle, {}};
  const Real half = std::sqrt(chord) / (2 * square);
  return {2, {middle.X - dy * half, middle.Y + dx * half}, {middle.X + dy * half, middle.Y - dx * half}};
}

std::optional<Point> SegmentIntersectionPoint(const Segment& a, const Segment& b, Real snap) {
  const auto onSegment = [snap](Real x, Real y, const Segment& s) {
    return PointToSegmentDistance(x, y, s.X1, s.Y1, s.X2, s.Y2) <= snap;
  };
  // The ends of `b` go first, so for segments that lie on each other the result depends on the
  // order of the arguments.
  if (onSegment(b.X1, b.Y1, a)) return Point{b.X1, b.Y1};
  if (onSegment(b.X2, b.Y2, a)) return Point{b.X2, b.Y2};
  if (onSegment(a.X1, a.Y1, b)) return Point{a.X1, a.Y1};
  if (onSegment(a.X2, a.Y2, b)) return Point{a.X2, a.Y2};
  const Real ax = a.X2 - a.X1, ay = a.Y2 - a.Y1, bx = b.X2 - b.X1, by = b.Y2 - b.Y1;
  const Real wx = b.X1 - a.X1, wy = b.Y1 - a.Y1;
  const Real det = bx * ay - by * ax;
  if (det == 0) return std::nullopt;
  const Real alongA = (bx * wy - by * wx) / det, alongB = (ax * wy - ay * wx) / det;
  // The allowance is a fraction of each segment, not a length.
  const auto outside = [](Real along) { return along <= -0.00001 || along > 1.00001; };
  if (outside(alongA) || outside(alongB)) return std::nullopt;
  return Point{a.X1 + alongA * ax, a.Y1 + alongA * ay};
}

bool TangentPoints(Point point, Point centre, Real radius, Point& p1, Point& p2) {
  const Real dx = point.X - centre.X, dy = point.Y - centre.Y, square = dx * dx + dy * dy;
  if (!(radius >= 0) || !(square > radius * radius)) return false;
  // For radius 3 and a point 5 away these are 0.36 and 0.48: each touching point lies 1.8 towards
  // the point and 2.4 aside.
  const Real along = radius * radius / square, aside = radius * std::sqrt(square - radius * radius) / square;
  p1 = {centre.X + along * dx - aside * dy, centre.Y + along * dy + aside * dx};
  p2 = {centre.X + along * dx + aside * dy, centre.Y + along * dy - aside * dx};
  return true;
}

}  // namespace kdx
