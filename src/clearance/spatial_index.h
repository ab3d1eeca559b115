// spatial_index.h: the copper of the board by place: one tree of boxes per layer, for those who search often.
// The clearance and touch searches use it while there is one, and answer the same without. Whoever adds or removes
// primitives meanwhile tells it so.
#pragma once

#include <span>
#include <vector>

#include "boarddb/records.h"
#include "geometry/shapes.h"

namespace kdx {

using HitList = std::vector<PrimitiveHeader*>;

// Holds what lies on the layers 1 to 16, 28 and 34, with the shown texts of components. Shows its progress. A region
// with an area limits it to what reaches into it. False, and no index, when it was aborted.
bool BuildSpatialIndex(const WorldBox& region = {});

void FreeSpatialIndex();
bool IsSpatialIndexValid();

// For those who search among several sets of primitives in turn: all searches use the current index. A new one holds
// these primitives, on one layer, and vias whatever their layers. It becomes current, and the one before stays for
// whoever keeps it. Null, and no current index, when it was aborted.
struct SpatialIndex* BuildIndexFromLists(std::span<PrimitiveHeader* const> primitives, int layer);
SpatialIndex* GetSpatialIndexRoot();
void SetSpatialIndexRoot(SpatialIndex* root);
void FreeBoxTrees(SpatialIndex*& root);  // the current one or another

// While it lives, the index that there was is put aside; the one that is built meanwhile is freed with it.
class SpatialIndexScope {
 public:
  SpatialIndexScope();
  ~SpatialIndexScope();
  SpatialIndexScope(const SpatialIndexScope&) = delete;
  SpatialIndexScope& operator=(const SpatialIndexScope&) = delete;

 private:
  SpatialIndex* outer_;
};

// After a record was added or removed; a changed one is added anew. They do nothing without an index.
bool AddPrimitiveToIndex(PrimitiveHeader* primitive);
bool RemovePrimitiveFromIndex(const PrimitiveHeader* primitive);

// The primitives whose boxes overlap a box, on one layer alone.
void QueryIndex(const WorldBox& box, int layer, HitList& hits);

// With an index or without one, those near a shape that may touch it: a shape on a signal layer also meets layer 34
// and, if wanted, the keep-out layer; one on 28 or 34 meets all. `margin` widens the shape's box.
HitList QueryIndexWithShape(const ClearanceShape& shape, bool withKeepOut, Length margin = 0);

}  // namespace kdx
