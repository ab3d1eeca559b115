// undo.h: the history of a board: what its commands changed, Undo and Redo.
// A command opens a group and records each change with the recorders (recorders.h) before or after making it.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "boarddb/records.h"
#include "common/value_scope.h"

namespace kdx {

// What a record undoes.
enum class UndoOp : std::uint8_t {
  Inserted,
  Removed,
  Moved,
  FirstPointMoved,
  SecondPointMoved,
  XEndsSwapped,
  YEndsSwapped,
  FieldChanged,  // a number or flag
  TextChanged,
  Placed,
  // These leave the shape alone.
  Selected,
  Deselected,
  LockToggled,
  RoutedChanged,
  ErrorMarkSet,
  ErrorMarkCleared,
  NodeComponentChanged,
  NodePadChanged,
  NetChanged,
  NodeAChanged,
  NodeBChanged,
};

struct UndoRecord;

// The changes of one command in the order in which they were made. Groups that do and undo the same share it.
struct UndoChanges;

struct UndoGroup {
  UndoGroup* Next = nullptr;  // below in the stack
  UndoGroup* Prev = nullptr;
  std::string Description;  // the command's name, at most 40 characters
  std::shared_ptr<UndoChanges> Changes;
  bool Done = true;   // the changes stand as made, and replaying takes them back; else it makes them again
  bool Open = false;  // its command may still record
  bool WasModified = false, WasModifiedSinceBackup = false;  // the board, when the group was begun
};

// Starts the history step of a command. With its first change, steps that were undone can no longer be done again but
// stay reachable: they are put on the undo stack, and before them their inverses.
void BeginUndoGroup(std::string_view name);

// What follows from the changes of the open group is worked out, and recorded in it, too. This happens at the end of
// each command and whenever one asks for the next point or object; a command itself calls it only to rely on the
// result.
void CompleteUndoGroup();
// For the last step of a command. Where it takes long, the user can stop it: the whole step is taken back then.
void CompleteLastStep();

// For a step that leaves everything as far from everything else as it was: what follows from its changes so far need
// not be worked out.
void NoteNothingFollows();

// Whether the running command has recorded anything that is to be saved, which a selection is not: a dialog that is
// left with OK may have changed nothing.
bool HasStepChanges();

// Takes back what the open group holds and gives it up, for a command that comes to nothing. There is no more to save
// than before.
void AbandonUndoGroup();

void Undo();
void Redo();

// The first group from this one down that has changes: commands that changed nothing leave an empty one.
const UndoGroup* FirstWithChanges(const UndoGroup* group);

void ClearUndoStack();
void ClearRedoStack();
bool IsUndoStackEmpty();  // true without a board
bool IsRedoStackEmpty();

// Set by commands that want the shared operations below them recorded: turning the selection, the routed state of
// connections, copper and plane connections made by the routers.
extern bool UndoRecordingOn;

// They set it by this, for as long as it lives.
struct UndoRecordingScope : ValueScope<bool> {
  UndoRecordingScope() : ValueScope(UndoRecordingOn, true) {}
};

}  // namespace kdx
