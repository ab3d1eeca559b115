// shapes.h: outlines of copper, grown by a clearance, and whether two of them overlap.
#pragma once

#include <cstdint>
#include <optional>

#include "geometry/arcs.h"

namespace kdx {

enum class ShapeKind : std::int16_t {
  None = 0,              // overlaps nothing
  Capsule = 1,           // all within R of the segment (X1, Y1)-(X2, Y2)
  Rectangle = 2,         // X1, Y1, X2, Y2
  Octagon = 3,           // a capsule whose ends are half octagons along (X3, Y3), rounded with HalfWidth of R
  Circle = 4,            // of radius R about (X1, Y1)
  ArcBand = 5,           // all within HalfWidth of an arc of radius R about (X1, Y1) from X2 to Y2 degrees
  RoundedRectangle = 7,  // all within R of the rectangle X1, Y1, X2, Y2
  RotatedRectangle = 8,  // four corners in cyclic order, rounded with R
};

struct ClearanceShape {
  ShapeKind Kind = ShapeKind::None;
  std::uint8_t Layer = 0;
  std::int16_t Group = 0;
  Real R = 0, HalfWidth = 0;
  Real BoxX1 = 0, BoxY1 = 0, BoxX2 = 0, BoxY2 = 0;  // normalised, contains the whole shape
  Real X1 = 0, Y1 = 0, X2 = 0, Y2 = 0, X3 = 0, Y3 = 0, X4 = 0, Y4 = 0;

  RealBox Box() const { return {BoxX1, BoxY1, BoxX2, BoxY2}; }
  void SetBox(const RealBox& box) { BoxX1 = box.X1, BoxY1 = box.Y1, BoxX2 = box.X2, BoxY2 = box.Y2; }
};

ClearanceShape CapsuleShape(Real x1, Real y1, Real x2, Real y2, Real radius, int layer);
ClearanceShape CircleShape(Real x, Real y, Real radius, int layer);
ClearanceShape RectangleShape(const RealBox& box, int layer);

// The arc of an arc band, and its box grown by its half-width.
RealBox ArcShapeBox(const ClearanceShape& shape, ArcGeometry& arc);

// Whether the areas have a point in common. Shapes that touch, or lie less than the tolerance apart, overlap.
bool ShapesOverlap(const ClearanceShape& a, const ClearanceShape& b);

// How far a point lies from the shape; 0 or less inside it. A circle of radius r about the point overlaps the shape
// when this is at most r plus the tolerance. Infinite for a shape that overlaps nothing.
Real DistanceToShape(const ClearanceShape& shape, Real x, Real y);

// The direction, of length 1, in which the distance of a point outside the shape grows fastest. Nothing where the shape
// may bulge beyond the line across it that touches it there, or for shapes that are seldom asked about.
std::optional<Point> LeadAway(const ClearanceShape& shape, Real x, Real y);

// Whether the shape reaches into the square of 1 unit around the point.
bool PointInShape(const ClearanceShape& shape, Real x, Real y);

}  // namespace kdx
