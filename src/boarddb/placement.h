// placement.h: where and how an object lies on the board, copied before a change, to be put back exactly.
#pragma once

#include <cstddef>
#include <vector>

#include "boarddb/records.h"

namespace kdx {

// All that the transform can change in a record: points, boxes, angles, layer and sides. Of a component also those of
// its texts and own primitives.
class Placement {
 public:
  Placement() = default;

 private:
  friend class PlacementAccess;
  std::vector<std::byte> bytes_;
  WorldPoint boardShift_;  // how far the whole board had been moved by then
};

Placement CopyPlacement(RecordKind kind, Record* primitive);

// Records the change since that copy in the open undo group. The primitive may be on or off its list.
void RecordPlacement(RecordKind kind, Record* primitive, Placement before);

// Puts the copy back. A track or via on the board is then to be filed again.
void RestorePlacement(RecordKind kind, Record* primitive, const Placement& before);

}  // namespace kdx
