// print_shapes.cpp: brings shapes to the sheet and hands them to the printer.
#include "output/print_shapes.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "boarddb/board.h"
#include "common/units.h"
#include "geometry/angles.h"
#include "geometry/arcs.h"
#include "output/output_layers.h"
#include "output/pad_outlines.h"

namespace kdx {

// Converts shapes from board coordinates to the sheet and hands them to the surface in printPage.
// The run must set the surface, scales, offsets, window and colours before anything is drawn. The
// public functions break tracks, arcs, pads and fills down into lines, arcs, polygons and
// ellipses, and TransformForPrint places their points, mirrored when OutputMirror is set. They
// share the colour last chosen with SetPrintColour.
PrintPage printPage;

namespace {

constexpr Length outlineWidth = Mil(1);

Colour colour = 0;

// Mirrors about the middle of the board: on a board from 100 to 500, 150 becomes 450.
std::int64_t Mirrored(std::int64_t x) { return std::int64_t{GetBoardMinX()} + GetBoardMaxX() - x; }

// Widths and radii follow the horizontal scale; arcs and ellipses correct their vertical radius
// separately.
double SheetLength(double length) { return length / unitsPerMil * printPage.PrintXScale; }

SheetPoint TransformForPrint(Real x, Real y) {
  // Mirroring works on board coordinates, so it has to come before the offset and scale.
  if (OutputMirror) x = Real(GetBoardMinX()) + GetBoardMaxX() - x;
  return {(x - printPage.PrintOffsetX) / unitsPerMil * printPage.PrintXScale,
          (y - printPage.PrintOffsetY) / unitsPerMil * printPage.PrintYScale};
}

void PrintLine(Real x1, Real y1, Real x2, Real y2, Length width) {
  printPage.Surface->Line(TransformForPrint(x1, y1), TransformForPrint(x2, y2), SheetLength(width), colour);
}

void PrintArc(Real x, Real y, Real start, Real end, Real radius, Length width) {
  const Real sweep = SweepBetween(start, end);
  // The mirrored arc begins where the original ended: 0 to 90 degrees becomes 90 to 180, still
  // counter-clockwise.
  if (OutputMirror) start = 180 - start - sweep;
  printPage.Surface->Arc(TransformForPrint(x, y), SheetLength(radius),
                         SheetLength(radius) * printPage.PrintYScale / printPage.PrintXScale, start, sweep,
                         SheetLength(width), colour);
}

void PrintPolygon(std::span<const Point> corners, bool filled) {
  // Room for the octagon, the largest shape passed here; more corners would overrun the array.
  std::array<SheetPoint, 8> points;
  for (std::size_t i = 0; i < corners.size(); ++i) points[i] = TransformForPrint(corners[i].X, corners[i].Y);
  if (filled) return printPage.Surface->Polygon({points.data(), corners.size()}, colour);
  // The remainder joins the last corner to the first and so closes the outline.
  for (std::size_t i = 0; i < corners.size(); ++i)
    printPage.Surface->Line(points[i], points[(i + 1) % corners.size()], SheetLength(outlineWidth), colour);
}

}  // namespace

void SetPrintColour(int layer) {
  colour = layer < 0 ? Rgb(255, 255, 255) : static_cast<Colour>(printPage.PrintColourTable[layer]);
}

bool PrintBoxVisible(Length x1, Length y1, Length x2, Length y2) {
  std::int64_t left = std::min(x1, x2), right = std::max(x1, x2);
  if (OutputMirror) {
    // Mirroring reverses left and right, so they are exchanged first to keep left the smaller.
    // Boxes that only touch the window count as visible.
    std::swap(left, right);
    left = Mirrored(left);
    right = Mirrored(right);
  }
  const WorldBox& window = printPage.PrintWindow;
  return left <= window.X2 && std::min(y1, y2) <= window.Y2 && right >= window.X1 && std::max(y1, y2) >= window.Y1;
}

bool PrintSegmentVisible(Length x1, Length y1, Length x2, Length y2, Length width) {
  // Grows by the whole width although half would reach the edge, so the test errs towards drawing.
  const WorldBox box = GrowBox(NormaliseBox(WorldBox{x1, y1, x2, y2}), width);
  return PrintBoxVisible(box.X1, box.Y1, box.X2, box.Y2);
}

void PrintThickLine(Length x1, Length y1, Length x2, Length y2, Length width) { PrintLine(x1, y1, x2, y2, width); }

void PrintTrackOutline(Length x1, Length y1, Length x2, Length y2, Length width) {
  const Real half = width / 2;
  const Real alongX = Real(x2) - x1, alongY = Real(y2) - y1, length = std::hypot(alongX, alongY);
  // Narrow tracks become a single thin line. So do those of no length, which would otherwise
  // divide by zero below.
  if (half <= Mil(1) || length == 0) return PrintThinLine(x1, y1, x2, y2);
  // The offset at right angles to the track. One running to the right with a half width of 50 gets
  // its sides 50 below and 50 above, and the two half circles close its ends.
  const Real sideX = half * alongY / length, sideY = half * alongX / length;
  PrintLine(x1 + sideX, y1 - sideY, x2 + sideX, y2 - sideY, 0);
  PrintLine(x1 - sideX, y1 + sideY, x2 - sideX, y2 + sideY, 0);
  const Real direction = RadiansToDegrees(std::atan2(alongY, alongX));
  PrintArc(x1, y1, direction + 90, direction + 270, half, 0);
  PrintArc(x2, y2, direction - 90, direction + 90, half, 0);
}

void PrintThickArc(Length x, Length y, Real startAngle, Real endAngle, Length radius, Length width) {
  PrintArc(x, y, startAngle, endAngle, radius, width);
}

void PrintArcOutline(Length x, Length y, Real startAngle, Real endAngle, Length radius, Length width) {
  const Length half = width / 2;
  // Too narrow for two edges, so only the centre line is drawn.
  if (half < 1) return PrintArc(x, y, startAngle, endAngle, radius, 0);
  PrintArc(x, y, startAngle, endAngle, Real(radius) + half, 0);
  // A radius of 100 and a width of 40 give edges at 120 and 80. When the stroke reaches the centre
  // there is no inner edge.
  if (radius > half) PrintArc(x, y, startAngle, endAngle, Real(radius) - half, 0);
  for (const Real angle : {startAngle, endAngle}) {
    const Point end = PointOnCircle(x, y, radius, angle);
    PrintArc(end.X, end.Y, 0, 360, half, 0);
  }
}

void PrintFillRect(Length x1, Length y1, Length x2, Length y2, bool filled) {
  // The corners go round the rectangle, since the polygon joins them in this order.
  if (PrintBoxVisible(x1, y1, x2, y2)) PrintQuad({{{x1, y1}, {x2, y1}, {x2, y2}, {x1, y2}}}, filled);
}

void PrintQuad(const std::array<WorldPoint, 4>& corners, bool filled) {
  std::array<Point, 4> points;
  for (int i = 0; i < 4; ++i) points[i] = {Real(corners[i].X), Real(corners[i].Y)};
  PrintPolygon(points, filled);
}

void PrintOctagon(Length x, Length y, Length halfX, Length halfY, Real rotation, bool filled) {
  std::array<Point, 8> corners = OctagonCorners(halfX, halfY, rotation);
  // The corners come relative to the pad's centre and are moved to it here.
  for (Point& corner : corners) corner = {x + corner.X, y + corner.Y};
  PrintPolygon(corners, filled);
}

void PrintRound(Length x, Length y, Length halfX, Length halfY, bool filled) {
  // The smaller half size rounds the ends and the rest is the straight part. Half sizes 50 and 30
  // give a line from 20 left to 20 right of the centre, 60 wide, so 100 overall.
  const Length radius = std::min(halfX, halfY), alongX = halfX - radius, alongY = halfY - radius;
  if (alongX || alongY) {
    const auto print = filled ? PrintThickLine : PrintTrackOutline;
    print(x - alongX, y - alongY, x + alongX, y + alongY, 2 * radius);
  } else if (filled) {
    printPage.Surface->Ellipse(TransformForPrint(x, y), SheetLength(radius),
                               SheetLength(radius) * printPage.PrintYScale / printPage.PrintXScale, colour);
  } else {
    PrintArc(x, y, 0, 360, radius, 0);
  }
}

}  // namespace kdx
