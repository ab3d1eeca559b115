// intersections.h: where segments and circles meet.
#pragma once

#include <optional>

#include "geometry/distances.h"

namespace kdx {

// Up to two points; only the first Count are set.
struct Intersections {
  int Count = 0;
  Point P1, P2;
};

// An origin and a unit vector.
struct Line {
  Real X = 0, Y = 0, DX = 0, DY = 0;
};

// From the first end of a segment; the direction points from its second end to the first. The length must not be 0.
Line SegmentDirection(const Segment& segment);

// A segment of length 0 and concentric circles have no intersections.
Intersections CircleSegmentIntersections(const Circle& circle, const Segment& segment);
Intersections CircleCircleIntersections(const Circle& a, const Circle& b);

// Where two segments meet. An end that lies within `snap` of the other segment is the meeting point;
// otherwise parallel segments do not meet.
std::optional<Point> SegmentIntersectionPoint(const Segment& a, const Segment& b, Real snap = tolerance);

// The two points where lines from `point` touch the circle; false when the point does not lie outside it.
bool TangentPoints(Point point, Point centre, Real radius, Point& p1, Point& p2);

}  // namespace kdx
