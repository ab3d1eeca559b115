// obstacle_table.cpp: squares of the board with the shapes that reach into them.
#include "router/obstacle_table.h"

#include <algorithm>

#include "boarddb/board.h"
#include "boarddb/pad.h"
#include "clearance/current_net.h"
#include "clearance/record_shapes.h"
#include "common/units.h"

namespace kdx {

namespace {

constexpr Length squareSize = Mil(50);

// Shapes on these layers meet those of whatever layer, on either side of a search.
constexpr bool OnEveryLayer(int layer) { return layer == MultiLayer || layer == KeepOutLayer; }

WorldBox RoomFor(const RealBox& box) {
  // One unit more on each side, so that rounding to whole lengths cannot cut off part of the
  // shape.
  return {ToLength(box.X1 - 1), ToLength(box.Y1 - 1), ToLength(box.X2 + 1), ToLength(box.Y2 + 1)};
}

bool Meet(const WorldBox& a, const WorldBox& b) { return a.X1 <= b.X2 && b.X1 <= a.X2 && a.Y1 <= b.Y2 && b.Y1 <= a.Y2; }

}  // namespace

bool IsOwnCopper(const PrimitiveHeader* copper, bool isVia) {
  // Strings are obstacles even to their own net.
  if (GetNetOnBoard(copper) != GetCurrentNet() || copper->Kind == RecordKind::String) return false;
  // For a via, a pad of its own net on a single layer is an obstacle too; for a track it is not.
  return !isVia || copper->Kind != RecordKind::Pad || copper->Layer == MultiLayer;
}

void ObstacleTable::Reset() {
  area_ = {GetBoardMinX(), GetBoardMinY(), GetBoardMaxX(), GetBoardMaxY()};
  // The difference is taken in 64 bits, as it may not fit a Length. The 1 added makes room for the
  // rest: a board 120 mil wide gives 120 / 50 = 2, and so 3 columns.
  columns_ = static_cast<int>((std::int64_t{area_.X2} - area_.X1) / squareSize) + 1;
  rows_ = static_cast<int>((std::int64_t{area_.Y2} - area_.Y1) / squareSize) + 1;
  squares_.resize(std::size_t(columns_) * rows_);
  for (Square& square : squares_) {  // its memory is soon needed again
    square.places.clear();
    square.entries.clear();
  }
}

ObstacleTable::Span ObstacleTable::SpanOf(const RealBox& box) const {
  const auto square = [](Real place, Length corner, int count) {
    // What lies beyond the board goes to the squares at its edge. Add and the searches both clamp
    // this way, so it is still found there. With 3 columns, a place 400 mil from the corner gives
    // 8, clamped to 2.
    return static_cast<int>(std::clamp<Real>((place - corner) / squareSize, 0, count - 1));
  };
  return {square(box.X1, area_.X1, columns_), square(box.Y1, area_.Y1, rows_), square(box.X2, area_.X1, columns_),
          square(box.Y2, area_.Y1, rows_)};
}

void ObstacleTable::Add(const PrimitiveHeader* primitive) {
  ForEachTakenShape(primitive, LoadRuleClearances(), [&](const ClearanceShape& shape) {
    if (shape.Kind == ShapeKind::None) return;
    const Span span = SpanOf(shape.Box());
    for (int y = span.y1; y <= span.y2; ++y)
      for (int x = span.x1; x <= span.x2; ++x) {
        Square& square = squares_[std::size_t(y) * columns_ + x];
        // Places and entries are filled in step: the same index means the same shape in both, and
        // Remove has to keep it so.
        square.places.push_back({RoomFor(shape.Box()), shape.Layer});
        square.entries.push_back({primitive, shape});
      }
  });
}

void ObstacleTable::Remove(const PrimitiveHeader* primitive) {
  // The squares are found by working out the shapes again, so the primitive and the clearances
  // must still be as they were for Add.
  ForEachTakenShape(primitive, LoadRuleClearances(), [&](const ClearanceShape& shape) {
    const Span span = SpanOf(shape.Box());
    for (int y = span.y1; y <= span.y2; ++y)
      for (int x = span.x1; x <= span.x2; ++x) {
        Square& square = squares_[std::size_t(y) * columns_ + x];
        std::size_t kept = 0;
        for (std::size_t i = 0; i < square.entries.size(); ++i) {
          // All entries of the primitive in this square go at once, while the others move up in
          // their order.
          if (square.entries[i].primitive == primitive) continue;
          square.places[kept] = square.places[i];
          square.entries[kept++] = square.entries[i];
        }
        square.places.resize(kept);
        square.entries.resize(kept);
      }
  });
}

void ObstacleTable::ForEachNear(const ClearanceShape& shape,
                                FunctionRef<bool(const PrimitiveHeader*, const ClearanceShape&)> visit) const {
  const Span span = SpanOf(shape.Box());
  const WorldBox room = RoomFor(shape.Box());
  const bool onEveryLayer = OnEveryLayer(shape.Layer);
  for (int y = span.y1; y <= span.y2; ++y)
    for (int x = span.x1; x <= span.x2; ++x) {
      const Square& square = squares_[std::size_t(y) * columns_ + x];
      for (std::size_t i = 0; i < square.places.size(); ++i) {
        const Place& place = square.places[i];
        if (!Meet(place.box, room) || (place.layer != shape.Layer && !onEveryLayer && !OnEveryLayer(place.layer)))
          continue;
        // A shape that shares several squares with the search is visited once in each, so `visit`
        // must bear repeats. False ends the whole search, not just this square.
        if (!visit(square.entries[i].primitive, square.entries[i].shape)) return;
      }
    }
}

void ObstacleTable::ForEachObstacle(const ClearanceShape& shape, bool isVia,
                                    FunctionRef<bool(const PrimitiveHeader*)> visit) const {
  ForEachNear(shape, [&](const PrimitiveHeader* copper, const ClearanceShape& taken) {
    // True means go on: own copper and shapes that do not overlap are passed over, and `visit` is
    // asked only about the rest.
    return IsOwnCopper(copper, isVia) || !ShapesOverlap(taken, shape) || visit(copper);
  });
}

}  // namespace kdx
