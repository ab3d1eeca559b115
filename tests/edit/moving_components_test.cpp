// moving_components_test.cpp: moving components, and how the copper that hangs on them follows.
#include <gtest/gtest.h>

#include "boarddb/arc.h"
#include "boarddb/flags.h"
#include "boarddb/undo.h"
#include "common/status_line.h"
#include "edit/alignment.h"
#include "edit/change_component.h"
#include "edit/component_copper.h"
#include "edit/moving_connections.h"
#include "platform/dialog.h"
#include "support/editing.h"
#include "view/point_input.h"

namespace kdx {
namespace {

using Pieces = std::vector<std::string>;

// Moves a component of three pads with command 190 and compares the copper with what should have
// followed. A test first queues the way, as pointer moves and keys, and then calls Try with the
// place where the part is taken. Try plays the way twice, first without Enter and then with it, so
// what a test expects afterwards describes the accepted move. The part goes as far as the last
// Move lies from that place, unless a master holds one axis. DragTracksMode, set in SetUp, decides
// which copper comes along.
struct MovingComponents : Editing {
  Component* part = nullptr;

  void SetUp() override {
    Editing::SetUp();
    SetSnapGrid(Mil(10));
    part = NameComponent(PlaceComponent(Mil(500), Mil(500), 3), "U1");  // pads at 500, 600 and 700
    Options->DragTracksMode = DragConnectedTracks;
  }

  // What holds for every move: Escape leaves everything as it was, and one Undo does after Enter.
  void Try(int xMil, int yMil) {
    // Both rounds need the same way, so it is taken out of the queue and put back in each of them,
    // behind a move to the starting place.
    const auto way = std::exchange(steps, {});
    RefreshCommand();
    const BoardImage before = TakeBoardImage();
    for (const bool accept : {false, true}) {
      Move(xMil, yMil);
      steps.insert(steps.end(), way.begin(), way.end());
      // The command takes the component at the cursor, which the round before may have left
      // elsewhere.
      SetLocationX(Mil(xMil));
      SetLocationY(Mil(yMil));
      if (accept) Key(KeyEnter);
      RunOneAct(190, 1);
      if (accept) continue;
      EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "") << "after Escape";
    }
  }
};

TEST_F(MovingComponents, TheyTurnMirrorAndTurnOverOnTheWay) {
  Pad* const other = PlacePad(Mil(1500), Mil(1200));
  PlaceNet("CLOCK", {FirstComponentPad(part), other});
  SetPadLayer(FirstComponentPad(part), TopLayer);
  Move(900, 800);
  Key('X');
  Try(520, 510);
  // Taken at 520,510, the part lies 20 to the left of the pointer and 10 below it. The mirror puts
  // it 20 to the right, so with the pointer at 900,800 it ends at 920,790.
  EXPECT_EQ((WorldPoint{part->X, part->Y}), (WorldPoint{Mil(920), Mil(790)}));
  Key('S');
  Key(KeySpace);
  Move(700, 700);
  Try(900, 800);
  EXPECT_EQ(FirstComponentPad(part)->Layer, BottomLayer);
  EXPECT_EQ(part->Layer, BottomLayer);
  for (int i = 0; i < 4; ++i) Key(KeySpace);
  Key('Y');
  Key('Y');
  // The keys above are only queued, so this is still the board before the turns, and the part must
  // come back to exactly that.
  const BoardImage before = TakeBoardImage();
  Try(700, 700);
  EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "") << "four quarter turns and two mirrors";
  Options->RotationStep = 33;
  Key(KeySpace);
  Key('X');
  Key('N');
  Try(700, 700);
}

TEST_F(MovingComponents, TheLineToAPartThatItLayOnFollows) {
  Pad* const pad = FirstComponentPad(part);
  // Both pads lie on the same spot, so the connection has no length and counts as routed. It must
  // be among the moving lines all the same, since the part leaves the other pad behind.
  const Net* const net = PlaceNet("CLOCK", {pad, PlacePad(pad->X, pad->Y)});
  MarkConnectionRouted(FirstNetConnection(net), 0);
  MovingConnections lines;
  lines.AddOf(part);
  EXPECT_EQ(lines.Get().size(), 1u);
}

