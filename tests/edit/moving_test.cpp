// moving_test.cpp: moving primitives as a person does, and what comes along.
#include <gtest/gtest.h>

#include "boarddb/flags.h"
#include "boarddb/undo.h"
#include "common/value_scope.h"
#include "platform/dialog.h"
#include "support/board_image.h"
#include "support/editing.h"
#include "view/point_input.h"

namespace kdx {
namespace {

using Pieces = std::vector<std::string>;

// Plays pointer and key steps into the move commands on a small board and checks what moved, what
// came along and what stayed. A test lays out copper, queues the gesture with Move and Key, and
// hands it to Try through Way, which empties the shared steps queue. Try runs the same gesture
// twice: first without Enter, when the board must compare equal to its image from before, then
// with Enter, when the result stays for the test to check. Both runs begin with a pointer move to
// the place where the item is taken, so the gesture itself holds just what follows.
struct Moving : Editing {
  void SetUp() override {
    Editing::SetUp();
    SetSnapGrid(Mil(10));
  }

  // Clicks, and starts a command there.
  void RunAt(int command, int xMil, int yMil) {
    GoTo(xMil, yMil);
    RunCommand(command, 1);
  }
  // The move goes in front of steps because the gesture is already queued when this is called;
  // appended, the item would be taken at the end of the way. The location is also set at once, so
  // it names this point before the command starts. The lambda copies the coordinates, since it
  // runs after this call has returned.
  void GoTo(int xMil, int yMil) {
    steps.insert(steps.begin(), [=, this] { PostMove(*window, At(xMil, yMil)); });
    SetLocationX(Mil(xMil));
    SetLocationY(Mil(yMil));
  }

  // What holds for every move: Escape leaves everything as it was, and one Undo does after Enter.
  void Try(int command, int xMil, int yMil, std::vector<std::function<void()>> way) {
    // The order matters: the image is taken before the first run, so whatever that run leaves
    // behind shows up as a difference.
    RefreshCommand();
    const BoardImage before = TakeBoardImage();
    steps = way;
    RunAt(command, xMil, yMil);
    EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "") << "after Escape";
    ExpectFreshPicture();

