// step_changes.cpp: follows the records of a step backwards, on copies of what they changed.
#include "boarddb/step_changes.h"

#include "boarddb/connection.h"
#include "boarddb/extents.h"
#include "boarddb/found_records.h"
#include "boarddb/net.h"
#include "boarddb/transform.h"
#include "boarddb/undo_changes.h"
#include "boarddb/undo_fields.h"
#include "boarddb/walks.h"
#include "common/progress.h"

namespace kdx {

namespace {

// Reconstructs how things stood before a step by taking its undo records back from the newest to
// the oldest, without altering the board. `TakeBack` sorts each record by the kind of what it
// changed. Copper gets an entry in `Copper` with its earlier presence on the board and, where its
// shape, text or net changed, a copy on which the change is reversed. For the rest it is enough to
// note the layers of polygons, the nets and the earlier routed state of connections. The order
// matters: each reversal expects the state its record left behind, and where several records set
// one value, the oldest is to win.
bool IsCopperKind(const Record* record) { return record->Kind <= RecordKind::Arc; }  // texts, too

// Whether the change can join copper or part it.
bool ConcernsCopper(UndoOp op) { return op <= UndoOp::Placed || op == UndoOp::NetChanged; }

// Reverses one change on `copy` alone. `record` is only read, so it can still serve a real undo.
void TakeBackShape(const UndoRecord& record, Record* copy) {
  const auto [dx, dy] = record.Delta;
  switch (record.Op) {
    case UndoOp::Moved:
      SetTransformOffset(-dx, -dy);
      // The offset and rotation are state shared with `TransformRecord`, so both are set first; a
      // rotation left from an earlier use would turn the copy. A move by (100, 0) is taken back as
      // (-100, 0).
      SetTransformRotation(0, false);
      return TransformRecord(copy);
    case UndoOp::FirstPointMoved: return ShiftFirstPoint(copy, -dx, -dy);
    case UndoOp::SecondPointMoved: return ShiftSecondPoint(copy, -dx, -dy);
    case UndoOp::XEndsSwapped:
    // A swap is its own inverse, so the same one is done again.
    case UndoOp::YEndsSwapped: return SwapRecordEnds(copy, record.Op == UndoOp::XEndsSwapped);
    case UndoOp::FieldChanged: {
      // `Exchange` works with a local value, as the one in the record is const.
      Real value = record.Field.Value;
      return record.Field.Exchange(copy, value);
    }
    case UndoOp::Placed: return RestoreCopies(record.Primitive, record.Place, [=](Record*) { return copy; });
    default: return;
  }
}

// Each case names the real type, since copying through the header would cut off the fields of the
// kind. The kind must be copper: the default takes whatever is left for a fill. The copies live in
// `memory`, which must outlast them.
std::shared_ptr<PrimitiveHeader> MakeCopy(const PrimitiveHeader* primitive, std::pmr::memory_resource& memory) {
  const auto copyOf = [&]<typename T>(const T& record) {
    return std::allocate_shared<T>(std::pmr::polymorphic_allocator<T>(&memory), record);
  };
  switch (primitive->Kind) {
    case RecordKind::Pad: return copyOf(*static_cast<const Pad*>(primitive));
    case RecordKind::Track: return copyOf(*static_cast<const Track*>(primitive));
    case RecordKind::Via: return copyOf(*static_cast<const Via*>(primitive));
    case RecordKind::Arc: return copyOf(*static_cast<const Arc*>(primitive));
    case RecordKind::String: return copyOf(*static_cast<const TextString*>(primitive));
    default: return copyOf(*static_cast<const Fill*>(primitive));
  }
}

}  // namespace

StepChanges::StepChanges(const UndoChanges& changes, std::size_t from) {
  // Counts one above the index, so that it can stop at 0 without wrapping: with 5 records and
  // `from` 2 it takes 4, 3 and 2. Nothing happens when `from` is the size.
  for (std::size_t i = changes.Records.size(); i > from; --i) {
    PumpFollowUp();
    TakeBack(changes.Records[i - 1]);
  }
  // Copper that named a net which did not exist before the step had no net then. This waits for
  // the end of the walk, when `newNets_` is final. `CopyOf` adds no entry here, as the primitive
  // is already known, so `Copper` does not grow under the loop.
  for (const ChangedCopper& copper : Copper)
    if (const PrimitiveHeader* const before = copper.Before(); before && newNets_.contains(before->Net))
      CopyOf(copper.Primitive)->Net = nullptr;
}

void StepChanges::TakeBack(const UndoRecord& record) {
  Record* const changed = record.Primitive;
  if (IsCopperKind(changed)) return TakeBackCopper(record);
  switch (changed->Kind) {
    case RecordKind::Component: return TakeBackComponent(record);
    case RecordKind::Polygon:
      if (ConcernsCopper(record.Op)) Planes.insert(static_cast<Polygon*>(changed)->Layer);
      return;
    case RecordKind::Node: Nets.insert(GetNodeNet(static_cast<NetNode*>(changed))); return;
    case RecordKind::Connection: {
      auto* const connection = static_cast<Connection*>(changed);
      // Overwrites what newer records have set, so the oldest one decides.
      if (record.Op == UndoOp::RoutedChanged)
        Connections[connection] = record.Routed.Flags & RoutedFlag;
      else if (record.Kind == RecordKind::ConnectionEnd)
        Connections.try_emplace(connection, IsConnectionRouted(connection));
      else
        Nets.insert(GetConnectionNet(connection));
      return;
    }
    case RecordKind::Net:  // what names one that is off the board has none
      if (record.Op == UndoOp::FieldChanged)
        Nets.insert(static_cast<Net*>(changed));  // its routes may only be known now
      // The oldest record decides here, too. A net inserted and then removed within the step ends
      // up in the set; one removed and then put back does not, as it was there before.
      if (record.Op == UndoOp::Inserted) newNets_.insert(static_cast<Net*>(changed));
      if (record.Op == UndoOp::Removed) newNets_.erase(static_cast<Net*>(changed));
      // What belongs to the net gains or loses it without a change of its own, so it is gathered
      // here.
      if (record.Op <= UndoOp::Removed)
        ForEachPrimitiveOfNet(static_cast<Net*>(changed), [this](PrimitiveHeader* primitive) {
          if (IsCopperKind(primitive)) Changed(primitive);
          if (primitive->Kind == RecordKind::Polygon) Planes.insert(primitive->Layer);
        });
      return;
    default: return;
  }
}

// `known_` numbers primitives in the order they are first met, and a new one gets the number equal
// to the size of `Copper`. Nothing else may add or remove entries, or the numbers would point to
// the wrong ones. Use the reference at once, as a later call can add to `Copper`.
ChangedCopper& StepChanges::Changed(PrimitiveHeader* primitive) {
  const auto number = static_cast<std::size_t>(known_.Of(primitive));
  if (number == Copper.size())
    Copper.push_back({primitive, IsOnBoard(primitive) || HasLostItsLength(primitive), nullptr});
  return Copper[number];
}

// The first request copies the primitive as it is now; later ones get the same copy, so the
// reversals add up on it.
PrimitiveHeader* StepChanges::CopyOf(PrimitiveHeader* primitive) {
  std::shared_ptr<PrimitiveHeader>& copy = Changed(primitive).Copy;
  if (!copy) {
    copy = MakeCopy(primitive, memory_);
    copy->Owner = nullptr;  // whose box is not concerned
  }
  return copy.get();
}

void StepChanges::TakeBackCopper(const UndoRecord& record) {
  auto* const primitive = static_cast<PrimitiveHeader*>(record.Primitive);
  if (!ConcernsCopper(record.Op)) return;
  switch (record.Op) {
    case UndoOp::Inserted:
    // What was removed was there before, and what was inserted was not. For a track placed and
    // then deleted, `Removed` sets true and the older `Inserted` then sets false.
    case UndoOp::Removed: Changed(primitive).WasOnBoard = record.Op == UndoOp::Removed; return;
    case UndoOp::NetChanged: CopyOf(primitive)->Net = static_cast<Net*>(record.Reference.Old); return;
    case UndoOp::TextChanged:
      if (primitive->Kind != RecordKind::String) return;
      static_cast<TextString*>(CopyOf(primitive))->Text = *record.Text;
      // The box depends on the text, so it is worked out again once the old text is in.
      return UpdateStringBox(static_cast<TextString*>(CopyOf(primitive)));
    default: return TakeBackShape(record, CopyOf(primitive));
  }
}

void StepChanges::TakeBackComponent(const UndoRecord& record) {
  auto* const component = static_cast<Component*>(record.Primitive);
  if (record.Op == UndoOp::Placed)
    return RestoreCopies(component, record.Place, [this](Record* member) -> Record* {
      // Copper members are restored into their copies. For all else, the component included, the
      // answer is null, so that no record of the board is offered as a target.
      return IsCopperKind(member) ? CopyOf(static_cast<PrimitiveHeader*>(member)) : nullptr;
    });
  const auto texts = {component->Designator, component->Comment};
  // Which field changed is not looked at. Both texts are merely noted, without a copy; either may
  // be null.
  if (record.Op == UndoOp::FieldChanged)  // one may have come into sight
    for (TextString* text : texts)
      if (text) Changed(text);
  // One record for the component stands for all its copper: removing a part with eight pads marks
  // each of the eight as having been on the board.
  if (record.Op != UndoOp::Inserted && record.Op != UndoOp::Removed) return;
  for (TextString* text : texts)
    if (text) Changed(text).WasOnBoard = record.Op == UndoOp::Removed;
  for (const ListHead* list : component->AllLists())
    for (Record* member = list->First; member; member = member->Next)
      if (IsCopperKind(member))
        Changed(static_cast<PrimitiveHeader*>(member)).WasOnBoard = record.Op == UndoOp::Removed;
}

}  // namespace kdx