TEST_F(MovingComponents, TracksKeepTheirDirectionsAndStayJoined) {
  PlaceTrack(Mil(700), Mil(500), Mil(1000), Mil(500));   // from a pad
  PlaceTrack(Mil(1000), Mil(500), Mil(1200), Mil(700));  // on at 45 degrees
  PlaceTrack(Mil(500), Mil(200), Mil(500), Mil(500));    // its other end is free
  PlaceTrack(Mil(600), Mil(500), Mil(600), Mil(900));    // to a via
  PlaceVia(Mil(600), Mil(900));
  PlaceTrack(Mil(600), Mil(900), Mil(1200), Mil(900), BottomLayer);
  PlaceTrack(Mil(550), Mil(400), Mil(560), Mil(500));  // beside the pads
  Move(540, 540);
  Try(500, 500);
  // All that hangs on the pads shifts by 40,40. The corner at 1000,500 goes to 1040,540, which
  // keeps the first track level and the second at 45 degrees, as 1200 - 1040 = 700 - 540. The via
  // only follows sideways, so the track to it stays upright.
  EXPECT_EQ(Copper(), (Pieces{"track 1 1040,540 1200,700", "track 1 540,200 540,540", "track 1 550,400 560,500",
                              "track 1 640,540 640,900", "track 1 740,540 1040,540", "track 16 640,900 1200,900",
                              "via 640,900"}));
}

TEST_F(MovingComponents, WhatStaysHoldsItsTracks) {
  NameComponent(PlaceComponent(Mil(1200), Mil(500), 1), "U2");
  PlaceTrack(Mil(700), Mil(500), Mil(1200), Mil(500));  // from pad to pad
  PlaceTrack(Mil(600), Mil(500), Mil(1200), Mil(500), BottomLayer);
  PlaceTrack(Mil(500), Mil(500), Mil(500), Mil(300));  // there and back
  PlaceTrack(Mil(500), Mil(300), Mil(600), Mil(300));
  PlaceTrack(Mil(600), Mil(300), Mil(600), Mil(500));
  PlaceTrack(Mil(700), Mil(500), Mil(800), Mil(400));
  PlaceArc(Mil(800), Mil(300), Mil(100), 0, 90, Mil(10));  // to 900, 300
  PlaceTrack(Mil(900), Mil(300), Mil(900), Mil(100));
  Move(500, 600);
  Try(500, 500);
  // The part goes up by 100. Tracks that end on the pad of U2 or on the arc are held there and
  // become slanted, while the two upright ones at 500 and 600 just grow longer.
  EXPECT_EQ(Copper(), (Pieces{"arc 800,300 0 to 90", "track 1 500,300 500,600", "track 1 500,300 600,300",
                              "track 1 600,300 600,600", "track 1 700,600 1200,500", "track 1 700,600 800,400",
                              "track 1 900,100 900,300", "track 16 600,600 1200,500"}));
}

TEST_F(MovingComponents, NothingIsTornOff) {
  PlaceTrack(Mil(700), Mil(500), Mil(1000), Mil(500));  // against the middle of the next one
  PlaceTrack(Mil(1000), Mil(300), Mil(1000), Mil(800));
  PlaceTrack(Mil(600), Mil(500), Mil(600), Mil(900));  // to a via that another one only touches
  PlaceVia(Mil(600), Mil(900));
  PlaceTrack(Mil(620), Mil(900), Mil(1200), Mil(900), BottomLayer);
  PlaceTrack(Mil(500), Mil(467), Mil(500), Mil(200));  // touches a pad with its rim
  Move(540, 540);
  Try(500, 500);
  // The track at x = 1000 has no end at 1000,500 that could be pulled along, so that point stays.
  // The via stays too, since the track beginning at 620,900 would lose it. The end that only
  // touches a pad keeps its distance: 467 + 40 = 507.
  EXPECT_EQ(Copper(), (Pieces{"track 1 1000,300 1000,800", "track 1 540,200 540,507", "track 1 600,900 640,540",
                              "track 1 740,540 1000,500", "track 16 620,900 1200,900", "via 600,900"}));
}

