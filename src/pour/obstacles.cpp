// obstacles.cpp: the copper that a pour has to keep clear of.
#include "pour/obstacles.h"

#include "boarddb/pad.h"
#include "boarddb/polygon.h"

namespace kdx {

PourObstacles::PourObstacles(const WorldBox& region, PourExemptions exemptions, const RuleClearances& clearances)
    : exemptions_(exemptions), clearances_(clearances) {
  SetSpatialIndexRoot(nullptr);
  BuildSpatialIndex(region);
  root_ = GetSpatialIndexRoot();
}

PourObstacles::~PourObstacles() {
  FreeBoxTrees(root_);
  FreeBoxTrees(images_);
}

void PourObstacles::AddImages(std::span<PrimitiveHeader* const> images, int layer) {
  images_ = BuildIndexFromLists(images, layer);
}

HitList PourObstacles::FindNear(const ClearanceShape& shape, SpatialIndex* root) const {
  SetSpatialIndexRoot(root);
  return QueryIndexWithShape(shape, true, clearances_.Largest());
}

bool PourObstacles::IsObstacle(const PrimitiveHeader& primitive) const {
  if (primitive.Kind == RecordKind::Pad) return static_cast<const Pad&>(primitive).TopShape != ProxyShape;
  if (exemptions_.Replaced && PolygonOf(&primitive) == exemptions_.Replaced) return false;
  return !exemptions_.SameNet || primitive.Net != exemptions_.SameNet;
}

bool PourObstacles::IsBlocked(const PrimitiveHeader& piece, const Net* passedOver) const {
  const ClearanceShape shape = ShapeOf(piece);
  for (SpatialIndex* root : {root_, images_}) {
    if (!root) continue;
    for (const PrimitiveHeader* primitive : FindNear(shape, root))
      if (!(passedOver && primitive->Net == passedOver) && IsObstacle(*primitive) &&
          PrimitiveBlocksShape(primitive, shape, clearances_))
        return true;
  }
  return false;
}

void PourObstacles::FindAlong(const ClearanceShape& shape) {
  if (!root_) return;
  for (PrimitiveHeader* primitive : FindNear(shape, root_))
    if (!listed_.contains(primitive) && IsObstacle(*primitive) && PrimitiveBlocksShape(primitive, shape, clearances_))
      Add(primitive);
}

void PourObstacles::Add(PrimitiveHeader* primitive) {
  if (listed_.insert(primitive).second) list_.push_back(primitive);
}

}  // namespace kdx
