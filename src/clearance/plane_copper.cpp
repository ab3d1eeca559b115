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
constexpr int mostSquares = 3000;          // along a side

}  // namespace

PlaneCopper::PlaneCopper(int plane) : plane_(plane), area_(noBox) {
  WorldBox pads = noBox;
  ForEachPrimitive([&](PrimitiveHeader* primitive) {
    const WorldBox box = GetIndexBox(primitive);
    area_ = UnionBox(area_, box);
    if (primitive->Kind == RecordKind::Pad) pads = UnionBox(pads, box);
  });
  area_ = GrowBox(area_, Mil(100));
  const Real width = Real(area_.X2) - area_.X1, height = Real(area_.Y2) - area_.Y1;
  size_ = std::max<Real>(smallestSquare, std::max(width, height) / mostSquares);
  columns_ = static_cast<int>(std::max(width, 0.0) / size_) + 1;
  rows_ = static_cast<int>(std::max(height, 0.0) / size_) + 1;
  squares_.assign(std::size_t(columns_) * rows_, unnumbered);

  // Along the edge of the board no copper leads around the end of a line.
  if (const auto edge = ComputeKeepOutExtents(); edge && UnionBox(*edge, pads) == *edge) {
    const WorldPoint corners[] = {
        {edge->X1, edge->Y1}, {edge->X2, edge->Y1}, {edge->X2, edge->Y2}, {edge->X1, edge->Y2}};
    for (int i = 0; i < 4; ++i) {
      const WorldPoint from = corners[i], to = corners[(i + 1) % 4];
      TakeLine(from.X, from.Y, to.X, to.Y, Mil(20));
    }
  }

  const auto takePad = [this](const Pad* pad) {
    if (!IsProxyPad(pad) && GetPadShapeOnLayer(pad, plane_) != ReliefShape)
      TakeDisc(pad->X, pad->Y, GetPadMinSizeOnLayer(pad, plane_) / 2.0);
  };
  const auto takeVia = [this](const Via* via) {
    if (!IsBlindVia(via)) TakeDisc(via->X, via->Y, GetViaSizeOnLayer(via, plane_) / 2.0);
  };
  ForEachPad(takePad);
  ForEachOwnedPad(takePad);
  ForEachVia(takeVia);
  ForEachOwnedVia(takeVia);
  ForEachTrackOnLayer([this](const Track* t) { TakeLine(t->X1, t->Y1, t->X2, t->Y2, t->Width); }, plane);
  ForEachFillOnLayer(
      [this](const Fill* fill) {
        const WorldBox box = GetFillIndexBox(fill);
        const Real middle = (Real(box.Y1) + box.Y2) / 2;
        TakeLine(box.X1, middle, box.X2, middle, Real(box.Y2) - box.Y1);
      },
      plane);
  ForEachArcOnLayer(
      [this](const Arc* arc) {
        const Real sweep = arc->EndAngle - arc->StartAngle + (arc->EndAngle > arc->StartAngle ? 0 : 360);
        const int chords = 1 + static_cast<int>(sweep / 5);
        Point from = PointOnCircle(arc->X, arc->Y, arc->Radius, arc->StartAngle);
        for (int i = 1; i <= chords; ++i) {
          const Point to = PointOnCircle(arc->X, arc->Y, arc->Radius, arc->StartAngle + sweep * i / chords);
          TakeLine(from.X, from.Y, to.X, to.Y, arc->Width);
          from = to;
        }
      },
      plane);
}

void PlaneCopper::TakeDisc(Real x, Real y, Real radius) {
  if (radius <= 0) return;
  const auto first = [&](Real at, Length low) { return std::max(0, int(std::floor((at - radius - low) / size_))); };
  const auto last = [&](Real at, Length low, int count) {
    return std::min(count - 1, int(std::floor((at + radius - low) / size_)));
  };
  for (int row = first(y, area_.Y1); row <= last(y, area_.Y1, rows_); ++row)
    for (int column = first(x, area_.X1); column <= last(x, area_.X1, columns_); ++column)
      if (std::hypot(area_.X1 + (column + 0.5) * size_ - x, area_.Y1 + (row + 0.5) * size_ - y) < radius)
        squares_[std::size_t(row) * columns_ + column] = 0;
}

// So wide that no copper leaks through from corner to corner.
void PlaneCopper::TakeLine(Real x1, Real y1, Real x2, Real y2, Real width) {
  const int steps = 1 + static_cast<int>(2 * Distance(x1, y1, x2, y2) / size_);
  for (int i = 0; i <= steps; ++i)
    TakeDisc(x1 + (x2 - x1) * i / steps, y1 + (y2 - y1) * i / steps, std::max(width / 2, size_));
}

// Floods the piece when it is met for the first time.
int PlaneCopper::NumberAt(Real x, Real y) {
  const int column = static_cast<int>(std::floor((x - area_.X1) / size_));
  const int row = static_cast<int>(std::floor((y - area_.Y1) / size_));
  if (column < 0 || row < 0 || column >= columns_ || row >= rows_) return 0;
  const std::size_t start = std::size_t(row) * columns_ + column;
  if (squares_[start] != unnumbered) return squares_[start];
  const int number = static_cast<int>(joined_.size());
  joined_.push_back(number);
  std::vector<std::size_t> open{start};
  squares_[start] = number;
  while (!open.empty()) {
    const std::size_t square = open.back();
    open.pop_back();
    const int atColumn = static_cast<int>(square % columns_), atRow = static_cast<int>(square / columns_);
    for (int r = std::max(atRow - 1, 0); r <= std::min(atRow + 1, rows_ - 1); ++r)
      for (int c = std::max(atColumn - 1, 0); c <= std::min(atColumn + 1, columns_ - 1); ++c) {
        const std::size_t near = std::size_t(r) * columns_ + c;
        if (squares_[near] != unnumbered) continue;
        squares_[near] = number;
        open.push_back(near);
      }
  }
  return number;
}

int PlaneCopper::RootOf(int piece) const {
  while (joined_[piece] != piece) piece = joined_[piece];
  return piece;
}

int PlaneCopper::PieceAt(const Pad& pad) {
  const bool isRelief = GetPadShapeOnLayer(&pad, plane_) == ReliefShape;
  const Real reach = pad.HoleSize / 2.0 + (isRelief ? Real(pad.PlaneClearance) + pad.ReliefAirGap : 0) + size_;
  int piece = 0;
  for (Real angle = 45; angle < 360; angle += isRelief ? 90 : 45) {  // of the spokes
    const Point at = PointOnCircle(pad.X, pad.Y, reach, angle);
    const int met = RootOf(NumberAt(at.X, at.Y));
    if (piece && met) joined_[met] = piece;
    if (!piece) piece = met;
  }
  return piece;
}

}  // namespace kdx