TEST_F(MovingComponents, HiddenCopperStaysJoinedThoughItIsNotSelected) {
  PlaceTrack(Mil(600), Mil(500), Mil(600), Mil(900), BottomLayer);
  SetLayerVisible(BottomLayer, false);
  // Even with this set, the track on the hidden layer has to be found and moved along with its
  // pad.
  const ValueScope visibleOnly(RegionVisibleOnly, true);
  Move(540, 540);
  Try(500, 500);
  EXPECT_EQ(Copper(), Pieces{"track 16 640,540 640,900"});
}

TEST_F(MovingComponents, AViaInAPadComesAlong) {
  PlacePad(Mil(500), Mil(300), part, TopLayer);
  PlaceVia(Mil(500), Mil(300));
  PlaceTrack(Mil(500), Mil(300), Mil(500), Mil(200), BottomLayer);
  // The pad at 500,300 was added after the part was placed, so the box has to be computed again to
  // take it in.
  ComputeComponentBox(part);
  Move(540, 540);
  Try(500, 500);
  EXPECT_EQ(Copper(), (Pieces{"track 16 500,200 540,340", "via 540,340"}));
}

TEST_F(MovingComponents, AnArcAtAPadComesAlongWhole) {
  PlaceArc(Mil(800), Mil(500), Mil(100), 90, 180, Mil(10));  // from the last pad to 800, 600
  PlaceTrack(Mil(800), Mil(600), Mil(1200), Mil(600));
  Move(600, 600);
  Try(500, 500);
  // An arc is not bent: its centre goes from 800,500 to 900,600, and its upper end from 800,600 to
  // 900,700. The track there follows with one end and keeps the other.
  EXPECT_EQ(Copper(), (Pieces{"arc 900,600 90 to 180", "track 1 900,700 1200,600"}));
}

TEST_F(MovingComponents, WhatComesOffIsNoLongerRouted) {
  Component* const other = NameComponent(PlaceComponent(Mil(800), Mil(600), 1), "U2");
  Pad* pad = part->Pads;
  while (pad->X != Mil(700)) AdvancePad(pad);
  Net* const net = PlaceNet("CLOCK", {pad, other->Pads});
  // The arc is what joins the two pads, from 700,500 to 800,600. The connection is marked as
  // routed and hidden by hand, the state that every way of moving the part below has to end.
  SetNet(PlaceArc(Mil(800), Mil(500), Mil(100), 90, 180, Mil(10)), net);
  Connection* const connection = net->Connections;
  MarkConnectionRouted(connection, 0);
  HideConnection(connection);
  const auto isOpen = [&] { return !IsConnectionRouted(connection) && IsConnectionShown(connection); };

  for (const int mode : {DragConnectedTracks, DragNothing}) {
    Options->DragTracksMode = mode;
    Move(600, 800);
    Try(500, 500);
    EXPECT_TRUE(isOpen()) << "by hand";
    Undo();
  }
  const auto changeX = [&] {
    ScriptDialog("CHANGE_COMPONENT", [](Dialog& dialog) {
      dialog.Type(151, "300");
      dialog.Click(ButtonOk);
    });
    BeginUndoGroup("Change");
    ChangeComponent(part);
  };
  const auto align = [&] {
    Point(800, 600);
    RunCommand(10, 0);
  };
  const auto flip = [&] { RunCommand(37, 0); };
  SelectComponentWithMembers(part);
  // Changing the position, aligning and flipping do not go through the move command, yet each must
  // open the connection, and one Undo must close it again.
  for (const std::function<void()>& way : std::initializer_list<std::function<void()>>{changeX, align, flip}) {
    ExpectOneAct(way);
    EXPECT_TRUE(isOpen());
    Undo();
    EXPECT_FALSE(isOpen());
  }

  Move(600, 800);  // and back
  Try(500, 500);
  Move(500, 500);
  Try(600, 800);
  // The loop over the modes ended with DragNothing, so the arc never left its place, and the pad
  // that returns to 700,500 meets its end again.
  EXPECT_TRUE(IsConnectionRouted(connection));
}

