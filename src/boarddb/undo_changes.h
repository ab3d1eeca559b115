// undo_changes.h: the records of the history and how one is replayed. For the board database itself.
#pragma once

#include <cstddef>
#include <memory_resource>
#include <optional>
#include <string>
#include <vector>

#include "boarddb/field_changes.h"
#include "boarddb/placement.h"
#include "boarddb/undo.h"
#include "common/function_ref.h"

namespace kdx {

// One elementary change. Moves are kept as differences. Of fields, texts, routed states and placements the record holds
// the value that the object doesn't: replaying exchanges the two.
struct UndoRecord {
  RecordKind Kind;
  UndoOp Op;
  bool EndA = false;            // of a connection whose end was moved
  bool IsKept = false;          // of an error mark: with `KeptErrorFlag`
  Record* Primitive = nullptr;  // kept alive by the record, as are the others that it names
  union {
    struct {
      Length X, Y;
    } Delta{};
    struct {
      FieldExchanger Exchange;
      Real Value;
    } Field;
    struct {
      Record *New, *Old;
    } Reference;
    struct {
      std::uint8_t Flags, RoutedBy;
    } Routed;
    std::string* Text;
    std::byte* Place;  // among the `Places` of the group
  };

  UndoRecord(RecordKind kind, UndoOp op, Record* primitive) : Kind(kind), Op(op), Primitive(primitive) {}
};

// Owns its records with all that they hold.
struct UndoChanges {
  std::vector<UndoRecord> Records;
  std::pmr::monotonic_buffer_resource Places;
  std::optional<WorldPoint> Origin;  // the one that the board doesn't have, when the step moved it
  std::size_t Followed = 0;          // what follows from so many of them stands behind them

  UndoChanges() = default;
  UndoChanges(const UndoChanges&) = delete;
  UndoChanges& operator=(const UndoChanges&) = delete;
  ~UndoChanges();
  bool IsEmpty() const { return Records.empty() && !Origin; }
};

// Without a group the record and what it holds are given up.
void AppendUndoRecord(const UndoRecord& record, UndoGroup* group);
void AppendUndoRecord(const UndoRecord& record);                   // to the open group of the current board
bool AppendPlacement(Record* primitive, const Placement& before);  // the same; false when there is no memory for it

// For more than the next record: when memory runs out, the command stops before one is lost, and can be taken back.
void MakeRoomFor(std::vector<UndoRecord>& records);

// What was undone goes below the open group, which is about to hold its first change.
void KeepUndoneSteps();

// Such a track is in no list though nobody removed it, and comes back with its length.
bool HasLostItsLength(const PrimitiveHeader* primitive);

// The primitive gets the place that a `Placement` holds, and that one the primitive's. Takes no memory.
void ExchangePlacement(Record* primitive, std::byte* placement);
// The same for copies of what it holds the places of; null for one that doesn't matter. It stays as it is.
void RestoreCopies(Record* primitive, const std::byte* placement, FunctionRef<Record*(Record*)> copyOf);
void ForEachPlacedMember(const std::byte* placement, FunctionRef<void(Record*)> visit);

// Makes the changes of a group again, or takes them back in reverse order. What comes back to the board does so at the
// end, with its ends as they stand; then everything is drawn once. Without memory for that std::bad_alloc comes before
// the first change; a change that finds none later is left out, and the answer is false.
bool ReplayChanges(UndoChanges& changes, bool takeBack);

}  // namespace kdx
