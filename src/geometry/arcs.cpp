// arcs.cpp: circular arcs.
#include "geometry/arcs.h"

#include <cmath>

namespace kdx {

Point PointOnCircle(Real centreX, Real centreY, Real radius, Real angle) {
  angle = NormaliseAngle(angle);
  if (angle == 0 || angle == 360) return {centreX + radius, centreY};
  if (angle == 90) return {centreX, centreY + radius};
  if (angle == 180) return {centreX - radius, centreY};
  if (angle == 270) return {centreX, centreY - radius};
  return {CosDegrees(angle) * radius + centreX, SinDegrees(angle) * radius + centreY};
}

void ComputeArcEndPoints(ArcGeometry& arc) {
  arc.StartAngle = NormaliseAngle(arc.StartAngle);
  arc.EndAngle = NormaliseAngle(arc.EndAngle);
  arc.StartX = CosDegrees(arc.StartAngle) * arc.Radius + arc.CenterX;
  arc.StartY = SinDegrees(arc.StartAngle) * arc.Radius + arc.CenterY;
  arc.EndX = CosDegrees(arc.EndAngle) * arc.Radius + arc.CenterX;
  arc.EndY = SinDegrees(arc.EndAngle) * arc.Radius + arc.CenterY;
}

RealBox ArcBoundingBox(ArcGeometry arc) {
  ComputeArcEndPoints(arc);
  if (arc.StartAngle == arc.EndAngle) return {arc.EndX, arc.EndY, arc.EndX, arc.EndY};
  RealBox box = NormaliseBox(RealBox{arc.StartX, arc.StartY, arc.EndX, arc.EndY});
  const int from = QuadrantOfAngle(arc.StartAngle);
  int crossed = (QuadrantOfAngle(arc.EndAngle) - from + 4) % 4;
  if (crossed == 0 && arc.EndAngle < arc.StartAngle) crossed = 4;
  for (int quadrant = from; quadrant < from + crossed; ++quadrant) switch (quadrant % 4) {
      case 1:
        box.Y2 = arc.CenterY + arc.Radius;
        break;
      case 2:
        box.X1 = arc.CenterX - arc.Radius;
        break;
      case 3:
        box.Y1 = arc.CenterY - arc.Radius;
        break;
      default:
        box.X2 = arc.CenterX + arc.Radius;
    }
  return NormaliseBox(box);
}

RealBox GetArcBoundingBox(Real centreX, Real centreY, Real radius, Real start, Real end) {
  return ArcBoundingBox({centreX, centreY, radius, start, end});
}

Real PointToArcDistance(Real px, Real py, const ArcGeometry& arc) {
  const Real start = NormaliseAngle(arc.StartAngle), end = NormaliseAngle(arc.EndAngle);
  const Real angle = AngleOfPoint(px, py, arc.CenterX, arc.CenterY);
  const bool inside = start <= end ? start <= angle && angle <= end : angle >= start || angle <= end;
  if (inside) return std::abs(Distance(px, py, arc.CenterX, arc.CenterY) - arc.Radius);
  const auto toEnd = [&](Real at) {
    const Point p = PointOnCircle(arc.CenterX, arc.CenterY, arc.Radius, at);
    return Distance(px, py, p.X, p.Y);
  };
  return std::min(toEnd(start), toEnd(end));
}

Intersections ArcSegmentIntersections(const ArcGeometry& arc, const Segment& segment) {
  const Real start = NormaliseAngle(arc.StartAngle), end = NormaliseAngle(arc.EndAngle);
  const Intersections met = CircleSegmentIntersections({arc.CenterX, arc.CenterY, arc.Radius}, segment);
  Intersections found;
  for (int i = 0; i < met.Count; ++i) {
    const Point p = i == 0 ? met.P1 : met.P2;
    if (AngleInArcRange(start, end, AngleOfPoint(p.X, p.Y, arc.CenterX, arc.CenterY)))
      (found.Count++ == 0 ? found.P1 : found.P2) = p;
  }
  return found;
}

Intersections ArcArcIntersections(const ArcGeometry& a, const ArcGeometry& b, const RealBox& boxA,
                                  const RealBox& boxB) {
  if (!BoxesOverlapByMargin(boxA, boxB)) return {};
  const Intersections met =
      CircleCircleIntersections({a.CenterX, a.CenterY, a.Radius}, {b.CenterX, b.CenterY, b.Radius});
  const auto onArc = [](Point p, const ArcGeometry& arc, const RealBox& box) {
    return PointInBoxWithMargin(box, p) &&
           AngleInArcRange(arc.StartAngle, arc.EndAngle, AngleOfPoint(p.X, p.Y, arc.CenterX, arc.CenterY));
  };
  Intersections found;
  for (int i = 0; i < met.Count; ++i) {
    const Point p = i == 0 ? met.P1 : met.P2;
    if (onArc(p, a, boxA) && onArc(p, b, boxB)) (found.Count++ == 0 ? found.P1 : found.P2) = p;
  }
  return found;
}

bool PointInArcBand(Real px, Real py, Real centreX, Real centreY, Real radius, Real halfWidth, Real start, Real end) {
  if (std::abs(Distance(px, py, centreX, centreY) - radius) > halfWidth + tolerance) return false;
  return AngleInArcRange(start, end, AngleOfPoint(px, py, centreX, centreY));
}

bool PointNearArc(const ArcGeometry& arc, Real px, Real py, Real distance) {
  return PointInArcBand(px, py, arc.CenterX, arc.CenterY, arc.Radius, distance, arc.StartAngle, arc.EndAngle);
}

bool SegmentCrossesArcBand(const Segment& segment, Real halfWidth, const ArcGeometry& arc) {
  ArcGeometry inner = arc, outer = arc;
  inner.Radius -= halfWidth;
  outer.Radius += halfWidth;
  return ArcSegmentIntersections(inner, segment).Count > 0 || ArcSegmentIntersections(outer, segment).Count > 0;
}

bool SegmentCrossesCircle(const Segment& segment, const Circle& circle) {
  return CircleSegmentIntersections(circle, segment).Count > 0;
}

}  // namespace kdx
