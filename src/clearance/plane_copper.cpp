// plane_copper.cpp: draws what the film of a plane leaves free, and numbers the rest.
#include "clearance/plane_copper.h"

#include <algorithm>
#include <cmath>

#include "boarddb/arc.h"
#include "boarddb/extents.h"
#include "boarddb/via.h"
#include "boarddb/walks.h"
#include "clearance/sweeps.h"
#include "geometry/arcs.h"
#include "geometry/distances.h"

namespace kdx {

namespace {

constexpr Length smallestSquare = Mil(4);  // no narrower neck is sure to stay when the board is etched
// Beyond this the squares grow instead: a side of 12,000 mil still has squares of 4 mil, one of
// 24,000 mil has squares of 8 mil.
constexpr int mostSquares = 3000;          // along a side

}  // namespace

// Whatever is not copper has to be set to 0 here, before the first NumberAt: a flood goes by the
// squares as they are then, and numbered squares are not looked at again.
PlaneCopper::PlaneCopper(int plane) : plane_(plane), area_(noBox) {
  WorldBox pads = noBox;
  ForEachPrimitive([&](PrimitiveHeader* primitive) {
    const WorldBox box = GetIndexBox(primitive);
    area_ = UnionBox(area_, box);
    if (primitive->Kind == RecordKind::Pad) pads = UnionBox(pads, box);
  });
  // The margin leaves free squares around everything, so copper can join around the outside unless
  // TakeBoardEdge cuts it off.
  area_ = GrowBox(area_, Mil(100));
  const Real width = Real(area_.X2) - area_.X1, height = Real(area_.Y2) - area_.Y1;
  size_ = std::max<Real>(smallestSquare, std::max(width, height) / mostSquares);
  columns_ = static_cast<int>(std::max(width, 0.0) / size_) + 1;
  rows_ = static_cast<int>(std::max(height, 0.0) / size_) + 1;
  squares_.assign(std::size_t(columns_) * rows_, unnumbered);
  TakeBoardEdge(pads);
  TakeHoles();
  TakePiecesOnPlane();
}

// Along it no copper leads around the end of a line.
void PlaneCopper::TakeBoardEdge(const WorldBox& pads) {
  // The edge is drawn only if its box holds that of all pads; with a pad beyond it, nothing is
  // taken here.
  if (const auto edge = ComputeKeepOutExtents(); edge && UnionBox(*edge, pads) == *edge) {
    const WorldPoint corners[] = {
        {edge->X1, edge->Y1}, {edge->X2, edge->Y1}, {edge->X2, edge->Y2}, {edge->X1, edge->Y2}};
    for (int i = 0; i < 4; ++i) {
      const WorldPoint from = corners[i], to = corners[(i + 1) % 4];
      TakeLine(from.X, from.Y, to.X, to.Y, Mil(20));
    }
  }
}

void PlaneCopper::TakeHoles() {
  // On large boards a neck between two holes may be narrower than a square, and still there.
  const Real narrowing = (size_ - smallestSquare) / 2;
  // Squares of 8 mil take 2 mil off the radius. A radius of zero or less takes nothing. Pads with
  // a relief get no disc, since their spokes lead to the copper.
  const auto takePad = [=, this](const Pad* pad) {
    if (!IsProxyPad(pad) && GetPadShapeOnLayer(pad, plane_) != ReliefShape)
      TakeDisc(pad->X, pad->Y, GetPadMinSizeOnLayer(pad, plane_) / 2.0 - narrowing);
  };
  const auto takeVia = [=, this](const Via* via) {
    if (!IsBlindVia(via)) TakeDisc(via->X, via->Y, GetViaSizeOnLayer(via, plane_) / 2.0 - narrowing);
  };
  // The first walk of each pair leaves out what belongs to components, the second finds just that.
  ForEachPad(takePad);
  ForEachOwnedPad(takePad);
  ForEachVia(takeVia);
  ForEachOwnedVia(takeVia);
}

void PlaneCopper::TakePiecesOnPlane() {
  ForEachTrackOnLayer([this](const Track* t) { TakeLine(t->X1, t->Y1, t->X2, t->Y2, t->Width); }, plane_);
  ForEachFillOnLayer([this](const Fill* fill) { TakeWithin(GetFillIndexBox(fill), [](Real, Real) { return true; }); },
                     plane_);
  ForEachArcOnLayer(
      [this](const Arc* arc) {
        const Real sweep = SweepBetween(arc->StartAngle, arc->EndAngle);
        // Keeps each chord below 5 degrees: a sweep of 90 gives 19 of them.
        const int chords = 1 + static_cast<int>(sweep / 5);
        Point from = PointOnCircle(arc->X, arc->Y, arc->Radius, arc->StartAngle);
        for (int i = 1; i <= chords; ++i) {
          const Point to = PointOnCircle(arc->X, arc->Y, arc->Radius, arc->StartAngle + sweep * i / chords);
          TakeLine(from.X, from.Y, to.X, to.Y, arc->Width);
          from = to;
        }
      },
      plane_);
}

// The squares whose middles lie in the box and pass the test.
void PlaneCopper::TakeWithin(const WorldBox& box, FunctionRef<bool(Real, Real)> test) {
  // The half is there because middles count. With squares of 4 mil, a box from 10 to 18 mil off
  // the low edge takes columns 2 to 4, whose middles lie at 10, 14 and 18 mil.
  const auto first = [this](Length edge, Length low) {
    return static_cast<int>(std::max(0.0, std::ceil((Real(edge) - low) / size_ - 0.5)));
  };
  const auto last = [this](Length edge, Length low, int count) {
    return static_cast<int>(std::min(count - 1.0, std::floor((Real(edge) - low) / size_ - 0.5)));
  };
  // The limits are clamped to the grid, so a box wholly outside it gives an empty loop.
  for (int row = first(box.Y1, area_.Y1); row <= last(box.Y2, area_.Y1, rows_); ++row)
    for (int column = first(box.X1, area_.X1); column <= last(box.X2, area_.X1, columns_); ++column)
      if (test(area_.X1 + (column + 0.5) * size_, area_.Y1 + (row + 0.5) * size_))
        squares_[std::size_t(row) * columns_ + column] = 0;
}

void PlaneCopper::TakeDisc(Real x, Real y, Real radius) {
  const WorldBox box{ToLength(x - radius), ToLength(y - radius), ToLength(x + radius), ToLength(y + radius)};
  TakeWithin(box, [=](Real atX, Real atY) { return std::hypot(atX - x, atY - y) < radius; });
}

// So wide that no copper leaks through from corner to corner.
void PlaneCopper::TakeLine(Real x1, Real y1, Real x2, Real y2, Real width) {
  const Real radius = std::max(width / 2, size_);
  // Discs overlap closely: with squares of 4 mil and a radius of 10 mil they are at most 2.5 mil
  // apart. There is at least one step, so a line without length still draws its disc and nothing
  // is divided by zero.
  const int steps = 1 + static_cast<int>(Distance(x1, y1, x2, y2) / std::max(size_ / 2, radius / 4));
  for (int i = 0; i <= steps; ++i) TakeDisc(x1 + (x2 - x1) * i / steps, y1 + (y2 - y1) * i / steps, radius);
}

// Floods the piece when it is met for the first time.
int PlaneCopper::NumberAt(Real x, Real y) {
  // Without floor, a point just left of the area would be cut to column 0 and count as inside.
  const int column = static_cast<int>(std::floor((x - area_.X1) / size_));
  const int row = static_cast<int>(std::floor((y - area_.Y1) / size_));
  if (column < 0 || row < 0 || column >= columns_ || row >= rows_) return 0;
  const std::size_t start = std::size_t(row) * columns_ + column;
  if (squares_[start] != unnumbered) return squares_[start];
  // The number is also the index of the piece in joined_, where it starts as its own root. As 0
  // means no copper, entry 0 must exist before the first flood.
  const int number = static_cast<int>(joined_.size());
  joined_.push_back(number);
  std::vector<std::size_t> open{start};
  squares_[start] = number;
  while (!open.empty()) {
    const std::size_t square = open.back();
    open.pop_back();
    const int atColumn = static_cast<int>(square % columns_), atRow = static_cast<int>(square / columns_);
    // Diagonal neighbours count, so squares that touch only at a corner are one piece.
    for (int r = std::max(atRow - 1, 0); r <= std::min(atRow + 1, rows_ - 1); ++r)
      for (int c = std::max(atColumn - 1, 0); c <= std::min(atColumn + 1, columns_ - 1); ++c) {
        const std::size_t near = std::size_t(r) * columns_ + c;
        if (squares_[near] != unnumbered) continue;
        // Numbered when pushed, not when popped, so that no square is put on the stack twice.
        squares_[near] = number;
        open.push_back(near);
      }
  }
  return number;
}

// Follows the joins up to the piece that points to itself. A number kept from earlier may have
// been joined to another since and has to be passed through here again.
int PlaneCopper::RootOf(int piece) const {
  while (joined_[piece] != piece) piece = joined_[piece];
  return piece;
}

int PlaneCopper::PieceAt(const Pad& pad) {
  const bool isRelief = GetPadShapeOnLayer(&pad, plane_) == ReliefShape;
  // Probes just outside the hole or the relief: a hole of 30 mil with a clearance of 20 and an air
  // gap of 10 gives 15 + 30 + 4 = 49 mil from the middle.
  const Real reach = pad.HoleSize / 2.0 + (isRelief ? Real(pad.PlaneClearance) + pad.ReliefAirGap : 0) + smallestSquare;
  int piece = 0;
  for (Real angle = 45; angle < 360; angle += isRelief ? 90 : 45) {  // of the spokes
    const Point at = PointOnCircle(pad.X, pad.Y, reach, angle);
    const int met = RootOf(NumberAt(at.X, at.Y));
    // The pad connects the pieces it meets: after 2 and then 5, RootOf(5) is 2. Both are roots
    // here, so no circle can arise, and meeting the same piece again changes nothing. If no probe
    // meets copper, the answer is 0.
    if (piece && met) joined_[met] = piece;
    if (!piece) piece = met;
  }
  return piece;
}

}  // namespace kdx