    // The first run has used up the queue, so it is filled again from way. Enter goes behind the
    // gesture and GoTo then puts the starting point in front of it.
    steps = way;
    Key(KeyEnter);
    GoTo(xMil, yMil);
    RunOneAct(command, 1);
  }
  // Leaves the queue empty, so a test can queue its next gesture from scratch after a Try.
  std::vector<std::function<void()>> Way() { return std::exchange(steps, {}); }
};

// Names without a number count on from the one before: movePad is 192, moveTrack 195 and moveVia
// 196. A name put in between would shift all those up to moveVia to other commands.
enum : int { moveArc = 189, moveFill = 191, movePad, moveString, moveItem, moveTrack, moveVia, dragEnd = 185 };

TEST_F(Moving, ATrackTakesAlongWhatEndsOnIt) {
  Track* const track = PlaceTrack(Mil(400), Mil(400), Mil(800), Mil(400));
  PlaceTrack(Mil(800) + 9, Mil(400) + 1, Mil(1000), Mil(600));      // as it comes back from a text file
  PlaceTrack(Mil(400), Mil(400), Mil(400), Mil(800), BottomLayer);  // no via joins it
  Pad* const pad = PlacePad(Mil(400), Mil(400), nullptr, BottomLayer);
  pad->HoleSize = 0;
  PlaceVia(Mil(800), Mil(400));
  PlaceTrack(Mil(800), Mil(100), Mil(800), Mil(400), BottomLayer);
  PlaceTrack(Mil(800) + 11, Mil(400), Mil(900), Mil(400));                 // beside the end
  PlaceArc(Mil(800), Mil(500), Mil(100), 270, 360, Mil(10), BottomLayer);  // from the via to 900, 500
  PlaceTrack(Mil(900), Mil(500), Mil(900), Mil(900), BottomLayer);
  Move(650, 500);
  // From 600,400 to 650,500 is a shift of 50,100. The ends 9 and 1 units off still count as joined
  // and land on 850,500, while the track 11 units off stays. The via carries the move to the
  // bottom layer: the arc's centre goes from 800,500 to 850,600, and its far end takes the next
  // track from 900,500 to 950,600.
  Try(moveTrack, 600, 400, Way());
  EXPECT_EQ(Copper(), (Pieces{"arc 850,600 270 to 360", "track 1 450,500 850,500", "track 1 800,400 900,400",
                              "track 1 850,500 1000,600", "track 16 400,400 400,800", "track 16 800,100 850,500",
                              "track 16 900,900 950,600", "via 850,500"}));
  // The pad lies on the bottom layer without a hole, so it does not join the track's left end on
  // the top layer.
  EXPECT_EQ(pad->X, Mil(400));
  EXPECT_EQ(GetPrimitiveStatus(track), 0);
}

TEST_F(Moving, APadStaysAtThePointerAsItWasTaken) {
  const Pad* const pad = PlacePad(Mil(400), Mil(400));
  Move(620, 510);
  // Taken 20 right of and 10 above its centre, the pad keeps that offset: 620,510 less 20,10 is
  // 600,500.
  Try(movePad, 420, 410, Way());
  EXPECT_EQ((WorldPoint{pad->X, pad->Y}), (WorldPoint{Mil(600), Mil(500)}));
}

TEST_F(Moving, AnArcTakesAlongWhatEndsOnIt) {
  PlaceTrack(Mil(400), Mil(400), Mil(800), Mil(400));
  PlaceArc(Mil(800), Mil(500), Mil(100), 270, 360, Mil(10));  // from 800,400 to 900,500
  PlaceTrack(Mil(900), Mil(500), Mil(900), Mil(900));
  Options->SnapToCentre = true;
  Move(900, 600);
  // The pointer takes the arc on its curve, yet with SnapToCentre the centre lands on the pointer,
  // 900,600. That is a shift of 100,100 for both joined track ends.
  Try(moveArc, 870, 430, Way());
  EXPECT_EQ(Copper(), (Pieces{"arc 900,600 270 to 360", "track 1 400,400 900,500", "track 1 900,900 1000,600"}));
}

TEST_F(Moving, AnEndTakesAlongAChainOfArcs) {
  PlaceTrack(Mil(400), Mil(400), Mil(800), Mil(400));
  PlaceArc(Mil(800), Mil(500), Mil(100), 270, 360, Mil(10));  // from 800,400 to 900,500
  PlaceArc(Mil(1000), Mil(500), Mil(100), 90, 180, Mil(10));  // on to 1000,600
  PlaceTrack(Mil(1000), Mil(600), Mil(1500), Mil(600));
  PlacePad(Mil(1000), Mil(600));
  Component* const part = NameComponent(PlaceComponent(Mil(1000), Mil(600), 1), "U1");  // its pads stay
  Move(800, 500);
  // The end goes from 800,400 to 800,500, although it was taken 10 beside it. Both arcs keep their
  // shape and shift by 0,100, which brings the far track's end from 1000,600 to 1000,700.
  Try(dragEnd, 790, 400, Way());
  EXPECT_EQ(Copper(), (Pieces{"arc 1000,600 90 to 180", "arc 800,600 270 to 360", "track 1 1000,700 1500,600",
                              "track 1 400,400 800,500"}));
  // ForEachPad passes over the pads of components; otherwise the one of U1, which stays at 600,
  // would fail here.
  ForEachPad([](Pad* pad) { EXPECT_EQ(pad->Y, Mil(700)); });
  EXPECT_EQ(FirstComponentPad(part)->Y, Mil(600));
}

TEST_F(Moving, TheLayerOfWhatMovesStaysCurrentOnlyAfterEnter) {
  PlaceTrack(Mil(400), Mil(400), Mil(800), Mil(400));
  PlacePad(Mil(800), Mil(400), nullptr, BottomLayer);
  PlaceTrack(Mil(400), Mil(700), Mil(800), Mil(700), BottomLayer);
  SetLayerVisible(BottomLayer, false);
  // Lets the commands find items on the hidden bottom layer; the old value comes back at the end
  // of the scope.
  const ValueScope hiddenToo(RegionVisibleOnly, false);
  for (const auto& [command, y] : {std::pair<int, int>(dragEnd, 400), {moveTrack, 700}}) {
    Move(790, 500);
    RunAt(command, 790, y);
    EXPECT_EQ(GetCurrentLayer(), TopLayer);
    EXPECT_FALSE(IsLayerVisible(BottomLayer));
  }
  Move(790, 500);
  Key(KeyEnter);
  RunAt(moveTrack, 790, 700);
  EXPECT_EQ(GetCurrentLayer(), BottomLayer);
}

TEST_F(Moving, CopperOfComponentsGoesAlongWhenItIsUnlocked) {
  PlaceTrack(Mil(400), Mil(400), Mil(800), Mil(400));
  Component* const part = NameComponent(PlaceComponent(Mil(800), Mil(400), 1), "U1");
  Track own;
  own.X1 = Mil(800);
  own.Y1 = own.Y2 = Mil(400);
  own.X2 = Mil(900);
  own.Width = Mil(10);
  AddOwnedTrack(NewTrack(own), part);
  ComputeComponentBox(part);
  Move(790, 500);
  // First with the component's primitives locked: its track starts at the dragged end but must
  // stay. The Undo below restores the layout for the same drag with the lock off.
  Try(dragEnd, 790, 400, Way());
  EXPECT_EQ(FirstComponentTrack(part)->Y1, Mil(400));
  Undo();
  part->PrimitivesLocked = false;
  Move(790, 500);
  Try(dragEnd, 790, 400, Way());
  EXPECT_EQ(FirstComponentTrack(part)->Y1, Mil(500));
  // The moved track lies at 500 and is 10 wide, so the box reaches 500 + 5.
  EXPECT_EQ(part->BoxY2, Mil(505)) << "its box follows";
}

TEST_F(Moving, ATrackComesOnTheGridAndStaysOnTheBoard) {
  Options->SnapToCentre = true;
  PlaceTrack(Mil(403), Mil(404), Mil(803), Mil(404));
  PlaceTrack(Mil(803), Mil(404), Mil(807), Mil(600));
  Move(600, 420);
  // The pointer goes up by 20, but the track goes from 404 to 420, a shift of 16, because it is
  // the track that must come on the grid of 10. Its ends keep their X of 403 and 803.
  Try(moveTrack, 600, 400, Way());
  EXPECT_EQ(Copper(), (Pieces{"track 1 403,420 803,420", "track 1 803,420 807,600"}))
      << "it slides across its direction";
  // Following the pointer 580 to the left would put the left end at 403 - 580 = -177, off the
  // board.
  Move(20, 0);
  Try(moveTrack, 600, 420, Way());
  ForEachTrack([](Track* track) { EXPECT_TRUE(track->X1 >= 0 && track->Y1 >= 0); });
}

TEST_F(Moving, PadsAndViasMoveAloneAndPadsTurn) {
  Pad* const pad = PlacePad(Mil(400), Mil(400));
  Pad* const other = PlacePad(Mil(1000), Mil(900));
  PlaceNet("CLOCK", {pad, other});
  PlaceTrack(Mil(400), Mil(400), Mil(800), Mil(400));
  Options->RotationStep = 30;
  Move(500, 450);
  for (int i = 0; i < 3; ++i) Key(KeySpace);
  steps.push_back([] { PostKey(KeySpace, Shift); });
  // Three steps of 30 forward and one back with Shift make 60. Taken 10 right of its centre, the
  // pad ends at 490, and the track that ends on it does not follow.
  Try(movePad, 410, 400, Way());
  EXPECT_EQ(pad->X, Mil(490));
  EXPECT_EQ(pad->Rotation, 60);
  PlaceVia(Mil(800), Mil(400));
  Options->SnapToCentre = true;  // the cursor takes it at its centre
  Move(700, 700);
  Try(moveVia, 810, 410, Way());
  EXPECT_EQ(Copper(), (Pieces{"track 1 400,400 800,400", "via 700,700"}));
}

TEST_F(Moving, AFillMovesWholeOrByItsEdges) {
  Fill* const fill = PlaceFill({Mil(400), Mil(400), Mil(600), Mil(500)});
  Move(550, 500);
  Try(moveFill, 500, 450, Way());
  EXPECT_EQ((WorldBox{fill->X1, fill->Y1, fill->X2, fill->Y2}), (WorldBox{Mil(450), Mil(450), Mil(650), Mil(550)}));
  // Takes the left edge at 450 and pulls it past the right one at 650. The corners are put in
  // order again, so X1 is 650 and X2 is 700.
  Move(700, 500);
  Key(KeyKeypadAdd);  // to the next layer
  Try(moveFill, 450, 500, Way());
  EXPECT_EQ((WorldBox{fill->X1, fill->Y1, fill->X2, fill->Y2}), (WorldBox{Mil(650), Mil(450), Mil(700), Mil(550)}));
  EXPECT_NE(fill->Layer, TopLayer);
  // The fill must also hang in the list of its new layer, not just carry the layer's number.
  EXPECT_EQ(FirstLayerFill(fill->Layer), fill);
}

TEST_F(Moving, TextsTurnMirrorAndChangeTheirHeight) {
  TextString* const text = PlaceString(Mil(400), Mil(400), "Text");
  Move(600, 600);
  Key('X');
  Key('Y');
  Try(moveString, 420, 420, Way());
  EXPECT_EQ(text->Rotation, 180);
  EXPECT_FALSE(text->Mirrored);
  // Mirroring both ways equals half a turn. The origin was 20 left of and below the cursor, so it
  // ends 20 right of and above it: 620,620.
  EXPECT_EQ((WorldPoint{text->X, text->Y}), (WorldPoint{Mil(620), Mil(620)})) << "about the cursor";

  Component* const part = NameComponent(PlaceComponent(Mil(1000), Mil(600), 2), "U1");
  Key(KeySpace);
  Move(1100, 1000);
  Try(moveString, 1010, 710, Way());
  EXPECT_EQ(part->Designator->Rotation, 90);
  // A quarter turn about the cursor brings an origin 10 left and 10 below to 10 right and 10
  // below: 1110,990.
  EXPECT_EQ((WorldPoint{part->Designator->X, part->Designator->Y}), (WorldPoint{Mil(1110), Mil(990)}));
  EXPECT_FALSE(IsPrimitiveSelected(part));
}

TEST_F(Moving, TextsAreChangedInTheirDialogOnTheWay) {
  Options->TabPopsDialog = true;
  Component* const part = NameComponent(PlaceComponent(Mil(1000), Mil(600), 2), "U1");
  PlaceString(Mil(400), Mil(400), "Text");
  const auto change = [] {
    ScriptDialog("CHANGE_STRING", [](Dialog& dialog) {
      dialog.Type(101, "New");
      dialog.Type(111, "100mil");
      dialog.Click(ButtonOk);
    });
  };
  for (const WorldPoint at : {WorldPoint{420, 420}, WorldPoint{1010, 710}}) {
    // Two answers, because Try plays the gesture twice and Tab opens the dialog in each run.
    change();
    change();
    Move(600, 600);
    Key(KeyTab);
    Move(700, 600);
    Key(KeySpace);
    Try(moveString, at.X, at.Y, Way());
  }
  // The designator comes out in capitals although "New" was typed.
  EXPECT_EQ(part->Designator->Text, "NEW");
  EXPECT_EQ(part->Designator->Height, Mil(100));
}

TEST_F(Moving, LockedPrimitivesStay) {
  Track* const track = PlaceTrack(Mil(400), Mil(400), Mil(800), Mil(400));
  LockPrimitive(track);
  ScriptDialog("OK_STOP", ButtonOk);
  RunAt(moveTrack, 600, 400);
  // Takes the track's own lock away, so the second refusal can come from the lock of the component
  // alone.
  SetUnlocked(track, true);
  Component* const part = NameComponent(PlaceComponent(Mil(1000), Mil(600), 1), "U1");
  AddOwnedTrack(track, part);  // whose primitives are locked
  ScriptDialog("OK_STOP", ButtonOk);
  RunAt(moveTrack, 600, 400);
  EXPECT_EQ(FirstWithChanges(GetUndoGroups()), nullptr);
}

TEST_F(Moving, ItemsAreMovedOneAfterTheOther) {
  PlaceVia(Mil(400), Mil(400));
  PlaceTrack(Mil(800), Mil(400), Mil(1200), Mil(400));
  ClearBoardModified();
  // Points come in pairs, one to take an item and one to put it down. The via goes by 100,100 and
  // the track by 0,200.
  Point(400, 400);
  Point(500, 500);
  Point(1000, 400);
  Point(1000, 600);
  const int beeps = CountBeeps();
  Point(100, 100);  // nothing there
  RunCommand(198);
  EXPECT_EQ(CountBeeps(), beeps + 1);
  EXPECT_TRUE(IsBoardModified());
  EXPECT_EQ(Copper(), (Pieces{"track 1 800,600 1200,600", "via 500,500"}));
  EXPECT_EQ(GetUndoGroups()->Description, "Move Track");
  // Each item has its own undo step, so the via stays at 500,500.
  Undo();
  EXPECT_EQ(Copper(), (Pieces{"track 1 800,400 1200,400", "via 500,500"}));
}

}  // namespace
}  // namespace kdx
