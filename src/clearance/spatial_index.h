// spatial_index.h: what lies near a shape: on the board, which knows where its records are, or among pieces that are
// not on it.
#pragma once

#include <span>
#include <vector>

#include "boarddb/records.h"
#include "geometry/shapes.h"

namespace kdx {

using HitList = std::vector<PrimitiveHeader*>;

// A tree of boxes over pieces of a run's own, as those that a pour cuts and tests before they are on the board. They
// must live as long and stay where they are.
class SpatialIndex {
 public:
  // Holds those that lie on the layer, and vias whatever their layers.
  SpatialIndex(std::span<PrimitiveHeader* const> pieces, int layer);

  // Adds those whose boxes overlap a box.
  void Query(const WorldBox& box, HitList& hits) const { QueryPart(1, pieces_, box, hits); }

 private:
  struct Piece {
    WorldBox Box;
    PrimitiveHeader* Primitive;
  };

  // A part of the tree has a number; its halves have twice that, and one more.
  WorldBox Arrange(std::size_t part, std::span<Piece> pieces, int side);
  void QueryPart(std::size_t part, std::span<const Piece> pieces, const WorldBox& box, HitList& hits) const;

  std::vector<Piece> pieces_;
  std::vector<WorldBox> boxes_;  // of the parts, by their numbers
};

// Those near a shape that may touch it: a shape on a signal layer also meets layer 34 and, if wanted, the keep-out
// layer; one on 28 or 34 meets all. `margin` widens the shape's box. `among`: these pieces in place of the board's. Of
// the net `unwanted` tracks, arcs and fills may be left out.
HitList QueryIndexWithShape(const ClearanceShape& shape, bool withKeepOut, Length margin = 0,
                            const SpatialIndex* among = nullptr, const Net* unwanted = nullptr);

}  // namespace kdx
