// obstacles.cpp: the copper that a pour has to keep clear of.
#include "pour/obstacles.h"

#include <algorithm>

#include "boarddb/pad.h"
#include "boarddb/polygon.h"

namespace kdx {

HitList PourObstacles::FindNear(const ClearanceShape& shape, const SpatialIndex* among) const {
  return QueryIndexWithShape(shape, true, clearances_.Largest(), among);
}

bool PourObstacles::IsObstacle(const PrimitiveHeader& primitive) const {
  if (primitive.Kind == RecordKind::Pad) return static_cast<const Pad&>(primitive).TopShape != ProxyShape;
  if (exemptions_.Replaced && PolygonOf(&primitive) == exemptions_.Replaced) return false;
  return !exemptions_.SameNet || primitive.Net != exemptions_.SameNet;
}

bool PourObstacles::IsBlocked(const PrimitiveHeader& piece, const Net* passedOver) const {
  const ClearanceShape shape = ShapeOf(piece);
  const auto isInTheWay = [&](const PrimitiveHeader* primitive) {
    return !(passedOver && primitive->Net == passedOver) && IsObstacle(*primitive) &&
           PrimitiveBlocksShape(primitive, shape, clearances_);
  };
  return std::ranges::any_of(FindNear(shape), isInTheWay) ||
         (images_ && std::ranges::any_of(FindNear(shape, &*images_), isInTheWay));
}

void PourObstacles::FindAlong(const ClearanceShape& shape) {
  for (PrimitiveHeader* primitive : FindNear(shape))
    if (!listed_.contains(primitive) && IsObstacle(*primitive) && PrimitiveBlocksShape(primitive, shape, clearances_))
      Add(primitive);
}

void PourObstacles::Add(PrimitiveHeader* primitive) {
  if (listed_.insert(primitive).second) list_.push_back(primitive);
}

}  // namespace kdx
