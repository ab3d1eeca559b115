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

constexpr Length squareSize = Mil(100);

constexpr bool OnEveryLayer(int layer) { return layer == MultiLayer || layer == KeepOutLayer; }

}  // namespace

void ObstacleTable::Reset() {
  area_ = {GetBoardMinX(), GetBoardMinY(), GetBoardMaxX(), GetBoardMaxY()};
  columns_ = static_cast<int>((std::int64_t{area_.X2} - area_.X1) / squareSize) + 1;
  rows_ = static_cast<int>((std::int64_t{area_.Y2} - area_.Y1) / squareSize) + 1;
  squares_.clear();
  squares_.resize(std::size_t(columns_) * rows_);
}

ObstacleTable::Span ObstacleTable::SpanOf(const RealBox& box) const {
  const auto square = [](Real place, Length corner, int count) {
    return static_cast<int>(std::clamp<Real>((place - corner) / squareSize, 0, count - 1));
  };
  return {square(box.X1, area_.X1, columns_), square(box.Y1, area_.Y1, rows_), square(box.X2, area_.X1, columns_),
          square(box.Y2, area_.Y1, rows_)};
}

void ObstacleTable::Add(const PrimitiveHeader* primitive) {
  const RuleClearances clearances = LoadRuleClearances();
  const LayerSpan layers = GetShapeLayers(primitive);
  for (int layer = layers.First; layer <= layers.Last; ++layer) {
    const ClearanceShape shape = BuildShape(primitive, layer, clearances);
    if (shape.Kind == ShapeKind::None) continue;
    const Span span = SpanOf(shape.Box());
    for (int y = span.y1; y <= span.y2; ++y)
      for (int x = span.x1; x <= span.x2; ++x) squares_[std::size_t(y) * columns_ + x].push_back({primitive, shape});
  }
}

void ObstacleTable::Remove(const PrimitiveHeader* primitive) {
  const RuleClearances clearances = LoadRuleClearances();
  const LayerSpan layers = GetShapeLayers(primitive);
  for (int layer = layers.First; layer <= layers.Last; ++layer) {
    const Span span = SpanOf(BuildShape(primitive, layer, clearances).Box());
    for (int y = span.y1; y <= span.y2; ++y)
      for (int x = span.x1; x <= span.x2; ++x)
        std::erase_if(squares_[std::size_t(y) * columns_ + x],
                      [&](const Entry& entry) { return entry.primitive == primitive; });
  }
}

void ObstacleTable::ForEachObstacle(const ClearanceShape& shape, bool isVia,
                                    FunctionRef<bool(const PrimitiveHeader*)> visit) const {
  const Span span = SpanOf(shape.Box());
  const Net* net = GetCurrentNet();
  for (int y = span.y1; y <= span.y2; ++y)
    for (int x = span.x1; x <= span.x2; ++x)
      for (const Entry& entry : squares_[std::size_t(y) * columns_ + x]) {
        if (entry.shape.Layer != shape.Layer && !OnEveryLayer(entry.shape.Layer) && !OnEveryLayer(shape.Layer))
          continue;
        if (!BoxesOverlap(entry.shape.Box(), shape.Box())) continue;
        const PrimitiveHeader* primitive = entry.primitive;
        const bool isSurfacePad = primitive->Kind == RecordKind::Pad && primitive->Layer != MultiLayer;
        if (GetNetOnBoard(primitive) == net && primitive->Kind != RecordKind::String && !(isVia && isSurfacePad))
          continue;
        if (ShapesOverlap(entry.shape, shape) && !visit(primitive)) return;
      }
}

}  // namespace kdx
