// undo_test.cpp: the history as commands and menus see it, and what the random editor does not reach.
#include "boarddb/undo.h"

#include <gtest/gtest.h>

#include "boarddb/backtrack.h"
#include "boarddb/extents.h"
#include "boarddb/flags.h"
#include "boarddb/recorders.h"
#include "boarddb/transform.h"
#include "platform/input.h"
#include "support/boards.h"

using namespace kdx;

namespace {

// Follows Next from the newest group until null. Groups waiting to be redone are not on this list
// and are not counted.
int GroupsOnStack() {
  int groups = 0;
  for (UndoGroup* group = GetUndoGroups(); group; group = group->Next) ++groups;
  return groups;
}

int Tracks() {
  int tracks = 0;
  ForEachTrack([&](Track*) { ++tracks; });
  return tracks;
}

// The group is opened before the track is recorded, so each call makes one undo step of its own.
// The track is horizontal and 500 mil long.
Track* DrawTrack(const char* command, Length y) {
  BeginUndoGroup(command);
  Track* track = PlaceTrack(0, y, Mil(500), y);
  RecordCreated(RecordKind::Track, track);
  return track;
}

TEST(Undo, ANewCommandKeepsWhatWasUndoneReachable) {
  TestBoard board;
  for (int i = 1; i <= 3; ++i) DrawTrack("G", Mil(10 * i));
  Undo();
  Undo();
  DrawTrack("N", 0);
  // Two undos left G1 behind and G2, G3 ahead. The new command first puts G2 and G3 back on the
  // stack, then the two steps that undid them, reduced to what they change: G1, G2, G3, back from
  // G3, back from G2, N makes six.
  EXPECT_EQ(GroupsOnStack(), 6);
  EXPECT_TRUE(IsRedoStackEmpty());
  // The board held 2 tracks after N. Going back removes N (1), passes again through the boards
  // with 2 and 3 tracks that had been undone, and ends empty.
  for (int expected : {1, 2, 3, 2, 1, 0}) {
    Undo();
    EXPECT_EQ(Tracks(), expected);
  }
  const int beeps = CountBeeps();
  // The stack is empty by now, so Undo changes nothing and answers with a single beep.
  Undo();
  EXPECT_EQ(CountBeeps(), beeps + 1);
}

TEST(Undo, ACommandThatChangesNothingLeavesRedoAsItWas) {
  TestBoard board;
  DrawTrack("G", 0);
  DrawTrack("G", Mil(10));
  Undo();
  BeginUndoGroup("a dialog that is cancelled");
  // The cancelled dialog recorded nothing, so this Undo passes over its group and takes back the
  // first track instead of being used up on an empty step.
  Undo();
  EXPECT_EQ(Tracks(), 0);
  BeginUndoGroup("another");
  // The second empty group must not cost the redo stack its contents either: both tracks return,
  // one for each Redo.
  Redo();
  Redo();
  EXPECT_EQ(Tracks(), 2);
  EXPECT_TRUE(IsRedoStackEmpty());
  Undo();
  Undo();
  EXPECT_EQ(Tracks(), 0);
}

TEST(Undo, GroupsAreNamedAndEmptyOnesReused) {
  TestBoard board;
  ClearBoardModified();
  BeginUndoGroup("first");
  // The group on top is still empty, so it is renamed rather than covered by another. The name is
  // cut to its first 40 characters.
  BeginUndoGroup("A name that is much longer than the menu can show it");
  EXPECT_EQ(GroupsOnStack(), 1);
  EXPECT_EQ(GetUndoGroups()->Description, "A name that is much longer than the menu");
  // There is nothing recorded to take back, so the board must not count as modified.
  Undo();
  EXPECT_FALSE(IsBoardModified());
  DrawTrack("Place", 0);
  Undo();
  EXPECT_TRUE(IsBoardModified());
}

// Whoever records without opening a group after an undo must not change a step that lies behind.
TEST(Undo, WhatIsTakenBackLeavesNothingToSaveButSettings) {
  TestBoard board;
  for (const bool changesSettings : {false, true}) {
    ClearBoardModified();
    BeginUndoGroup("Place");
    // A mark set before anything is recorded stands for a change the undo history knows nothing
    // of, such as a setting. Abandoning the group must leave it in place.
    if (changesSettings) MarkBoardModified();
    RecordCreated(RecordKind::Track, PlaceTrack(0, 0, Mil(100), 0));
    // This mark comes after the record and belongs to the track. It goes away together with the
    // track when the group is abandoned.
    MarkBoardModified();
    AbandonUndoGroup();
    EXPECT_EQ(IsBoardModified(), changesSettings);
    EXPECT_EQ(IsModifiedSinceBackup(), changesSettings);
  }
}

TEST(Undo, LateRecordsOpenAStepOfTheirOwn) {
  TestBoard board;
  DrawTrack("G1", 0);
  DrawTrack("G2", Mil(10));
  Undo();
  Track* track = PlaceTrack(0, Mil(50), Mil(500), Mil(50));
  // No group was opened after the Undo, and G1 is on top of the stack. Adding the record to G1
  // would make one Undo take back both tracks; a step of its own gives 1, 2, 1, 0, where the 2 is
  // the board with G2 once more.
  RecordCreated(RecordKind::Track, track);
  for (int expected : {1, 2, 1, 0}) {
    Undo();
    EXPECT_EQ(Tracks(), expected);
  }
}

TEST(Undo, ATurnIsTakenBackWhateverIsSelectedThen) {
  TestBoard board;
  Track* track = PlaceTrack(Mil(100), Mil(200), Mil(300), Mil(200));
  SelectPrimitive(track);
  SetTransformCenter(Mil(50), Mil(50));
  SetTransformRotation(33, true);
  UndoRecordingOn = true;
  RotateSelection();
  UndoRecordingOn = false;
  EXPECT_NE(track->Y1, track->Y2);
  // The turn worked on the selection, but its undo has to go by what was recorded. With nothing
  // selected the track must still return to its exact coordinates, not to ones rounded by turning
  // back.
  DeselectPrimitive(track);
  Undo();
  EXPECT_EQ((WorldPoint{track->X1, track->Y1}), (WorldPoint{Mil(100), Mil(200)}));
  EXPECT_EQ((WorldPoint{track->X2, track->Y2}), (WorldPoint{Mil(300), Mil(200)}));
  EXPECT_FALSE(IsPrimitiveSelected(track));
}

// Freed records live as long as the history needs them, and no longer.
TEST(Undo, FreedRecordsComeBack) {
  TestBoard board;
  Track* track = PlaceTrack(0, 0, Mil(100), 0);
  BeginUndoGroup("Delete");
  RemoveTrack(track);
  RecordDeleted(RecordKind::Track, track);
  // The history still refers to the track, so its memory has to outlast this call: Undo links the
  // very same record into the board again.
  FreeTrack(track);
  Undo();
  EXPECT_EQ(Tracks(), 1);
  // Clearing the redo stack lets go of the deletion, but the track is on the board again and must
  // not be released with it.
  ClearRedoStack();
  EXPECT_EQ(Tracks(), 1);
  EXPECT_EQ(track->X2, Mil(100));
}

TEST(Undo, ATrackDraggedToNothingComesBack) {
  TestBoard board;
  Track* track = PlaceTrack(0, 0, Mil(100), 0);
  BeginUndoGroup("Drag");
  // The values go in pairs, new before old: X from 100 mil to 0, Y staying at 0.
  RecordMoveSecondPoint(RecordKind::Track, track, 0, Mil(100), 0, 0);
  SetShapeField(track, &Track::X2, 0);
  // Both ends now coincide, and a track without length is not linked in again. The history has to
  // remember that as well as the moved point, so that Undo links the track and Redo unlinks it.
  ReaddTrackRecorded(track);
  EXPECT_FALSE(IsLinked(track));
  for (bool back : {true, false, true}) {
    back ? Undo() : Redo();
    EXPECT_EQ(IsLinked(track), back);
  }
  EXPECT_EQ(track->X2, Mil(100));
}

TEST(Undo, AMemberTakesPartInWhatTheStepDidToItsComponent) {
  TestBoard board;
  Component* part = PlaceComponent(Mil(100), Mil(100), 2);
  Pad* pad = part->Pads;
  const Length x = pad->X;
  BeginUndoGroup("Change");
  RecordMove(RecordKind::Component, part, part->X + 7, part->X, part->Y, part->Y);
  MoveComponentTo(part, part->X + 7, part->Y);
  // The pad leaves after it has moved 7 units with its component. Undo has to give it back to the
  // component before moving that back; in the other order the pad would stay at x + 7.
  RemovePad(pad);
  RecordDeleted(RecordKind::Pad, pad);
  Undo();
  EXPECT_EQ(pad->X, x);
}

TEST(Undo, BackspaceTakesTheLastTrackBack) {
  TestBoard board;
  BacktrackEntry* stack = nullptr;
  Length x = 7, y = 8;
  int layer = 9;
  // With an empty stack the variables passed in keep their values.
  PopBacktrack(stack, x, y, layer);
  EXPECT_EQ(x, 7);
  Track* track = DrawTrack("Place Tracks", 0);
  PushBacktrack(stack, BacktrackTrack, 1, 2, 3, track);
  // One pop hands back the stored position and layer, takes the track off the board and leaves the
  // stack pointer null, as this was the last entry.
  PopBacktrack(stack, x, y, layer);
  EXPECT_EQ(std::tie(x, y, layer), std::make_tuple(1, 2, 3));
  EXPECT_EQ(Tracks(), 0);
  EXPECT_EQ(stack, nullptr);
}

TEST(Transform, MovesTheBoardOntoTheGridAndBack) {
  TestBoard board;
  SetOrigin(1234, 1234);
  Track* track = PlaceTrack(105'000, 105'000, 405'000, 105'000, 1, 200'000);  // the board begins at 5000
  SetLocationX(777);
  ClearBoardModified();
  {
    const BoardSnapScope snapped(1000);
    EXPECT_TRUE(snapped.IsSnapped());
    // The shift of 5766 takes the origin from 1234 to 7000, a multiple of the grid of 1000. The
    // end of the scope undoes it, and the move must leave neither the location nor the modified
    // mark changed.
    EXPECT_EQ(track->X1, 105'000 + 5766);
    EXPECT_EQ(GetOriginX() % 1000, 0);
  }
  EXPECT_EQ(track->X1, 105'000);
  EXPECT_EQ(GetOriginX(), 1234);
  EXPECT_EQ(GetLocationX(), 777);
  EXPECT_FALSE(IsBoardModified());
  EXPECT_FALSE(BoardSnapScope(0).IsSnapped());
}

TEST(Transform, TurnsPadsAndPartsOfBothSides) {
  TestBoard board;
  Component* part = PlaceComponent(Mil(100), Mil(100), 2);
  Pad* pad = part->Pads;
  const Real before = pad->Rotation;
  const Length x = pad->X;
  FlipComponentAboutReference(part);
  EXPECT_EQ(part->Layer, BottomLayer);
  EXPECT_EQ(part->Rotation, 0);
  // On the bottom side angles run the other way, so a turn by 90 takes 0 to 270. Flipped back to
  // the top, the next turn by 90 goes from 270 to 360, which is stored as 0.
  RotateComponentBy(part, 90, part->X, part->Y, false);
  EXPECT_EQ(part->Rotation, 270);
  FlipComponentAboutReference(part);
  RotateComponentBy(part, 90, part->X, part->Y, false);
  EXPECT_EQ(part->Layer, TopLayer);
  EXPECT_EQ(part->Rotation, 0);
  EXPECT_EQ(pad->Rotation, before);
  // The flag is already set when the transform starts. If the part stopped halfway, its pads would
  // lag behind, and moving it back would not bring the pad to x.
  OperationAborted = true;  // a part is never torn apart
  SetTransformRotation(0, false);
  SetTransformOffset(Mil(5), 0);
  TransformComponent(part);
  MoveComponentTo(part, Mil(100), Mil(100));
  OperationAborted = false;
  EXPECT_EQ(pad->X, x);
  // One unit more makes the part lopsided, and the centre of its box may then fall between two
  // units. Two flips must cancel out even so, without the part creeping.
  SetPadX(pad, pad->X + 1);
  ComputeComponentBox(part);
  FlipComponentAboutCenter(part);
  FlipComponentAboutCenter(part);
  EXPECT_EQ((WorldPoint{part->X, part->Y}), (WorldPoint{Mil(100), Mil(100)}));
  part->Layer = 0;  // a side that was never set
  pad->Layer = TopLayer;
  FlipComponentAboutReference(part);
  EXPECT_EQ(part->Layer, BottomLayer);
}

}  // namespace
