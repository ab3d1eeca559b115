// obstacles.h: the copper that a pour has to keep clear of.
#pragma once

#include <optional>
#include <span>
#include <unordered_set>
#include <vector>

#include "clearance/record_shapes.h"
#include "clearance/spatial_index.h"

namespace kdx {

// Whose copper is no obstacle.
struct PourExemptions {
  const Net* SameNet = nullptr;       // but for its pads
  const Polygon* Replaced = nullptr;  // a polygon that goes once the new copper is complete
};

class PourObstacles {
 public:
  PourObstacles(PourExemptions exemptions, const RuleClearances& clearances)
      : exemptions_(exemptions), clearances_(clearances) {}

  // With the clearances that the pour keeps.
  ClearanceShape ShapeOf(const PrimitiveHeader& piece) const { return BuildShape(&piece, piece.Layer, clearances_); }

  // Whether a piece is too near to something. `passedOver`: a net whose pads don't count either.
  bool IsBlocked(const PrimitiveHeader& piece, const Net* passedOver = nullptr) const;

  // Images on one layer that are in the way, too. They must live as long.
  void AddImages(std::span<PrimitiveHeader* const> images, int layer) { images_.emplace(images, layer); }

  // Whether a piece is well within the distance from tracks among these images all along: nothing of it is left, nor of
  // others where they cross it. False where only a closer look tells.
  bool IsAmidImages(const Track& track) const;
  bool IsAmidImages(const Arc& arc) const;

  // Lists what a piece with this shape would come too near to.
  void FindAlong(const ClearanceShape& shape);
  void Add(PrimitiveHeader* primitive);
  const std::vector<PrimitiveHeader*>& GetList() const { return list_; }

 private:
  HitList FindNear(const ClearanceShape& shape, const SpatialIndex* among = nullptr) const;
  bool IsObstacle(const PrimitiveHeader& primitive) const;
  bool IsAmid(const HitList& images, std::span<const Point> corners, Length width) const;

  std::optional<SpatialIndex> images_;
  const PourExemptions exemptions_;
  const RuleClearances clearances_;
  std::unordered_set<const PrimitiveHeader*> listed_;
  std::vector<PrimitiveHeader*> list_;
};

}  // namespace kdx