TEST_F(MovingComponents, TheOptionSaysWhatComesAlong) {
  PlaceTrack(Mil(620), Mil(520), Mil(1000), Mil(900));  // ends within the box, beside the pads
  Options->DragTracksMode = DragTracksUnderneath;
  PlaceVia(Mil(1000), Mil(900));
  Move(520, 500);
  Try(500, 500);
  EXPECT_EQ(Copper(), (Pieces{"track 1 640,520 1000,900", "via 1000,900"}));
  NameComponent(PlaceComponent(Mil(680), Mil(530), 1), "C1");  // under the first one
  PlaceTrack(Mil(680), Mil(530), Mil(700), Mil(900));          // holds on to its pad
  ComputeComponentBox(part);
  Move(530, 500);
  Try(520, 500);
  // The first track ends freely under the part and goes on by 10, from 640 to 650. The other one
  // belongs to the pad of C1, which stays, and so it stays as well.
  EXPECT_EQ(Copper(), (Pieces{"track 1 650,520 1000,900", "track 1 680,530 700,900", "via 1000,900"}));
  // This puts the track back to 640, where it then remains although the part moves by 80, as
  // nothing is dragged in this mode.
  Undo();
  Options->DragTracksMode = DragNothing;
  Move(600, 500);
  Try(520, 500);
  EXPECT_EQ(Copper(), (Pieces{"track 1 640,520 1000,900", "track 1 680,530 700,900", "via 1000,900"}));
}

TEST_F(MovingComponents, LockedCopperOfOtherNetsStays) {
  Net* const own = PlaceNet("OWN", {part->Pads});
  Net* const other = PlaceNet("OTHER", {});
  const auto lay = [](Net* net, bool locked, Length x1, Length y1, Length x2, Length y2, int layer) {
    Track* const track = PlaceTrack(Mil(x1), Mil(y1), Mil(x2), Mil(y2), layer);
    SetNet(track, net);
    if (locked) LockPrimitive(track);
  };
  lay(other, true, 560, 490, 560, 200, BottomLayer);
  lay(other, false, 560, 490, 900, 800, BottomLayer);  // hangs on it
  lay(other, false, 640, 510, 1200, 700, BottomLayer);
  lay(other, true, 1200, 700, 1500, 700, BottomLayer);
  lay(other, true, 1200, 700, 1200, 900, BottomLayer);
  lay(own, true, 540, 520, 400, 900, BottomLayer);
  Options->DragTracksMode = DragTracksUnderneath;
  Move(540, 500);
  Try(500, 500);
  // Only two tracks give way. The unlocked one from 640,510 moves that end by 40 and is held at
  // 1200,700 by locked ones; the one of the part's own net follows in spite of its lock. The
  // unlocked track at 560,490 stays because it hangs on a locked one.
  EXPECT_EQ(Copper(), (Pieces{"track 16 1200,700 1200,900", "track 16 1200,700 1500,700", "track 16 400,900 580,520",
                              "track 16 560,200 560,490", "track 16 560,490 900,800", "track 16 680,510 1200,700"}));
}

