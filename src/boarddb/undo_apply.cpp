// undo_apply.cpp: makes recorded changes again or takes them back.
#include <algorithm>
#include <new>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/connection.h"
#include "boarddb/extents.h"
#include "boarddb/flags.h"
#include "boarddb/kept_marks.h"
#include "boarddb/lists.h"
#include "boarddb/pad.h"
#include "boarddb/places.h"
#include "boarddb/recorders.h"
#include "boarddb/slots.h"
#include "boarddb/transform.h"
#include "boarddb/undo_changes.h"
#include "boarddb/undo_fields.h"
#include "common/cursor.h"
#include "common/progress.h"

namespace kdx {

namespace {

// Differences wrap around.
Length Negative(Length difference) { return static_cast<Length>(0u - static_cast<std::uint32_t>(difference)); }

// What takes the change back; most kinds serve both ways.
UndoOp OppositeOf(UndoOp op) {
  // A kind that falls to the default is its own opposite and takes its direction from the data:
  // moves negate `Delta`, references choose `Old` or `New`, and swaps, toggles and exchanges come
  // back when done a second time.
  switch (op) {
    case UndoOp::Inserted: return UndoOp::Removed;
    case UndoOp::Removed: return UndoOp::Inserted;
    case UndoOp::Selected: return UndoOp::Deselected;
    case UndoOp::Deselected: return UndoOp::Selected;
    case UndoOp::ErrorMarkSet: return UndoOp::ErrorMarkCleared;
    case UndoOp::ErrorMarkCleared: return UndoOp::ErrorMarkSet;
    default: return op;
  }
}

// Serves for one run only, as nothing resets the owners and the area that it gathers. For each
// record the place is covered, the change applied and the place covered again. Free records that
// come back wait on a chain until all changes are through.
class Replay {
 public:
  Replay(UndoChanges& changes, bool takeBack) : changes_(changes), takeBack_(takeBack) {}

  bool Run();

 private:
  void Apply(UndoRecord& record);
  void Change(UndoRecord& record);
  void MoveConnectionEnd(const UndoRecord& record, bool link);
  void Insert(Record* record);
  void AddLater(Record* record);
  bool AddAll();

  void Cover(Record* record);

