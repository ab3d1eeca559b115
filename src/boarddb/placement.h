// placement.h: where and how an object lies on the board, copied before a change, to be put back exactly.
#pragma once

#include <cstddef>
#include <vector>

#include "boarddb/records.h"

namespace kdx {

// All that the transform can change in a record: points, boxes, angles, layer and sides. Of a component also those of
// its texts and own primitives, of a polygon those of its corner arcs. All in one piece, as the history keeps it: it
// may hold 100,000.
using Placement = std::vector<std::byte>;

Placement CopyPlacement(RecordKind kind, Record* primitive);
void CopyPlacement(Record* primitive, Placement& to);  // into memory that was used before

// Records the change since that copy in the open undo group. The primitive may be on or off its list. When memory runs
// out for that, the copy is put back.
void RecordPlacement(RecordKind kind, Record* primitive, const Placement& before);

// Puts the copy back. What lies on the board itself is then to be put on its list again: ReaddTrack and its kin.
void RestorePlacement(RecordKind kind, Record* primitive, Placement before);

}  // namespace kdx
