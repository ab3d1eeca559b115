// undo.cpp: the undo and redo stacks of a board.
#include "boarddb/undo.h"

#include <algorithm>
#include <new>

#include "boarddb/board.h"
#include "boarddb/slots.h"
#include "boarddb/step_changes.h"
#include "boarddb/undo_changes.h"
#include "common/progress.h"
#include "common/strings.h"
#include "platform/input.h"

namespace kdx {

// Keeps the undo and redo groups of the current board as two linked stacks and moves groups
// between them by replaying their changes. BeginUndoGroup completes the step before and puts a new
// open group on top. Completing a group has the follow-up work done for records not yet followed,
// and abandoning it replays it backwards and deletes it. Undo and Redo share Replay with the
// stacks exchanged; a group's Done flag tells the direction.
bool UndoRecordingOn = false;

namespace {

using Stack = UndoGroup* Board::*;

void Push(Stack stack, UndoGroup* group) {
  UndoGroup*& top = CurrentBoard->*stack;
  group->Prev = nullptr;
  group->Next = top;
  if (top) top->Prev = group;
  top = group;
}

// The stack must not be empty, and the caller owns the group it gets.
UndoGroup* Pop(Stack stack) {
  UndoGroup*& top = CurrentBoard->*stack;
  UndoGroup* group = top;
  top = group->Next;
  if (top) top->Prev = nullptr;
  group->Next = nullptr;
  return group;
}

bool HasChanges(const UndoGroup* group) { return !group->Changes->IsEmpty(); }

// Selecting leaves nothing to save, and neither does taking it back.
bool IsSelectionOnly(const UndoChanges& changes) {
  return !changes.Origin && std::ranges::all_of(changes.Records, [](const UndoRecord& record) {
    return record.Op == UndoOp::Selected || record.Op == UndoOp::Deselected;
  });
}

void Clear(Stack stack) {
  while (CurrentBoard && CurrentBoard->*stack) delete Pop(stack);
}

// The undone groups go on the undo stack, above their inverses: undoing passes through all states that were.
void FoldRedoIntoUndo() {
  // After steps A, B and C with C and B undone, the undo stack becomes B, C, C inverse, B inverse,
  // A from the top. The redo stack must not be empty.
  UndoGroup* const first = CurrentBoard->RedoGroups;
  std::vector<std::unique_ptr<UndoGroup>> inverses;
  UndoGroup* last = nullptr;
  for (UndoGroup* group = first; group; group = group->Next) {
    // All inverses are allocated before any link changes, so running out of memory here leaves
    // both stacks whole.
    inverses.push_back(std::make_unique<UndoGroup>(*group));
    inverses.back()->Done = !group->Done;
    last = group;
  }
  for (auto& inverse : inverses) Push(&Board::UndoGroups, inverse.release());
  last->Next = CurrentBoard->UndoGroups;
  last->Next->Prev = last;
  CurrentBoard->UndoGroups = first;
  CurrentBoard->RedoGroups = nullptr;
}

void Replay(Stack from, Stack to) {
  while (CurrentBoard && CurrentBoard->*from && !HasChanges(CurrentBoard->*from)) delete Pop(from);
  if (!CurrentBoard || !(CurrentBoard->*from)) return Beep();
  UndoGroup* group = Pop(from);
  bool isComplete = false;
  try {
    isComplete = ReplayChanges(*group->Changes, group->Done);
  } catch (const std::bad_alloc&) {
    // The group goes back where it was, so that it is neither lost nor leaked.
    Push(from, group);
    throw;
  }
  // The next replay of this group goes the other way.
  group->Done = !group->Done;
  group->Open = false;
  Push(to, group);
  if (!IsSelectionOnly(*group->Changes)) MarkBoardModified();
  if (!isComplete) ReportOutOfMemory();
}

}  // namespace

void BeginUndoGroup(std::string_view name) {
  if (!CurrentBoard) return;
  // Must run while the previous group is still open, because closed groups get no follow-up.
  CompleteUndoGroup();
  auto group = std::make_unique<UndoGroup>();
  group->Description = CutText(name, 40);
  group->Changes = std::make_shared<UndoChanges>();
  MakeRoomFor(group->Changes->Records);
  group->Open = true;
  // AbandonUndoGroup puts these flags back, so they are read before the step changes anything.
  group->WasModified = IsBoardModified();
  group->WasModifiedSinceBackup = IsModifiedSinceBackup();
  UndoGroup* top = CurrentBoard->UndoGroups;
  if (top) top->Open = false;
  if (top && !HasChanges(top)) delete Pop(&Board::UndoGroups);
  Push(&Board::UndoGroups, group.release());
}

void KeepUndoneSteps() {
  if (!CurrentBoard->RedoGroups) return;
  // The new step is set aside so that the undone ones come to lie below it. If memory runs out,
  // the undone steps are given up and the new one stays.
  UndoGroup* const begun = Pop(&Board::UndoGroups);
  try {
    FoldRedoIntoUndo();
  } catch (const std::bad_alloc&) {
    ClearRedoStack();
  }
  Push(&Board::UndoGroups, begun);
}

namespace {

// False when the user stopped it.
bool FollowOpenGroup(bool mayBeStopped) {
  const UndoGroup* const group = GetUndoGroups();
  if (!group || !group->Open || !boardSlots.FollowStep) return true;
  UndoChanges& changes = *group->Changes;
  if (changes.Followed == changes.Records.size()) return true;
  const FollowUpWork work(mayBeStopped);
  boardSlots.FollowStep(StepChanges(changes, changes.Followed));
  // Set to the size after the call, so that records added by the follow-up work are not followed
  // themselves.
  changes.Followed = changes.Records.size();
  // Running out of memory also sets the abort flag but does not count as a stop by the user.
  return !OperationAborted || HasRunOutOfMemory();
}

}  // namespace

void CompleteUndoGroup() {
  FollowOpenGroup(false);
  if (HasRunOutOfMemory()) OperationAborted = true;
}

void CompleteLastStep() {
  // A stop during the follow-up takes back the whole step, not just the unfinished rest.
  if (!FollowOpenGroup(true)) AbandonUndoGroup();
}

void NoteNothingFollows() {
  const UndoGroup* const group = GetUndoGroups();
  if (group && group->Open) group->Changes->Followed = group->Changes->Records.size();
}

bool HasStepChanges() {
  const UndoGroup* const step = GetUndoGroups();
  return !step || !IsSelectionOnly(*step->Changes);
}

void AbandonUndoGroup() {
  UndoGroup* const group = GetUndoGroups();
  if (!group || !group->Open) return;
  // The modified flags return only after a complete replay; otherwise the board may still differ.
  // The group is deleted either way.
  if (ReplayChanges(*group->Changes, true)) {
    CurrentBoard->Modified = group->WasModified;
    CurrentBoard->ModifiedSinceBackup = group->WasModifiedSinceBackup;
  }
  delete Pop(&Board::UndoGroups);
}

const UndoGroup* FirstWithChanges(const UndoGroup* group) {
  while (group && !HasChanges(group)) group = group->Next;
  return group;
}

void Undo() { Replay(&Board::UndoGroups, &Board::RedoGroups); }
void Redo() { Replay(&Board::RedoGroups, &Board::UndoGroups); }
void ClearUndoStack() { Clear(&Board::UndoGroups); }
void ClearRedoStack() { Clear(&Board::RedoGroups); }
bool IsUndoStackEmpty() { return !CurrentBoard || !CurrentBoard->UndoGroups; }
bool IsRedoStackEmpty() { return !CurrentBoard || !CurrentBoard->RedoGroups; }

}  // namespace kdx
