// arcs.cpp: circular arcs.
#include "geometry/arcs.h"

#include <cmath>

namespace kdx {

// Computes points, boxes, distances and crossings of arcs that run counter-clockwise from
// StartAngle to EndAngle. The distance functions work on copies that ComputeArcEndPoints completes
// first, because ToArc needs normalised angles and end points. They keep the least of several
// candidate distances and return 0 when the circles or lines cross within both shapes. The
// intersection functions instead take the crossings of whole circles and keep those in the range
// of the arc.
Point PointOnCircle(Real centreX, Real centreY, Real radius, Real angle) {
  angle = NormaliseAngle(angle);
  // Quarter turns skip the cosine and sine, which would leave a tiny remainder where 0 is due.
  if (angle == 0 || angle == 360) return {centreX + radius, centreY};
  if (angle == 90) return {centreX, centreY + radius};
  if (angle == 180) return {centreX - radius, centreY};
  if (angle == 270) return {centreX, centreY - radius};
  return {CosDegrees(angle) * radius + centreX, SinDegrees(angle) * radius + centreY};
}

// Changes the arc in place. The end points are not kept up to date, so call it again after
// changing centre, radius or angles.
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
  // Counts the axis directions passed on the way. From 45 to 200 goes from quadrant 1 to 3 and
  // passes two, 90 and 180, which push out the top and the left edge.
  int crossed = (QuadrantOfAngle(arc.EndAngle) - from + 4) % 4;
  // Start and end share a quadrant, but the arc goes the long way round, as from 80 to 10, and
  // passes all four.
  if (crossed == 0 && arc.EndAngle < arc.StartAngle) crossed = 4;
  for (int quadrant = from; quadrant < from + crossed; ++quadrant) switch (quadrant % 4) {
      case 1: box.Y2 = arc.CenterY + arc.Radius; break;
      case 2: box.X1 = arc.CenterX - arc.Radius; break;
      case 3: box.Y1 = arc.CenterY - arc.Radius; break;
      default: box.X2 = arc.CenterX + arc.Radius;
    }
  return NormaliseBox(box);
}

RealBox GetArcBoundingBox(Real centreX, Real centreY, Real radius, Real start, Real end) {
  return ArcBoundingBox({centreX, centreY, radius, start, end});
}

namespace {

// Whether the point lies in a direction of the arc, whose angles are normalised. No margin: 0.001 degrees are
// far more than the tolerance of distances.
bool FacesArc(Point p, const ArcGeometry& arc) {
  const Real angle = AngleOfPoint(p.X, p.Y, arc.CenterX, arc.CenterY);
  return arc.StartAngle <= arc.EndAngle ? arc.StartAngle <= angle && angle <= arc.EndAngle
                                        : angle >= arc.StartAngle || angle <= arc.EndAngle;
}

// The arc must have its end points.
Real ToArc(Point p, const ArcGeometry& arc) {
  // For the centre itself the direction means nothing, yet both branches give the radius.
  if (FacesArc(p, arc)) return std::abs(Distance(p.X, p.Y, arc.CenterX, arc.CenterY) - arc.Radius);
  return std::min(Distance(p.X, p.Y, arc.StartX, arc.StartY), Distance(p.X, p.Y, arc.EndX, arc.EndY));
}

}  // namespace

Real PointToArcDistance(Real px, Real py, const ArcGeometry& given) {
  ArcGeometry arc = given;
  ComputeArcEndPoints(arc);
  return ToArc({px, py}, arc);
}