TEST_F(MovingComponents, MountingHolesAndLockedPadsStay) {
  Pad* const hole = PlacePad(Mil(550), Mil(500));
  // A hole as large as the pad leaves no copper around it, which makes this a mounting hole. The
  // third pad is neither that nor locked, so it goes the full 300, from 630 to 930.
  hole->HoleSize = std::max(hole->TopSizeX, hole->TopSizeY);
  Pad* const locked = PlacePad(Mil(650), Mil(500));
  LockPrimitive(locked);
  Pad* const along = PlacePad(Mil(630), Mil(510));
  Move(800, 900);
  Try(500, 500);
  EXPECT_TRUE(hole->X == Mil(550) && locked->X == Mil(650));
  EXPECT_EQ(along->X, Mil(930));
}

TEST_F(MovingComponents, AMasterLocksOneAxis) {
  componentAlignment.Master = NameComponent(PlaceComponent(Mil(1000), Mil(900), 1), "U2");
  PlaceTrack(Mil(500), Mil(500), Mil(600), Mil(320));
  Key('L');
  Move(1200, 600);
  std::string status;
  steps.push_back([&] { status = GetStatusMessage(); });
  Try(500, 500);
  // The alignment is shared by all tests, so the master must be cleared before the board with it
  // is gone.
  componentAlignment = {};
  EXPECT_EQ(part->BoxX1, Mil(970));
  EXPECT_EQ(part->Y, Mil(600));
  // The pointer asks for 700 to the right, but the master's left edge allows 500. The end of the
  // track goes from 500 to 1000 like the pad, not to 1200.
  EXPECT_EQ(Copper(), Pieces{"track 1 600,320 1000,600"}) << "copper goes as far as the component";
  EXPECT_EQ(status, "Moving Component U1 Aligned LEFT");
}

TEST_F(MovingComponents, AMasterAtTheEdgeLeadsNothingOffTheBoard) {
  componentAlignment.Master = NameComponent(PlaceComponent(Mil(40), Mil(900), 1), "U2");
  Key('R');
  Move(600, 600);
  Try(500, 500);
  componentAlignment = {};
  // The master's right edge is at 70 and the part is 260 wide, so aligning it would put its left
  // edge at -190; it stops at 0 instead.
  EXPECT_EQ(part->BoxX1, 0);
}

TEST_F(MovingComponents, LockedOnesStay) {
  LockPrimitive(part);
  ScriptDialog("OK_STOP", ButtonOk);
  SetLocationX(Mil(500));
  SetLocationY(Mil(500));
  RunCommand(190, 0);
  EXPECT_EQ(FirstWithChanges(GetUndoGroups()), nullptr);
}

TEST_F(MovingComponents, EachSideIsBroughtToThatOfTheMaster) {
  Component* const master = PlaceComponent(Mil(1000), Mil(900), 3);
  Pad* const high = master->Pads;
  SetShapeField(high, &Pad::MidSizeY, Mil(100));
  ComputeComponentBox(master);  // from 970,850 to 1230,950
  componentAlignment.Master = master;
  // The values are centres of the small part, whose edges are 30 from its middle: left 970 + 30 =
  // 1000, right 1230 - 30 = 1200, top 950 - 30 = 920, bottom 850 + 30 = 880. The other two are the
  // middles of the master's box, 1100 and 900.
  const std::pair<AlignmentSide, int> sides[] = {{AlignmentSide::Left, 1000},     {AlignmentSide::Right, 1200},
                                                 {AlignmentSide::Vertical, 1100}, {AlignmentSide::Top, 920},
                                                 {AlignmentSide::Bottom, 880},    {AlignmentSide::Horizontal, 900}};
  Component* const small = PlaceComponent(Mil(500), Mil(800), 1);  // 60 mil wide and high
  ComputeComponentBox(small);
  for (const auto& [side, expected] : sides) {
    SetAlignToMasterMode(small, side);
    EXPECT_EQ(componentAlignment.AlignX ? componentAlignment.AlignedX : componentAlignment.AlignedY, Mil(expected));
  }
  componentAlignment = {};
}

}  // namespace
}  // namespace kdx