  UndoChanges& changes_;
  const bool takeBack_;
  // Standing ahead of the first record, it gives that one a `Prev` like the others.
  Record toAdd_{RecordKind::Selection};  // heads the chain of what is to be put on its list at the end
  std::vector<Component*> owners_;       // of changed members: their boxes follow
  WorldBox area_ = noBox;                // to be drawn
};

// False when there was no memory for the work.
template <typename Work>
bool Try(Work work) {
  // Only running out of memory is caught. What the work had done before that stays done.
  try {
    work();
    return true;
  } catch (const std::bad_alloc&) {
    return false;
  }
}

bool Replay::Run() {
  std::vector<UndoRecord>& records = changes_.Records;
  // `Apply` notes at most one owner for each record, so with this room its `push_back` never
  // allocates in the middle of a change. It stands outside `Try`, so a failure leaves before
  // anything was touched.
  owners_.reserve(records.size());
  if (changes_.Origin) {
    const WorldPoint origin = *changes_.Origin;
    // The two origins change places, which serves both directions. With the board at (0, 0) and
    // (1000, 500) kept here, the board gets (1000, 500) and (0, 0) is kept for the next replay.
    changes_.Origin = {GetOriginX(), GetOriginY()};
    SetOrigin(origin.X, origin.Y);
    area_ = {0, 0, maxCoordinate, maxCoordinate};  // the grids count from it
  }
  bool isComplete = true;
  {
    const BusyCursor busy;
    const ProgressPhase phase("Undo Redo", static_cast<int>(records.size()), true);
    constexpr std::ptrdiff_t ahead = 16;  // they lie all over the memory
    const auto step = [&](UndoRecord& record) {
      const auto comesAfter = [&](std::ptrdiff_t steps) {
        // The index runs with the direction. At record 100, taking back, record 84 is fetched and
        // the box of record 92, which was itself asked for eight steps earlier. Beyond either end
        // the answer is null.
        const std::ptrdiff_t next = &record - records.data() + (takeBack_ ? -steps : steps);
        return next >= 0 && next < std::ssize(records) ? records[next].Primitive : nullptr;
      };
      FetchRecord(comesAfter(ahead));
      if (const Record* soon = comesAfter(ahead / 2); soon && IsPrimitive(soon))
        FetchBox(static_cast<const PrimitiveHeader*>(soon));
      // Each record has its own `Try`: one that finds no memory makes the result false, but the
      // others still get their turn.
      isComplete &= Try([&] {
        StepProgress();
        // Covered before and after the change, so that both the place which is left and the one
        // which is taken are drawn.
        Cover(record.Primitive);
        Apply(record);
        Cover(record.Primitive);
      });
    };
    // Later changes build on earlier ones. If a track was inserted and then moved by (5, 0),
    // taking back first moves it by (-5, 0) and then removes it.
    takeBack_ ? std::for_each(records.rbegin(), records.rend(), step)
              : std::for_each(records.begin(), records.end(), step);
    isComplete &= AddAll();
    // `Apply` skips only an owner that repeats the last one noted, so A, B, A can stand here.
    // Sorted and made unique, it costs one box for A and one for B.
    std::sort(owners_.begin(), owners_.end());
    owners_.erase(std::unique(owners_.begin(), owners_.end()), owners_.end());
    for (Component* owner : owners_) ComputeComponentBox(owner);
  }
  if (!IsNoBox(area_)) RedrawArea(area_);
  return isComplete;
}

void Replay::Apply(UndoRecord& record) {
  auto* const primitive = IsPrimitive(record.Primitive) ? static_cast<PrimitiveHeader*>(record.Primitive) : nullptr;
  // Relies on the order of `UndoOp`: the kinds behind `Placed` leave the shape alone and need none
  // of the steps below.
  if (!primitive || record.Op > UndoOp::Placed) return Change(record);
  if (primitive->Owner && (owners_.empty() || owners_.back() != primitive->Owner)) owners_.push_back(primitive->Owner);
  // Must be asked before the change, which can alter the answer. A free track from (100, 100) to
  // (100, 100) is on no list; when its second point moves by (50, 0), it has to be added again.
  // `Op > Removed` leaves out `Inserted` and `Removed`, which see to the lists themselves.
  const bool staysOnBoard = record.Op > UndoOp::Removed && primitive->Kind != RecordKind::Component &&
                            !primitive->Owner && (IsOnList(primitive) || HasLostItsLength(primitive));
  // Only when the change is made and the shape has followed is the primitive added, so that it is
  // listed by its new coordinates.
  Change(record);
  ShapeChanged(primitive);
  if (staysOnBoard) AddAsItStands(primitive);
}

void Replay::Change(UndoRecord& record) {
  Record* const changed = record.Primitive;
  auto* const primitive = IsPrimitive(changed) ? static_cast<PrimitiveHeader*>(changed) : nullptr;
  const auto shift = [&](Length difference) { return takeBack_ ? Negative(difference) : difference; };
  auto* const component = changed->Kind == RecordKind::Component ? static_cast<Component*>(changed) : nullptr;
  // From here on the kind says what is to happen now: taking back a `Removed` arrives at the case
  // `Inserted`.
  const UndoOp op = takeBack_ ? OppositeOf(record.Op) : record.Op;
  switch (op) {
    case UndoOp::Inserted:
    case UndoOp::Removed:
      // The record's own kind decides here, not that of its primitive, which is the connection.
      if (record.Kind == RecordKind::ConnectionEnd) return MoveConnectionEnd(record, op == UndoOp::Inserted);
      return op == UndoOp::Inserted ? Insert(changed) : RemoveRecord(changed);
    case UndoOp::Moved:
      SetTransformOffset(shift(record.Delta.X), shift(record.Delta.Y));
      // The transformation is shared state, so the rotation is set as well: one left from another
      // command would turn the record.
      SetTransformRotation(0, false);
      return TransformRecord(changed);
    case UndoOp::FirstPointMoved: return ShiftFirstPoint(changed, shift(record.Delta.X), shift(record.Delta.Y));
    case UndoOp::SecondPointMoved: return ShiftSecondPoint(changed, shift(record.Delta.X), shift(record.Delta.Y));
    // With 10 in the field and 8 in the record, taking back leaves 8 and 10, and making it again
    // swaps them once more. So the direction plays no part.
    case UndoOp::FieldChanged: return record.Field.Exchange(changed, record.Field.Value);
    case UndoOp::Selected: return component ? SelectComponentWithMembers(component) : SelectPrimitive(primitive);
    case UndoOp::Deselected: return component ? DeselectComponentWithMembers(component) : DeselectPrimitive(primitive);
    case UndoOp::XEndsSwapped: return SwapRecordEnds(changed, true);
    case UndoOp::YEndsSwapped: return SwapRecordEnds(changed, false);
    case UndoOp::LockToggled: return SetUnlocked(primitive, !primitive->Unlocked);
    case UndoOp::RoutedChanged: return ExchangeRoutedState(record);
    case UndoOp::TextChanged: return ExchangeRecordText(changed, *record.Text);
    case UndoOp::NodeComponentChanged:
    case UndoOp::NodePadChanged:
    case UndoOp::NetChanged:
    case UndoOp::NodeAChanged:
    case UndoOp::NodeBChanged:
      return SetRecordReference(op, changed, takeBack_ ? record.Reference.Old : record.Reference.New);
    case UndoOp::ErrorMarkSet:
      SetPrimitiveErrorMark(primitive);
      return record.IsKept ? SetFlag(primitive, KeptErrorFlag) : void();
    case UndoOp::ErrorMarkCleared: ClearFlag(primitive, KeptErrorFlag); return ClearPrimitiveErrorMark(primitive);
    case UndoOp::Placed: return ExchangePlacement(changed, record.Place);
  }
}

// The proxy pad and its node come and go with the end that they hold.
void Replay::MoveConnectionEnd(const UndoRecord& record, bool link) {
  // In such a record `New` and `Old` aren't two values of one reference: they hold the proxy's
  // node and the proxy pad. When the proxy goes, the end returns to the node that
  // `GetProxyPadNode` names, before the proxy's own node is removed.
  auto* const connection = static_cast<Connection*>(record.Primitive);
  auto* const node = static_cast<NetNode*>(record.Reference.New);
  auto* const proxyPad = static_cast<Pad*>(record.Reference.Old);
  NetNode* const end = link ? node : GetProxyPadNode(proxyPad);
  record.EndA ? SetConnectionNodeA(connection, end) : SetConnectionNodeB(connection, end);
  for (Record* proxy : {static_cast<Record*>(proxyPad), static_cast<Record*>(node)})
    link ? Insert(proxy) : RemoveRecord(proxy);
}

void Replay::Insert(Record* record) {
  // `AddLater` sets `Place` too, so a record that waits on the chain can't get on it twice.
  if (record->Place) return;
  // Nets and components don't wait for `AddAll`: the nodes and connections added there need the
  // lists of their nets.
  if (record->Kind == RecordKind::Net) return AddNet(static_cast<Net*>(record));
  if (record->Kind == RecordKind::Component) {
    auto* part = static_cast<Component*>(record);
    AddComponent(part);
    if (boardSlots.EcoLogAddPart) boardSlots.EcoLogAddPart(GetComponentDesignatorText(part), part->Pattern);
    return;
  }
  // What comes to a component at once follows what is done to that.
  const bool isMember = record->Kind <= RecordKind::Arc && static_cast<PrimitiveHeader*>(record)->Owner;
  // A free record that was inserted and then moved in one step is thus listed once, where it ends
  // up.
  isMember ? AddAsItStands(record) : AddLater(record);
}

// Needs no memory, and a record that is removed later leaves the chain by itself.
void Replay::AddLater(Record* record) {
  // The mark makes `Insert` pass over the record from now on. It is linked in front, so the chain
  // runs from the latest to the earliest.
  record->Place = &callerList;
  record->Prev = &toAdd_;
  record->Next = toAdd_.Next;
  if (record->Next) record->Next->Prev = record;
  toAdd_.Next = record;
}

// Nodes and connections stand on the lists of the nets of their pads, which are right only now.
bool Replay::AddAll() {
  bool isComplete = true;
  const auto add = [&](auto isTurn) {
    for (Record *record = toAdd_.Next, *next; record; record = next) {
      // Read before the call, since adding the record to its list gives it another `Next`.
      next = record->Next;
      if (isTurn(record->Kind)) isComplete &= Try([&] { AddAsItStands(record); });
    }
  };
  // Three passes over one chain: pads and the other kinds first, then the nodes, then the
  // connections between them.
  add([](RecordKind kind) { return kind != RecordKind::Node && kind != RecordKind::Connection; });
  add([](RecordKind kind) { return kind == RecordKind::Node; });
  add([](RecordKind kind) { return kind == RecordKind::Connection; });
  while (toAdd_.Next) Unlink(toAdd_.Next);
  // Whatever got on no list has been taken off the chain by now, because its head ends with this
  // object.
  return isComplete;
}

void Replay::Cover(Record* record) {
  // Without the slot nothing is gathered, and unless the origin moved, `area_` stays `noBox` and
  // `Run` draws nothing.
  if (boardSlots.RedrawBox) area_ = UnionBox(area_, GetPictureBox(record));
}

// The other records that one names besides its primitive.
void ForEachNamed(const UndoRecord& record, void (*visit)(Record*)) {
  if (record.Op == UndoOp::Placed) ForEachPlacedMember(record.Place, visit);
  // Guards the union: `Reference` may be read only where it was written. The range relies on the
  // five reference kinds standing together in `UndoOp`; a connection's end is recorded as
  // `Inserted` or `Removed` and is known by its kind.
  const bool hasReference = (record.Op >= UndoOp::NodeComponentChanged && record.Op <= UndoOp::NodeBChanged) ||
                            record.Kind == RecordKind::ConnectionEnd;
  if (hasReference)
    for (Record* named : {record.Reference.New, record.Reference.Old})
      if (named) visit(named);
}

void FreeContents(const UndoRecord& record) {
  // The text is the only content with memory of its own; a placement lies in the `Places` of its
  // group. Copies of a record share the pointer, so just one of them may free it.
  if (record.Op == UndoOp::TextChanged) delete record.Text;
}

// The open group, which is about to take a change. Nothing when there is none.
UndoGroup* GroupForChange() {
  UndoGroup* group = CurrentBoard ? CurrentBoard->UndoGroups : nullptr;
  if (group && !group->Open) {  // it was replayed since, and other groups may share its changes
    // The name is copied first, so that it outlives whatever happens to the old group.
    if (!Try([&] { BeginUndoGroup(std::string(group->Description)); })) ReportOutOfMemory();
    // Read again, as the new group is on top now. If none could be begun, the top is still closed
    // and the next check answers null.
    group = CurrentBoard->UndoGroups;
  }
  if (!group || !group->Open) return nullptr;
  // Must come before the change is added, while the group is still empty. A moved origin counts as
  // a change here as well.
  if (group->Changes->IsEmpty()) KeepUndoneSteps();
  return group;
}

}  // namespace

// Gives back what `AppendUndoRecord` kept. The placements can still be read for it, because
// `Places` is destroyed only after this body.
UndoChanges::~UndoChanges() {
  for (const UndoRecord& record : Records) {
    FreeContents(record);
    ForEachNamed(record, ReleaseRecord);
    ReleaseRecord(record.Primitive);
  }
}

void MakeRoomFor(std::vector<UndoRecord>& records) {
  constexpr std::size_t spare = 16;
  // Afterwards at least 16 more records fit. From capacity 0 it goes to 32; with 17 records in
  // those 32 only 15 are free, and it goes to 2 * (32 + 16) = 96.
  if (records.capacity() - records.size() < spare) records.reserve(2 * (records.capacity() + spare));
}

void AppendUndoRecord(const UndoRecord& record) { AppendUndoRecord(record, GroupForChange()); }

bool AppendPlacement(Record* primitive, const Placement& before) {
  UndoGroup* const group = GroupForChange();
  // Having nothing to record into is no failure, so the command may go on.
  if (!group) return true;
  UndoRecord record(primitive->Kind, UndoOp::Placed, primitive);
  const bool hasRoom = Try([&] {
    // Room for the record comes first: `Places` gives nothing back before the group ends, so a
    // failure here costs no bytes. The append below then finds its room ready.
    MakeRoomFor(group->Changes->Records);
    record.Place = static_cast<std::byte*>(group->Changes->Places.allocate(before.size(), 1));
    std::ranges::copy(before, record.Place);
  });
  if (hasRoom) AppendUndoRecord(record, group);
  return hasRoom;
}

void AppendUndoRecord(const UndoRecord& record, UndoGroup* group) {
  if (!group) return FreeContents(record);
  std::vector<UndoRecord>& records = group->Changes->Records;
  const bool hasRoom = Try([&] { MakeRoomFor(records); });
  // A failed growth loses nothing while spare places are left. At capacity 32 with 20 records, 12
  // more still fit, and each reports the lack of memory so that the command can stop in time.
  if (records.size() == records.capacity()) {
    FreeContents(record);
  } else {
    records.push_back(record);
    // Kept only once the record is in the vector, whose destructor gives back exactly these.
    KeepRecord(record.Primitive);
    ForEachNamed(record, KeepRecord);
  }
  if (!hasRoom) ReportOutOfMemory();
}

void MoveOriginRecorded(Length x, Length y) {
  const WorldPoint before{GetOriginX(), GetOriginY()};
  if (before == WorldPoint{x, y}) return;
  // Only the first origin of a step is kept: after moves from A to B to C, taking back must lead
  // to A.
  if (UndoGroup* const group = GroupForChange(); group && !group->Changes->Origin) group->Changes->Origin = before;
  SetOrigin(x, y);
}

bool HasLostItsLength(const PrimitiveHeader* primitive) {
  // A linked track isn't meant, even when its ends coincide.
  if (primitive->Kind != RecordKind::Track || IsLinked(primitive)) return false;
  const auto* track = static_cast<const Track*>(primitive);
  return track->X1 == track->X2 && track->Y1 == track->Y2;
}

bool ReplayChanges(UndoChanges& changes, bool takeBack) { return Replay(changes, takeBack).Run(); }

}  // namespace kdx