Real SegmentToArcDistance(const Segment& s, const ArcGeometry& given) {
  ArcGeometry arc = given;
  ComputeArcEndPoints(arc);
  Real least = std::min(ToArc({s.X1, s.Y1}, arc), ToArc({s.X2, s.Y2}, arc));
  least = std::min(least, PointToSegmentDistance(arc.StartX, arc.StartY, s.X1, s.Y1, s.X2, s.Y2));
  least = std::min(least, PointToSegmentDistance(arc.EndX, arc.EndY, s.X1, s.Y1, s.X2, s.Y2));
  const Real dx = s.X2 - s.X1, dy = s.Y2 - s.Y1, square = dx * dx + dy * dy;
  // A segment without length is a point, which the end points have covered; going on would divide
  // by 0.
  if (square == 0) return least;
  const auto at = [&](Real along) { return Point{s.X1 + along * dx, s.Y1 + along * dy}; };
  // Where the centre falls on the line, as a fraction of the segment: 0 is its first end, 1 its
  // second.
  const Real nearest = ((arc.CenterX - s.X1) * dx + (arc.CenterY - s.Y1) * dy) / square;
  if (nearest > 0 && nearest < 1) least = std::min(least, ToArc(at(nearest), arc));
  // The signed distance of the centre from the line. Beyond the radius there is no crossing, and
  // the root below would be of a negative number.
  const Real away = ((arc.CenterX - s.X1) * dy - (arc.CenterY - s.Y1) * dx) / std::sqrt(square);
  if (std::abs(away) > std::abs(arc.Radius)) return least;
  // Half the chord, as a fraction too. For a segment from (0, 3) to (10, 3), centre (5, 0) and
  // radius 5, `nearest` is 0.5, `away` 3 and `half` 0.4, so the crossings are at 0.1 and 0.9: (1,
  // 3) and (9, 3).
  const Real half = std::sqrt((arc.Radius - away) * (arc.Radius + away) / square);
  for (const Real crossing : {nearest - half, nearest + half})
    if (crossing >= 0 && crossing <= 1 && FacesArc(at(crossing), arc)) return 0;
  return least;
}

Real ArcToArcDistance(const ArcGeometry& givenA, const ArcGeometry& givenB) {
  ArcGeometry a = givenA, b = givenB;
  ComputeArcEndPoints(a);
  ComputeArcEndPoints(b);
  Real least = std::min({ToArc({a.StartX, a.StartY}, b), ToArc({a.EndX, a.EndY}, b), ToArc({b.StartX, b.StartY}, a),
                         ToArc({b.EndX, b.EndY}, a)});
  const Real apart = Distance(a.CenterX, a.CenterY, b.CenterX, b.CenterY);
  // With a common centre there is no direction between the centres to work along, and the
  // distances of the ends are enough.
  if (apart == 0) return least;
  const Real ux = (b.CenterX - a.CenterX) / apart, uy = (b.CenterY - a.CenterY) / apart;
  const auto onA = [&](Real along, Real aside) {
    return Point{a.CenterX + along * ux - aside * uy, a.CenterY + along * uy + aside * ux};
  };
  // The points of the first circle nearest to the other centre and furthest from it; they count
  // only where the arc really runs.
  for (const Point p : {onA(a.Radius, 0), onA(-a.Radius, 0)})
    if (FacesArc(p, a)) least = std::min(least, ToArc(p, b));
  // How far from the first centre the line through both crossings lies. Radii 15 and 13 with
  // centres 14 apart give (14 + 56 / 14) / 2 = 9, `square` is 6 * 24 = 144, and the crossings lie
  // 12 to either side.
  const Real chord = (apart + (a.Radius - b.Radius) * (a.Radius + b.Radius) / apart) / 2;
  const Real square = (a.Radius - chord) * (a.Radius + chord);
  // The circles don't meet. At exactly 0 they touch, and both points below are the same.
  if (square < 0) return least;
  for (const Point p : {onA(chord, std::sqrt(square)), onA(chord, -std::sqrt(square))})
    if (FacesArc(p, a) && FacesArc(p, b)) return 0;
  return least;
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

// Unlike ArcSegmentIntersections, this uses the angles as they are, so they must be normalised
// already. Each box must enclose its own arc, or crossings get lost.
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
    // Hits are packed from the front: if only the second crossing lies on both arcs, it becomes
    // P1.
    if (onArc(p, a, boxA) && onArc(p, b, boxB)) (found.Count++ == 0 ? found.P1 : found.P2) = p;
  }
  return found;
}

}  // namespace kdx
