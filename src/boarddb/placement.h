// placement.h: where and how an object lies on the board, copied before a change, to be put back exactly.
#pragma once

#include <cstddef>
#include <vector>

#include "boarddb/records.h"
#include "common/function_ref.h"

namespace kdx {

// All that the transform can change in a record: points, boxes, angles, layer and sides. Of a component also those of
// its texts and own primitives, of a polygon those of its corner arcs.
struct Placement {
  std::vector<std::byte> Values;  // of the record, then of its members
  std::vector<Record*> Members;
  WorldPoint BoardShift;  // how far the whole board had been moved by then
};

Placement CopyPlacement(RecordKind kind, Record* primitive);

// Records the change since that copy in the open undo group. The primitive may be on or off its list.
void RecordPlacement(RecordKind kind, Record* primitive, Placement before);

// Puts the copy back. What lies on the board itself is then to be put on its list again: ReaddTrack and its kin.
void RestorePlacement(RecordKind kind, Record* primitive, Placement before);

// The same for what belongs to a component or polygon, but put back into copies: `standIn` gives that of a member, or
// null for one that doesn't matter.
void RestoreMembers(Record* primitive, const Placement& before, FunctionRef<Record*(Record*)> standIn);

}  // namespace kdx
