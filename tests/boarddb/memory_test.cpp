// memory_test.cpp: whichever allocation fails, what works on the whole board leaves it whole.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <new>

#include "boarddb/flags.h"
#include "boarddb/recorders.h"
#include "boarddb/transform.h"
#include "boarddb/undo_changes.h"
#include "edit/deleting.h"
#include "platform/dialog.h"
#include "support/board_image.h"
#include "support/boards.h"
#include "support/random_editor.h"

namespace {

// Makes allocations fail on purpose and checks that the board stays whole and that a broken step
// can be taken back. The replaced global operators ask IsExhausted before they turn to malloc, so
// these two variables steer the allocations of the whole program. A test builds its board first,
// then sets a limit, runs the work and lifts the limit before it checks, because the checks need
// memory too. One test looks for damaged lists, the other compares images of the board from before
// and after.
long allocationsLeft = -1;  // negative: any number
std::size_t missing = 0;    // a piece of this size is not to be had

// With 3 left, two allocations succeed and the third brings the count to 0 and fails. It stays at
// 0, so later ones fail as well until the test resets it. A negative count is never lowered.
bool IsExhausted(std::size_t size) {
  if (size == missing) return true;
  return allocationsLeft == 0 || (allocationsLeft > 0 && --allocationsLeft == 0);
}

}  // namespace

void* operator new(std::size_t size) {
  // malloc may answer null for size 0, which would look like a failure here, so at least one byte
  // is asked for.
  void* memory = IsExhausted(size) ? nullptr : std::malloc(size ? size : 1);
  return memory ? memory : throw std::bad_alloc();
}
void* operator new(std::size_t size, const std::nothrow_t&) noexcept {
  return IsExhausted(size) ? nullptr : std::malloc(size ? size : 1);
}
void* operator new(std::size_t size, std::align_val_t alignment) {  // of memory resources
  const auto unit = std::max(static_cast<std::size_t>(alignment), sizeof(void*));
  // aligned_alloc wants a size that is a multiple of the alignment: 50 bytes at a unit of 16
  // become 64.
  void* memory = IsExhausted(size) ? nullptr : std::aligned_alloc(unit, (size + unit - 1) / unit * unit);
  return memory ? memory : throw std::bad_alloc();
}
// Memory from malloc and from aligned_alloc both goes back through free, so the forms of delete
// can share one body.
[[gnu::noinline]] void operator delete(void* memory, std::align_val_t) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, std::size_t, std::align_val_t) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, const std::nothrow_t&) noexcept { std::free(memory); }

namespace kdx {
namespace {

void TurnEverything() {
  ForEachTrack(SelectPrimitive);
  ForEachComponent(SelectComponentWithMembers);
  SetTransformRotation(133, true);
  // Opened after the selecting, so that the recording covers the turn alone.
  const UndoRecordingScope recording;
  RotateSelection();
}

void ExpectWholeBoard(const std::string& after) {
  for (const auto& [record, text] : TakeBoardImage()) {
    EXPECT_EQ(text.find("in two lists"), std::string::npos) << after << text;
    EXPECT_EQ(text.find("in the wrong bucket"), std::string::npos) << after << text;
  }
  ForEachTrack([&](Track* track) { EXPECT_LE(track->X1, track->X2) << after; });
}

TEST(Memory, AnyFailedAllocationLeavesTheBoardWhole) {
  struct Case {
    const char* name;
    void (*work)();
  };
  const Case cases[] = {
      {"Undo", Undo}, {"turn", TurnEverything}, {"snap", [] { const BoardSnapScope snapped(200'000); }}};
  for (const Case& c : cases)
    for (int allocations = 1; allocations < 40; allocations += 1 + allocations / 8) {
      TestBoard board;
      RandomEditor editor(allocations);
      for (int i = 0; i < 20; ++i) editor.Run(i < 8);
      // Set after the board and its history are built, so that the failure strikes the work
      // itself.
      allocationsLeft = allocations;
      try {
        c.work();
      } catch (const std::bad_alloc&) {  // on its way to the command
      }
      allocationsLeft = -1;
      OperationAborted = false;
      TakeOutOfMemory();
      ExpectWholeBoard(std::string(c.name) + " with " + std::to_string(allocations) + " allocations: ");
      while (!IsUndoStackEmpty()) Undo();
      ExpectWholeBoard("undone: ");
    }
}

void SelectAllTracks() {
  BeginUndoGroup("Select");
  ForEachTrack(UntilAborted([](Track* track) {
    // Recorded before the change: if this throws, the track has not been touched yet.
    RecordSelected(RecordKind::Track, track);
    SelectPrimitive(track);
  }));
}

void DeleteEverything() {
  BeginUndoGroup("Delete");
  DeleteMatchingPads([](const Pad*) { return true; });
  DeleteMatchingTracks([](const Track*) { return true; });
  DeleteMatchingComponents([](const Component*) { return true; });
}

// Takes the step back for which there is no memory. Answers what is left of it.
std::string TryStep(void (*step)(), long allocations, std::size_t size) {
  TestBoard board;
  for (int i = 1; i <= 200; ++i) {
    PlaceTrack(0, Mil(i), Mil(100), Mil(i));
    if (step != TurnEverything) PlacePad(Mil(i), Mil(500));
  }
  PlaceComponent(Mil(500), Mil(500), 100);
  // TurnEverything selects before it records. Selecting here, ahead of the image, keeps that from
  // showing up as a difference.
  if (step == TurnEverything) {
    ForEachTrack(SelectPrimitive);
    ForEachComponent(SelectComponentWithMembers);
  }
  const BoardImage before = TakeBoardImage();
  allocationsLeft = allocations;
  missing = size;
  try {
    step();
  } catch (const std::bad_alloc&) {  // on its way to the command
  }
  allocationsLeft = -1;
  missing = 0;
  OperationAborted = false;
  TakeOutOfMemory();  // or the next step stops at once
  AbandonUndoGroup();
  return CompareBoards(before, TakeBoardImage());
}

TEST(Memory, AStepThatFindsNoneCanBeTakenBackAsAWhole) {
  for (void (*const step)() : {SelectAllTracks, TurnEverything, DeleteEverything}) {
    for (int allocations = 1; allocations < 40; ++allocations)
      ASSERT_EQ(TryStep(step, allocations, 0), "") << allocations << " allocations";
    // The history can't grow, but there is enough for the message: the step could go on.
    ScriptDialog("OK_STOP", ButtonOk);
    // Grows a vector as the history grows, to learn a capacity of at least 100 that it passes
    // through. Filling it to the brim each time forces the next MakeRoomFor to enlarge it.
    std::vector<UndoRecord> records;
    while (records.capacity() < 100) {
      MakeRoomFor(records);
      records.resize(records.capacity(), UndoRecord(RecordKind::Track, UndoOp::Selected, nullptr));
    }
    // The count is unlimited and just pieces of this one size are refused, so smaller allocations
    // still succeed.
    EXPECT_EQ(TryStep(step, -1, records.capacity() * sizeof(UndoRecord)), "");
  }
}

}  // namespace
}  // namespace kdx
