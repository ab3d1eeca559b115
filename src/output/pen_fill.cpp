// pen_fill.cpp: outlines one inside the other, each overlapping the one before by a fifth of the pen.
#include "output/pen_fill.h"

#include <algorithm>
#include <cmath>

#include "geometry/angles.h"
#include "geometry/arcs.h"
#include "output/pad_outlines.h"
#include "output/plotter.h"

namespace kdx {

namespace {

// Fills tracks, arcs and boxes with a pen by drawing outlines from the outside inwards, or draws
// just one outline for drafts. SetPenWidth must come first, since the pen's width, half and step
// are shared by what follows. The outlines are joined through the plotter's current position, and
// arcs start from wherever the pen stands, so the order of moves matters.
constexpr Length leastStep = 20'000;  // 2 mil, for very thin pens

// The width may be 0, but half and step never fall below the least step, so the loops that shrink
// by a step come to an end.
Length PenWidth = 0, PenHalf = leastStep, PenStep = leastStep;

void PenUpMoveTo(Real x, Real y) {
  // With the pen already there it is not lifted, so one outline can run on into the next.
  if (ToLength(x) == PenPosX && ToLength(y) == PenPosY) return;
  LiftPen();
  MoveAbsolute(ToLength(x), ToLength(y));
}

void PenDownDrawTo(Real x, Real y) {
  // Returns before lowering the pen, which is why the outlines call LowerPen themselves after the
  // first move.
  if (ToLength(x) == PenPosX && ToLength(y) == PenPosY) return;
  LowerPen();
  MoveAbsolute(ToLength(x), ToLength(y));
}

// All within half the width of the segment.
void CapsuleOutline(Real x1, Real y1, Real x2, Real y2, Real width) {
  const Real alongX = x2 - x1, alongY = y2 - y1, length = std::hypot(alongX, alongY), half = width / 2;
  // A segment without length has no direction, and the division below would be by 0.
  if (length == 0) return FullCircle(ToLength(x1), ToLength(y1), ToLength(half));
  // A vector across the segment, half the width long. From (0, 0) to (100, 0) with width 20 it
  // makes the outline start at (100, -10), round the end to (100, 10), go back to (0, 10) and
  // round the start.
  const Real sideX = half * alongY / length, sideY = half * alongX / length;
  PenUpMoveTo(x2 + sideX, y2 - sideY);
  LowerPen();
  BareArc(ToLength(x2), ToLength(y2), 180);
  PenDownDrawTo(x1 - sideX, y1 + sideY);
  BareArc(ToLength(x1), ToLength(y1), 180);
  PenDownDrawTo(x2 + sideX, y2 - sideY);
}

void ThickArcOutline(Length x, Length y, Real radius, Real width, Real start, int sweep) {
  const Point first = PointOnCircle(x, y, radius, start), last = PointOnCircle(x, y, radius, start + sweep);
  const Point inner = PointOnCircle(x, y, radius - width / 2, start);  // beyond the centre for very wide arcs
  // Runs along the inner edge, around the far end, back along the outer edge and around the start.
  // Each arc begins where the last one ended.
  PenUpMoveTo(inner.X, inner.Y);
  LowerPen();
  BareArc(x, y, sweep);
  BareArc(ToLength(last.X), ToLength(last.Y), -180);
  BareArc(x, y, -sweep);
  BareArc(ToLength(first.X), ToLength(first.Y), -180);
}

bool IsOneStroke(Length arcWidth) { return Real(arcWidth) - 2 * PenHalf <= PenWidth; }

// As far as the plotter's own arcs go. What is left of a degree is as good as straight.
void FillWholeDegrees(Length x, Length y, Real start, int sweep, Length radius, Length width) {
  if (IsOneStroke(width)) {
    const Point first = PointOnCircle(x, y, radius, start), last = PointOnCircle(x, y, radius, start + sweep);
    return ArcWithEnds(x, y, ToLength(first.X), ToLength(first.Y), ToLength(last.X), ToLength(last.Y), sweep);
  }
  // In mils, a pen of 10 and an arc of 40 leave 30: outlines of 30 and 14 follow, then -2 ends the
  // loop and the middle is drawn with width 0.
  Real left = Real(width) - 2 * PenHalf;
  for (; left > std::min(PenWidth, PenStep); left -= 2 * PenStep) ThickArcOutline(x, y, radius, left, start, sweep);
  ThickArcOutline(x, y, radius, std::max(0.0, left), start, sweep);  // the middle
}

// The corners of a rectangle or an octagon, turned about the centre.
void PolygonOutline(const PenBox& box, Real halfX, Real halfY) {
  std::array<Point, 8> corners = OctagonCorners(halfX, halfY, box.Rotation);
  int count = 8;
  if (box.Shape == BoxShape::Rectangle) {
    const Real cosine = CosDegrees(box.Rotation), sine = SinDegrees(box.Rotation);
    count = 0;
    for (const auto& [x, y] : {Point{-halfX, -halfY}, Point{halfX, -halfY}, Point{halfX, halfY}, Point{-halfX, halfY}})
      corners[count++] = {x * cosine - y * sine, x * sine + y * cosine};
  }
  PenUpMoveTo(box.X + corners[0].X, box.Y + corners[0].Y);
  // The remainder leads back to the first corner and closes the outline.
  for (int i = 1; i <= count; ++i) PenDownDrawTo(box.X + corners[i % count].X, box.Y + corners[i % count].Y);
}

void BoxOutline(const PenBox& box, Real halfX, Real halfY) {
  const Real least = std::min(halfX, halfY);
  // One of the two terms is always 0, since `least` equals one of the halves. Unturned halves of
  // 40 and 20 give 20 along X, so the capsule runs from -20 to 20 with width 40.
  const Real alongX = (halfX - least) * CosDegrees(box.Rotation) - (halfY - least) * SinDegrees(box.Rotation);
  const Real alongY = (halfX - least) * SinDegrees(box.Rotation) + (halfY - least) * CosDegrees(box.Rotation);
  if (least > 0 && box.Shape != BoxShape::Round) return PolygonOutline(box, halfX, halfY);
  if (least > 0) return CapsuleOutline(box.X - alongX, box.Y - alongY, box.X + alongX, box.Y + alongY, 2 * least);
  Stroke(ToLength(box.X - alongX), ToLength(box.Y - alongY), ToLength(box.X + alongX), ToLength(box.Y + alongY));
}

// What the outlines leave of a long shape on both sides of its hole, along the longer side. `clear` is how far the pen
// stays from the middle of the hole.
void FillBesideHole(const PenBox& box, Real halfX, Real halfY, Real clear) {
  const bool isWide = halfX > halfY;
  const Real reach = std::max(halfX, halfY), least = std::min(halfX, halfY);
  const Real cosine = CosDegrees(box.Rotation), sine = SinDegrees(box.Rotation);
  const auto draw = [&](Real across, Real from, Real to) {
    const auto place = [&](Real along) {
      const Real x = isWide ? along : across, y = isWide ? across : along;
      return WorldPoint{ToLength(box.X + x * cosine - y * sine), ToLength(box.Y + x * sine + y * cosine)};
    };
    const WorldPoint first = place(from), last = place(to);
    Stroke(first.X, first.Y, last.X, last.Y);
  };
  const auto bendOf = [](Real radius, Real across) {
    return std::sqrt(std::max(0.0, radius * radius - across * across));
  };
  for (Real across = -least; across <= least; across += PenStep) {
    // Where the line has to start to keep clear of the hole: with 30 to keep and 18 across, 24
    // from the middle.
    const Real bend = bendOf(clear, across);
    // Shapes other than rectangles end on a half circle, so outer lines are shorter.
    const Real end = box.Shape == BoxShape::Rectangle ? reach : reach - least + bendOf(least, across);
    if (end <= bend) continue;
    draw(across, -bend, -end);
    draw(across, bend, end);
  }
}

}  // namespace

void SetPenWidth(Length width) {
  PenWidth = width;
  PenHalf = std::max(leastStep, ToLength(width * 0.5));
  PenStep = std::max(leastStep, ToLength(width * 0.8));
}

void Stroke(Length x1, Length y1, Length x2, Length y2) {
  const auto distance = [](Length x, Length y) { return std::hypot(Real(x) - PenPosX, Real(y) - PenPosY); };
  // Starts at the end nearer to the pen, which shortens the way with the pen up.
  if (distance(x2, y2) < distance(x1, y1)) {
    std::swap(x1, x2);
    std::swap(y1, y2);
  }
  PenUpMoveTo(x1, y1);
  LowerPen();  // also where both ends are one point
  PenDownDrawTo(x2, y2);
}

void FillTrack(Length x1, Length y1, Length x2, Length y2, Length width) {
  if (width <= PenWidth) return Stroke(x1, y1, x2, y2);
  // The outline is narrower by one pen, so the ink ends at the edge of the track. In mils, a pen
  // of 10 and a track of 24 give an outline of 14, then 8 remain for the stroke below.
  for (; width > PenWidth; width -= 2 * PenStep) CapsuleOutline(x1, y1, x2, y2, Real(width) - PenWidth);
  if (width > 0) Stroke(x1, y1, x2, y2);
}

void DraftTrack(Length x1, Length y1, Length x2, Length y2, Length width) {
  if (width > PenWidth)
    CapsuleOutline(x1, y1, x2, y2, std::max(leastStep, width - PenWidth));
  else
    Stroke(x1, y1, x2, y2);
}

int ArcSweep(Real start, Real end) { return static_cast<int>(std::nearbyint(SweepBetween(start, end))); }

void FillArc(Length x, Length y, Real start, Real end, Length radius, Length width) {
  const Real exact = SweepBetween(start, end);
  const int rounded = ArcSweep(start, end), whole = static_cast<int>(exact);
  // A sweep of 30.6 degrees is drawn as 31 if the 0.4 added stays within 2 mil at this radius.
  // Otherwise 30 degrees are drawn as an arc and the rest as a straight track.
  const bool isNear = rounded > 0 && DegreesToRadians(std::abs(exact - rounded)) * radius <= leastStep;
  if (isNear) return FillWholeDegrees(x, y, start, rounded, radius, width);
  if (whole > 0) FillWholeDegrees(x, y, start, whole, radius, width);
  const Point from = PointOnCircle(x, y, radius, start + whole), to = PointOnCircle(x, y, radius, end);
  FillTrack(ToLength(from.X), ToLength(from.Y), ToLength(to.X), ToLength(to.Y), IsOneStroke(width) ? 0 : width);
}

void DraftArc(Length x, Length y, Real start, Real end, Length radius, Length width) {
  if (IsOneStroke(width)) return FillArc(x, y, start, end, radius, 0);
  ThickArcOutline(x, y, radius, width - 2 * PenHalf, start, ArcSweep(start, end));
}

void FillBox(const PenBox& box, Length holeRadius) {
  // Half a pen more than the hole, so that the ink stops at its edge.
  const Real clear = holeRadius > 0 ? Real(holeRadius) + PenHalf : 0;
  Real halfX = std::max(0.0, Real(box.HalfX) - PenHalf), halfY = std::max(0.0, Real(box.HalfY) - PenHalf);
  for (;;) {
    BoxOutline(box, halfX, halfY);
    const Real least = std::min(halfX, halfY);
    if (least <= std::max<Real>(clear, holeRadius > 0 ? 0 : PenHalf)) break;
    // With a hole, the last step is cut short so that the shorter side ends on `clear` and not
    // inside it.
    const Real step = std::min<Real>(PenStep, least - clear);
    halfX -= step;
    halfY -= step;
  }
  if (holeRadius <= 0) return;
  const bool isRing = box.Shape == BoxShape::Round && halfX == halfY;
  // A round pad with equal sides has its last outline around the hole already. Other shapes get
  // that circle here if there is room for it.
  if (!isRing && std::min(halfX, halfY) >= clear) FullCircle(box.X, box.Y, ToLength(clear));
  if (halfX != halfY) FillBesideHole(box, halfX, halfY, clear);
}

void DraftBox(const PenBox& box) {
  BoxOutline(box, std::max(0.0, Real(box.HalfX) - PenHalf), std::max(0.0, Real(box.HalfY) - PenHalf));
}

}  // namespace kdx
