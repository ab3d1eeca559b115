// shapes.cpp: overlap of shapes, by the true distance of their cores.
#include "geometry/shapes.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

namespace kdx {

namespace {

// Every shape is all that lies within a radius of its core: a point, a segment, a filled figure or an arc.
struct Core {
  int corners = 0;  // 1, 2, 4 or 8; 0 for an arc
  // The first `corners` are in use. Those of a filled figure go round in order, since Side joins
  // each to the next and Contains needs them to turn one way.
  Point at[8];
  ArcGeometry arc;
  Real radius = 0;

  bool IsFilled() const { return corners >= 4; }
  // A point counts as one side too, which starts and ends at its only corner.
  int Sides() const { return IsFilled() ? corners : 1; }
  Segment Side(int i) const {
    const Point &from = at[i], &to = at[(i + 1) % corners];
    return {from.X, from.Y, to.X, to.Y};
  }
};

// Moves the four corners of a turned rectangle inwards by `margin` on every side, at most to its middle.
void Shrink(Point* corners, Real margin) {
  // Copied, because corners[0] is overwritten first while `corner` still needs it.
  const Point from = corners[0], along = {corners[1].X - from.X, corners[1].Y - from.Y},
              up = {corners[3].X - from.X, corners[3].Y - from.Y};
  const auto part = [margin](Point side) {
    const Real length = std::hypot(side.X, side.Y);
    // For a side of 10 and a margin of 2 this is 0.2, so its corners move to 0.2 and 0.8 of it. A
    // side no longer than twice the margin shrinks to its middle, which also keeps a length of 0
    // out of the division.
    return length > 2 * margin ? margin / length : 0.5;
  };
  const Real a = part(along), u = part(up);
  const auto corner = [&](Real x, Real y) {
    return Point{from.X + x * along.X + y * up.X, from.Y + x * along.Y + y * up.Y};
  };
  corners[0] = corner(a, u);
  corners[1] = corner(1 - a, u);
  corners[2] = corner(1 - a, 1 - u);
  corners[3] = corner(a, 1 - u);
}

void TakeOctagon(const ClearanceShape& s, Core& core) {
  // Half a side of a regular octagon whose sides lie 1 from its middle.
  constexpr Real t = std::numbers::sqrt2 - 1;
  constexpr Point octagon[] = {{1, -t}, {1, t}, {t, 1}, {-t, 1}, {-1, t}, {-1, -t}, {-t, -1}, {t, -1}};
  core.radius = s.HalfWidth;
  for (const Point& corner : octagon) {
    // Turned into the direction (X3, Y3), which must have length 1. The sides lie at R less
    // HalfWidth, and the rounding adds it again: with R 10 and HalfWidth 2 they lie at 8 and the
    // outline reaches 10.
    const Real x = (corner.X * s.X3 - corner.Y * s.Y3) * (s.R - s.HalfWidth),
               y = (corner.X * s.Y3 + corner.Y * s.X3) * (s.R - s.HalfWidth);
    // Corners that point towards the second end are set there and the others at the first, which
    // stretches the octagon along the segment. When both ends are equal, all stay at the first.
    const bool isSecondEnd = x * (s.X2 - s.X1) + y * (s.Y2 - s.Y1) > 0;
    core.at[core.corners++] = {(isSecondEnd ? s.X2 : s.X1) + x, (isSecondEnd ? s.Y2 : s.Y1) + y};
  }
}

// `core` must come in with its defaults: TakeOctagon appends to its corners, and an arc is known
// by having none. Returns false for kinds that have no area.
bool CoreOf(const ClearanceShape& s, Core& core) {
  core.radius = s.R;
  switch (s.Kind) {
    case ShapeKind::Capsule:
      core.corners = 2;
      core.at[0] = {s.X1, s.Y1};
      core.at[1] = {s.X2, s.Y2};
      return true;
    case ShapeKind::Octagon: TakeOctagon(s, core); return true;
    case ShapeKind::Circle:
      core.corners = 1;
      core.at[0] = {s.X1, s.Y1};
      return true;
    // Drops the radius before sharing the corners, so the core of a plain rectangle is never
    // rounded.
    case ShapeKind::Rectangle: core.radius = 0; [[fallthrough]];
    case ShapeKind::RoundedRectangle:
      core.corners = 4;
      core.at[0] = {s.X1, s.Y1};
      core.at[1] = {s.X2, s.Y1};
      core.at[2] = {s.X2, s.Y2};
      core.at[3] = {s.X1, s.Y2};
      return true;
    case ShapeKind::RotatedRectangle:
      core.corners = 4;
      core.at[0] = {s.X1, s.Y1};
      core.at[1] = {s.X2, s.Y2};
      core.at[2] = {s.X3, s.Y3};
      core.at[3] = {s.X4, s.Y4};
      // These corners are those of the outline, so they move in by what the radius adds again. The
      // corners of a RoundedRectangle already are the core.
      if (s.R > 0) Shrink(core.at, s.R);
      return true;
    case ShapeKind::ArcBand:
      core.arc = {s.X1, s.Y1, s.R, s.X2, s.Y2};
      // R is the radius of the arc itself here, so the half-width takes its place as the rounding.
      core.radius = s.HalfWidth;
      return true;
    default: return false;
  }
}

// On which side of the segment the point lies: positive, negative or 0.
Real SideOf(const Segment& s, Point p) { return (s.X2 - s.X1) * (p.Y - s.Y1) - (s.Y2 - s.Y1) * (p.X - s.X1); }

// Whether the point lies truly inside the filled figure; its sides are measured by distance.
bool Contains(const Core& figure, Point p) {
  if (!figure.IsFilled()) return false;
  int left = 0, right = 0;
  for (int i = 0; i < figure.corners; ++i) {
    const Real side = SideOf(figure.Side(i), p);
    left += side > 0;
    right += side < 0;
  }
  // The corners may go round either way. A point on the line of a side counts for neither, so it
  // is not inside.
  return left == figure.corners || right == figure.corners;
}

// Each must have its ends strictly on both sides of the other. An end that just touches gives 0
// and does not count, so callers also test the ends by distance.
bool SidesCross(const Segment& a, const Segment& b) {
  const auto apart = [](Real one, Real other) { return (one > 0 && other < 0) || (one < 0 && other > 0); };
  return apart(SideOf(a, {b.X1, b.Y1}), SideOf(a, {b.X2, b.Y2})) &&
         apart(SideOf(b, {a.X1, a.Y1}), SideOf(b, {a.X2, a.Y2}));
}

// Looks one way only, from the corners of the first to the sides of the second; FiguresNear
// therefore asks twice.
bool AnyCornerNear(const Core& corners, const Core& sides, Real reach) {
  for (int i = 0; i < sides.Sides(); ++i) {
    const Segment side = sides.Side(i);
    for (int k = 0; k < corners.corners; ++k)
      if (PointToSegmentDistance(corners.at[k].X, corners.at[k].Y, side.X1, side.Y1, side.X2, side.Y2) <= reach)
        return true;
  }
  return false;
}

bool FiguresNear(const Core& a, const Core& b, Real reach) {
  if (a.corners == 1 && b.corners == 1) return Distance(a.at[0].X, a.at[0].Y, b.at[0].X, b.at[0].Y) <= reach;
  // One corner is enough: a figure wholly inside the other has its first corner there too, and one
  // that is partly inside has sides that cross or corners that are near, which is found below.
  if (Contains(a, b.at[0]) || Contains(b, a.at[0])) return true;
  if (AnyCornerNear(a, b, reach) || AnyCornerNear(b, a, reach)) return true;
  for (int i = 0; i < a.Sides(); ++i)
    for (int k = 0; k < b.Sides(); ++k)
      if (SidesCross(a.Side(i), b.Side(k))) return true;
  return false;
}

bool ArcNearFigure(const ArcGeometry& arc, const Core& figure, Real reach) {
  if (figure.corners == 1) return PointToArcDistance(figure.at[0].X, figure.at[0].Y, arc) <= reach;
  // The start stands for the whole arc: if it lies outside, the arc can get in only across a side,
  // and there the distance is 0.
  if (Contains(figure, PointOnCircle(arc.CenterX, arc.CenterY, arc.Radius, arc.StartAngle))) return true;
  for (int i = 0; i < figure.Sides(); ++i)
    if (SegmentToArcDistance(figure.Side(i), arc) <= reach) return true;
  return false;
}

// Tracks, round pads and rectangles are most of a board: for these without roots, and without cores to be filled in.
bool IsLine(const ClearanceShape& s) { return s.Kind == ShapeKind::Capsule || s.Kind == ShapeKind::Circle; }
bool IsUpright(const ClearanceShape& s) {
  return s.Kind == ShapeKind::Rectangle || s.Kind == ShapeKind::RoundedRectangle;
}

// A circle leaves X2 and Y2 unset, so its centre serves as both ends.
Segment LineIn(const ClearanceShape& s) {
  const bool isPoint = s.Kind == ShapeKind::Circle;
  return {s.X1, s.Y1, isPoint ? s.X1 : s.X2, isPoint ? s.Y1 : s.Y2};
}

Real Square(Real reach) { return reach < 0 ? -1 : reach * reach; }  // no distance lies within less than nothing

Real Hold(Real value, Real low, Real high) { return std::max(low, std::min(value, high)); }

// Compares squares, and multiplies by the squared length instead of dividing. For (0, 0)-(10, 0),
// the point (4, 3) and a reach of 3, 900 <= 9 * 100 holds. A negative squared reach lets nothing
// pass.
bool IsPointNear(Real x, Real y, const Segment& s, Real squareOfReach) {
  const Real dx = s.X2 - s.X1, dy = s.Y2 - s.Y1, square = dx * dx + dy * dy;
  const Real fromX = x - s.X1, fromY = y - s.Y1, along = fromX * dx + fromY * dy;
  if (!(along > 0)) return fromX * fromX + fromY * fromY <= squareOfReach;
  if (along >= square) return (x - s.X2) * (x - s.X2) + (y - s.Y2) * (y - s.Y2) <= squareOfReach;
  const Real across = fromX * dy - fromY * dx;
  return across * across <= squareOfReach * square;
}

bool LinesNear(const Segment& a, const Segment& b, Real reach) {
  const Real square = Square(reach);
  return IsPointNear(a.X1, a.Y1, b, square) || IsPointNear(a.X2, a.Y2, b, square) ||
         IsPointNear(b.X1, b.Y1, a, square) || IsPointNear(b.X2, b.Y2, a, square) || SidesCross(a, b);
}

// A line through the rectangle that ends outside crosses one of its diagonals.
bool LineNearRectangle(const Segment& line, const ClearanceShape& box, Real reach) {
  const Real square = Square(reach);
  const auto isEndNear = [&](Real x, Real y) {
    // Holding each coordinate within the box gives its nearest point, so an end inside has
    // distance 0. The corners must be normalised for this.
    const Real dx = x - Hold(x, box.X1, box.X2), dy = y - Hold(y, box.Y1, box.Y2);
    return dx * dx + dy * dy <= square;
  };
  // When the two lie apart, the shortest way between them begins at an end of the line or at a
  // corner of the rectangle, which the six tests of distance cover.
  return isEndNear(line.X1, line.Y1) || isEndNear(line.X2, line.Y2) || IsPointNear(box.X1, box.Y1, line, square) ||
         IsPointNear(box.X2, box.Y1, line, square) || IsPointNear(box.X2, box.Y2, line, square) ||
         IsPointNear(box.X1, box.Y2, line, square) || SidesCross(line, {box.X1, box.Y1, box.X2, box.Y2}) ||
         SidesCross(line, {box.X1, box.Y2, box.X2, box.Y1});
}

}  // namespace

ClearanceShape CapsuleShape(Real x1, Real y1, Real x2, Real y2, Real radius, int layer) {
  ClearanceShape shape;
  shape.Kind = ShapeKind::Capsule;
  shape.Layer = static_cast<std::uint8_t>(layer);
  shape.R = radius;
  shape.X1 = x1;
  shape.Y1 = y1;
  shape.X2 = x2;
  shape.Y2 = y2;
  const RealBox core = NormaliseBox(RealBox{x1, y1, x2, y2});
  // Must contain the rounding as well, since ShapesOverlap turns shapes away by their boxes first.
  shape.SetBox({core.X1 - radius, core.Y1 - radius, core.X2 + radius, core.Y2 + radius});
  return shape;
}

ClearanceShape CircleShape(Real x, Real y, Real radius, int layer) {
  ClearanceShape shape;
  shape.Kind = ShapeKind::Circle;
  shape.Layer = static_cast<std::uint8_t>(layer);
  shape.X1 = x;
  shape.Y1 = y;
  shape.R = radius;
  shape.SetBox({x - radius, y - radius, x + radius, y + radius});
  return shape;
}

ClearanceShape RectangleShape(const RealBox& box, int layer) {
  ClearanceShape shape;
  shape.Kind = ShapeKind::Rectangle;
  shape.Layer = static_cast<std::uint8_t>(layer);
  shape.SetBox(NormaliseBox(box));
  // Taken from the normalised box, because LineNearRectangle and LeadAway hold coordinates between
  // X1 and X2. R stays 0; ShapesOverlap adds it to the reach when a line meets a rectangle.
  shape.X1 = shape.BoxX1;
  shape.Y1 = shape.BoxY1;
  shape.X2 = shape.BoxX2;
  shape.Y2 = shape.BoxY2;
  return shape;
}

// Also hands out the arc, with normalised angles and its end points set. The box stored in the
// shape is left as it is.
RealBox ArcShapeBox(const ClearanceShape& shape, ArcGeometry& arc) {
  arc = {shape.X1, shape.Y1, shape.R, shape.X2, shape.Y2};
  ComputeArcEndPoints(arc);
  const RealBox box = ArcBoundingBox(arc);
  return {box.X1 - shape.HalfWidth, box.Y1 - shape.HalfWidth, box.X2 + shape.HalfWidth, box.Y2 + shape.HalfWidth};
}

// Goes from the cheapest test to the dearest: boxes, then lines and upright rectangles without
// roots, then the cores. Layer and Group are not looked at; that is left to the caller.
bool ShapesOverlap(const ClearanceShape& a, const ClearanceShape& b) {
  if (!BoxesOverlap(a.Box(), b.Box())) return false;
  if (IsLine(a) && IsLine(b)) return LinesNear(LineIn(a), LineIn(b), a.R + b.R + tolerance);
  if (IsLine(a) && IsUpright(b)) return LineNearRectangle(LineIn(a), b, a.R + b.R + tolerance);
  // Turns round once at most: the line then comes first and is taken by the test above.
  if (IsUpright(a) && IsLine(b)) return ShapesOverlap(b, a);
  Core coreA, coreB;
  if (!CoreOf(a, coreA) || !CoreOf(b, coreB)) return false;
  // Two shapes overlap when their cores lie no further apart than both radii together: 5 and 3
  // give a reach of 8.001.
  const Real reach = coreA.radius + coreB.radius + tolerance;
  if (coreA.corners && coreB.corners) return FiguresNear(coreA, coreB, reach);
  if (coreB.corners) return ArcNearFigure(coreA.arc, coreB, reach);
  if (coreA.corners) return ArcNearFigure(coreB.arc, coreA, reach);
  return ArcToArcDistance(coreA.arc, coreB.arc) <= reach;
}

Real DistanceToShape(const ClearanceShape& shape, Real x, Real y) {
  if (IsLine(shape)) {
    const Segment line = LineIn(shape);
    return PointToSegmentDistance(x, y, line.X1, line.Y1, line.X2, line.Y2) - shape.R;
  }
  Core core;
  if (!CoreOf(shape, core)) return std::numeric_limits<Real>::infinity();
  if (core.corners == 0) return PointToArcDistance(x, y, core.arc) - core.radius;
  // The depth within a filled core is not measured: all points there give the same value, which is
  // 0 for a plain rectangle.
  if (Contains(core, {x, y})) return -core.radius;
  Real distance = std::numeric_limits<Real>::infinity();
  for (int i = 0; i < core.Sides(); ++i) {
    const Segment side = core.Side(i);
    distance = std::min(distance, PointToSegmentDistance(x, y, side.X1, side.Y1, side.X2, side.Y2));
  }
  return distance - core.radius;
}

std::optional<Point> LeadAway(const ClearanceShape& s, Real x, Real y) {
  Point nearest{s.X1, s.Y1};
  switch (s.Kind) {
    case ShapeKind::Circle: break;
    case ShapeKind::Capsule: {
      const Real dx = s.X2 - s.X1, dy = s.Y2 - s.Y1, square = dx * dx + dy * dy;
      if (square > 0) {
        // Held to the segment: for (0, 0)-(10, 0) and the point (13, 4) the part is 1.3, held to
        // 1. The nearest point is then (10, 0), 5 away, and the result (0.6, 0.8).
        const Real part = Hold(((x - s.X1) * dx + (y - s.Y1) * dy) / square, 0, 1);
        nearest = {s.X1 + part * dx, s.Y1 + part * dy};
      }
      break;
    }
    case ShapeKind::Rectangle:
    case ShapeKind::RoundedRectangle: nearest = {Hold(x, s.X1, s.X2), Hold(y, s.Y1, s.Y2)}; break;
    default: return std::nullopt;
  }
  const Real far = std::hypot(x - nearest.X, y - nearest.Y);
  // On the core itself no direction stands out, and the division would be by 0.
  if (far == 0) return std::nullopt;
  return Point{(x - nearest.X) / far, (y - nearest.Y) / far};
}

bool PointInShape(const ClearanceShape& shape, Real x, Real y) {
  // The square reaches 1 to each side, so a point slightly outside counts as well. The shape needs
  // its box set, as for any overlap.
  return ShapesOverlap(shape, RectangleShape({x - 1, y - 1, x + 1, y + 1}, shape.Layer));
}

}  // namespace kdx
