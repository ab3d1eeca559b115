// obstacle_table.h: the copper of the board by place, for the many short tests of the grid router. It answers as the
// clearance search does (clearance_search.h), a good deal faster.
#pragma once

#include <vector>

#include "boarddb/records.h"
#include "common/function_ref.h"
#include "geometry/shapes.h"

namespace kdx {

// Whether copper is no obstacle to a new track or via of the current net.
bool IsOwnCopper(const PrimitiveHeader* copper, bool isVia);

class ObstacleTable {
 public:
  void Reset();  // empty, for the present board area
  void Add(const PrimitiveHeader* primitive);
  void Remove(const PrimitiveHeader* primitive);  // before it changes

  // What comes too near to the shape of a new track or via of the current net, until `visit` answers false.
  void ForEachObstacle(const ClearanceShape& shape, bool isVia, FunctionRef<bool(const PrimitiveHeader*)> visit) const;

  // All that lies about there, of whatever net, with its shape: most of it does not overlap the other one.
  void ForEachNear(const ClearanceShape& shape,
                   FunctionRef<bool(const PrimitiveHeader*, const ClearanceShape&)> visit) const;

 private:
  struct Place {
    WorldBox box;  // around all that can overlap the shape: most searches look at nothing else
    int layer;
  };
  struct Entry {
    const PrimitiveHeader* primitive;
    ClearanceShape shape;
  };
  struct Square {
    std::vector<Place> places;
    std::vector<Entry> entries;  // of these places
  };
  struct Span {
    int x1, y1, x2, y2;
  };
  Span SpanOf(const RealBox& box) const;

  WorldBox area_;
  int columns_ = 0, rows_ = 0;
  std::vector<Square> squares_;
};

}  // namespace kdx
