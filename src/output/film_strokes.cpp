// film_strokes.cpp: outlines within outlines, until a shape is full.
#include "output/film_strokes.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "boarddb/settings.h"
#include "geometry/angles.h"
#include "geometry/arcs.h"
#include "output/aperture_table.h"
#include "output/gerber_file.h"
#include "output/gerber_numbers.h"
#include "output/output_layers.h"

namespace kdx {

namespace {

constexpr double overlap = 2 * unitsPerMil;
constexpr double longestChord = 10 * unitsPerMil;
constexpr double largestChordError = 0.2 * unitsPerMil;
constexpr double radiansPerDegree = std::numbers::pi / 180;
const double octagonCut = 1 - std::numbers::sqrt2 / 2;  // of the size, at each corner

// As much must two strokes overlap, or the rounding of their numbers opens a gap between them.
double LeastOverlap() { return double(unitsPerMil) / GetGerberUnitScale(); }

// From one stroke to the next one beside it. It never gets so small that a shape takes for ever.
double StepOf(double reach) { return std::max(reach - overlap, reach / 4); }

void DrawLine(Point a, Point b) { GerberSegment(ToLength(a.X), ToLength(a.Y), ToLength(b.X), ToLength(b.Y)); }

void DrawChords(Real x, Real y, Real radius, Real start, Real sweep) {
  const double chord = std::min(std::max(longestChord, GetCurrentBrush().size / 3.0),
                                std::sqrt(8 * std::max(radius, 1.0) * largestChordError));
  const int count = std::max(1, int(std::ceil(radius * sweep * radiansPerDegree / chord)));
  Point from = PointOnCircle(x, y, radius, start);
  for (int i = 1; i <= count; ++i) {
    const Point to = PointOnCircle(x, y, radius, NormaliseAngle(start + sweep * i / count));
    DrawLine(from, to);
    from = to;
  }
}

// One stroke along a circle.
void DrawArc(Real x, Real y, Real radius, Real start, Real end) {
  const Real sweep = SweepBetween(start, end);
  if (radius < 1) return GerberFlash(ToLength(x), ToLength(y));
  if (GetPhotoplotSettings().SoftwareArcs) return DrawChords(x, y, radius, start, sweep);
  const Point from = PointOnCircle(x, y, radius, start);
  const Point to = sweep == 360 ? from : PointOnCircle(x, y, radius, end);
  (OutputMirror ? GerberArcCW : GerberArcCCW)(ToLength(from.X), ToLength(from.Y), ToLength(to.X), ToLength(to.Y),
                                              ToLength(x - from.X), ToLength(y - from.Y));
}

void DrawCapsuleOutline(Point a, Point b, double radius) {
  const double dx = b.X - a.X, dy = b.Y - a.Y, length = std::hypot(dx, dy);
  if (length < 1) return DrawArc(a.X, a.Y, radius, 0, 360);
  const double nx = -dy / length * radius, ny = dx / length * radius;
  const Real angle = NormaliseAngle(std::atan2(ny, nx) / radiansPerDegree), opposite = NormaliseAngle(angle + 180);
  DrawLine({a.X + nx, a.Y + ny}, {b.X + nx, b.Y + ny});
  DrawArc(b.X, b.Y, radius, opposite, angle);
  DrawLine({b.X - nx, b.Y - ny}, {a.X - nx, a.Y - ny});
  DrawArc(a.X, a.Y, radius, angle, opposite);
}

// The path of the aperture's centre along the outline, `inset` inside it.
void DrawRing(const FilledBox& box, double inset, Brush brush) {
  const double x = std::max(0.0, box.sizeX / 2.0 - inset), y = std::max(0.0, box.sizeY / 2.0 - inset);
  double cut = 0;
  if (box.isOctagon) {
    // A round aperture keeps its distance from the slanted sides; a square one touches them with its corners.
    const double along = brush.isSquare ? inset - brush.size / 2.0 : inset;
    cut = std::clamp(octagonCut * std::min(box.sizeX, box.sizeY) - (2 - std::numbers::sqrt2) * along, 0.0,
                     std::min(x, y));
  }
  const Point turn = PointOnCircle(0, 0, 1, box.rotation);
  const auto place = [&](double dx, double dy) {
    return Point{box.x + dx * turn.X - dy * turn.Y, box.y + dx * turn.Y + dy * turn.X};
  };
  const std::array<Point, 8> corners = {place(-x, -y + cut), place(-x, y - cut), place(-x + cut, y),
                                        place(x - cut, y),   place(x, y - cut),  place(x, -y + cut),
                                        place(x - cut, -y),  place(-x + cut, -y)};
  const auto isSame = [](Point a, Point b) { return std::abs(a.X - b.X) < 1 && std::abs(a.Y - b.Y) < 1; };
  bool isDrawn = false;
  const std::size_t sides = x < 1 || y < 1 ? corners.size() / 2 : corners.size();  // a line is drawn once
  for (std::size_t i = 0; i < sides; ++i) {
    const Point from = corners[i], to = corners[(i + 1) % corners.size()];
    if (isSame(from, to)) continue;
    DrawLine(from, to);
    isDrawn = true;
  }
  if (!isDrawn) DrawLine(corners[0], corners[0]);
}

// Rings from `outer` inside the outline on, until the shape is covered to the depth `band`.
void FillRings(const FilledBox& box, double outer, double band) {
  const Brush brush = GetCurrentBrush();
  if (brush.size <= 0) return;
  const double half = std::min(box.sizeX, box.sizeY) / 2.0;
  // A round aperture leaves room in the corners between two rings.
  const double step = StepOf(brush.isSquare ? brush.size : brush.size * (2 + std::numbers::sqrt2) / 4);
  for (double inset = outer + brush.size / 2.0;; inset += step) {
    DrawRing(box, std::min(inset, half), brush);
    if (inset >= half || inset + brush.size / 2.0 >= std::min(half + LeastOverlap(), band)) return;
  }
}

constexpr double innerMargin = 5 * unitsPerMil;

}  // namespace

Brush GetCurrentBrush() {
  const ApertureEntry* aperture = GetApertureByDCode(CurrentDCode);
  if (!aperture) return {};
  return {std::min(aperture->SizeX, aperture->SizeY), aperture->Shape == RectangularShape};
}

void DrawThickStroke(Length x1, Length y1, Length x2, Length y2, Length width) {
  const Length size = GetCurrentBrush().size;
  if (size <= 0) return;
  const Point a{double(x1), double(y1)}, b{double(x2), double(y2)};
  for (double radius = (width - size) / 2.0; radius > 0; radius -= StepOf(size)) {
    DrawCapsuleOutline(a, b, radius);
    if (radius <= size / 2.0 - LeastOverlap()) return;
  }
  GerberSegment(x1, y1, x2, y2);
}

void DrawArcWithStrokes(Length centreX, Length centreY, Length radius, Real startAngle, Real endAngle, Length width) {
  const Length size = GetCurrentBrush().size;
  if (size <= 0) return;
  if (width <= size) return DrawArc(centreX, centreY, radius, startAngle, endAngle);
  const double spread = (width - size) / 2.0;
  for (double offset = -std::min<double>(spread, radius);; offset = std::min(offset + StepOf(size), spread)) {
    DrawArc(centreX, centreY, radius + offset, startAngle, endAngle);
    if (offset >= spread) break;
  }
  if (SweepBetween(startAngle, endAngle) == 360) return;
  for (const Real angle : {startAngle, endAngle}) {
    const Point end = PointOnCircle(centreX, centreY, radius, angle);
    DrawThickStroke(ToLength(end.X), ToLength(end.Y), ToLength(end.X), ToLength(end.Y), width);
  }
}

void FillWithStrokes(const FilledBox& box, Length inner) {
  // As deep as a round aperture leaves the corners free.
  const double band = inner > 0 ? (2 - std::numbers::sqrt2) / 4 * inner + innerMargin + overlap : maxCoordinate;
  FillRings(box, 0, band);
}

void FillInside(const FilledBox& box) { FillRings(box, innerMargin, maxCoordinate); }

void DrawThermalRelief(const Pad* pad, Length diameter) {
  const Length size = GetCurrentBrush().size, gap = std::max(pad->ReliefAirGap, size);
  const Length radius = ToLength((std::int64_t{diameter} + gap) / 2);
  if (radius <= 0 || size <= 0) return;
  // The strokes have round ends, which must not close the spokes.
  const Real half =
      std::nearbyint(std::atan((pad->ReliefConductorWidth / 2.0 + gap / 2.0) / radius) / radiansPerDegree);
  const Real sector = pad->ReliefEntries == 2 ? 180 : 90;
  if (half * 2 >= sector) return;
  for (Real spoke = 45; spoke < 360; spoke += sector)
    DrawArcWithStrokes(pad->X, pad->Y, radius, NormaliseAngle(spoke + half), NormaliseAngle(spoke + sector - half),
                       gap);
}

}  // namespace kdx
