// breaking_test.cpp: new corners in tracks, and routes that are given up track by track.
#include <gtest/gtest.h>

#include "boarddb/flags.h"
#include "boarddb/undo.h"
#include "netlist/clearance_check.h"
#include "platform/dialog.h"
#include "support/editing.h"
#include "view/point_input.h"

namespace kdx {
namespace {

using Pieces = std::vector<std::string>;
// Runs the commands that bend a track or take a routed one away, and compares the board with what
// each should leave. A test places copper directly, gives the clicks in mil through Point and
// Move, and only then runs the command that takes them. Results are read back as the text of
// Copper(), as two board images, or from the connection. Cases that must change nothing take an
// image first and expect an empty difference.
struct Breaking : Editing {};

TEST_F(Breaking, ATrackGetsACornerAtTheCursor) {
  Track* const track = PlaceTrack(Mil(200), Mil(400), Mil(1000), Mil(400));
  // The flag is cleared so that the check on the pieces below proves that breaking a track sets
  // it.
  ClearTrackUserPlaced(track);
  Net* const net = PlaceNet("CLOCK", {});
  SetNet(track, net);
  RefreshCommand();
  const BoardImage before = TakeBoardImage();
  // There is one click and then a mere move, so the corner is still being dragged when the command
  // ends. Nothing may stay behind, neither on the board nor in the picture.
  Point(300, 400);
  Move(500, 600);
  RunCommand(49);
  EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "") << "after Escape";
  ExpectFreshPicture();
  Point(300, 400);
  Point(500, 600);
  RunOneAct(49, 1);
  // The click at 300,400 only picks the track. The corner lies at the second point, and the outer
  // ends stay at 200,400 and 1000,400.
  EXPECT_EQ(Copper(), (Pieces{"track 1 200,400 500,600", "track 1 500,600 1000,400"}));
  ForEachTrack([&](Track* piece) {
    EXPECT_EQ(piece->Net, net);
    EXPECT_TRUE(piece->UserPlaced);
  });
}

TEST_F(Breaking, APouredTrackStaysWhole) {
  Polygon* const polygon = PlacePolygon({Mil(100), Mil(100), Mil(1200), Mil(900)}, TopLayer);
  // Belonging to a polygon is all that sets this track apart from the one in the test before. The
  // same clicks must now leave the board as it was.
  PlaceTrack(Mil(200), Mil(400), Mil(1000), Mil(400))->Polygon = polygon;
  const BoardImage before = TakeBoardImage();
  Point(300, 400);
  Point(500, 600);
  RunCommand(49);
  EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "");
}

TEST_F(Breaking, ReroutingBendsOnWithTheLongerPiece) {
  Component* const part = NameComponent(PlaceComponent(Mil(1500), Mil(1000), 1), "U1");
  part->PrimitivesLocked = false;
  Track* const track = PlaceTrack(Mil(200), Mil(400), Mil(1000), Mil(400));
  // The track leaves the board's own list before it joins the part's, so the command has to work
  // on a component's list and keep Owner on the new pieces.
  RemoveTrack(track);
  AddOwnedTrack(track, part);
  ComputeComponentBox(part);
  RefreshCommand();
  // The first point picks the track and the other three set corners. After the corner at 300,600
  // the piece to 200,400 is about 224 mil long and the one to 1000,400 about 728, so the latter
  // bends on to 400,600 and then to 500,700.
  Point(300, 400);
  Point(300, 600);
  Point(400, 600);
  Point(500, 700);
  RunCommand(253);
  std::vector<WorldPoint> ends;
  for (Track* piece = FirstComponentTrack(part); piece; piece = NextTrack(piece)) {
    ends.push_back({piece->X1 / Mil(1), piece->Y1 / Mil(1)});
    EXPECT_EQ(piece->Owner, part);
  }
  EXPECT_EQ(ends.size(), 4u);
  // The highest corner lies at 700 mil, well below this edge, so the new pieces must not move the
  // top of the box.
  EXPECT_EQ(part->BoxY2, Mil(1030));
  ExpectFreshPicture();
  EXPECT_EQ(GetUndoGroups()->Description, "Break Track");
  // Three corners are three undo steps. After the last one the part must hold the very same track
  // object again, not a copy.
  Undo();
  Undo();
  Undo();
  EXPECT_EQ(FirstComponentTrack(part), track);
  EXPECT_EQ(NextTrack(track), nullptr);
}

// A connection from a pad at 200, 400 to one at 1000, 800, routed through a via.
struct Unrouting : Breaking {
  // The route under test. ARouteOfOneTrackLeavesNoOpenEnds points it at the connection of a net of
  // its own.
  Connection* connection = nullptr;

  // Builds by hand what routing would leave: copper that knows its net and its connection, and a
  // connection that is marked routed and hidden. RefreshCommand comes last, since all this was set
  // without a command.
  void SetUp() override {
    Breaking::SetUp();
    Net* const net = PlaceNet("CLOCK", {PlacePad(Mil(200), Mil(400)), PlacePad(Mil(1000), Mil(800))});
    connection = FirstNetConnection(net);
    Via* const via = PlaceVia(Mil(600), Mil(400));
    RoutedPrimitive* const copper[] = {PlaceTrack(Mil(200), Mil(400), Mil(600), Mil(400)), via,
                                       PlaceTrack(Mil(600), Mil(400), Mil(600), Mil(800), BottomLayer),
                                       PlaceTrack(Mil(600), Mil(800), Mil(1000), Mil(800), BottomLayer)};
    for (RoutedPrimitive* piece : copper) {
      SetNet(piece, net);
      SetCopperConnection(piece, connection);
    }
    MarkConnectionRouted(connection, 5);
    HideConnection(connection);
    RefreshCommand();
  }
  // Gives the place of one end of the connection in whole mil. While the route is open, that end
  // may be a proxy pad at the edge of the gap instead of a pad of the net.
  WorldPoint End(bool a) const {
    const Pad* pad = a ? GetConnectionPadA(connection) : GetConnectionPadB(connection);
    return {pad->X / Mil(1), pad->Y / Mil(1)};
  }
};

TEST_F(Unrouting, ARouteOpensWhereATrackIsTaken) {
  // Takes the vertical track on the bottom layer. The connection is shown again and spans just the
  // gap, from 600,400 to 600,800.
  Point(600, 600);
  RunOneAct(536, 1);
  EXPECT_FALSE(IsConnectionRouted(connection));
  EXPECT_TRUE(IsConnectionShown(connection));
  EXPECT_EQ(End(true), (WorldPoint{600, 400}));
  EXPECT_EQ(End(false), (WorldPoint{600, 800}));

  Point(400, 400);  // the open end goes back along it, and the via goes
  RunOneAct(536, 1);
  EXPECT_EQ(End(true), (WorldPoint{200, 400}));
  EXPECT_EQ(Copper(), Pieces{"track 16 600,800 1000,800"});
  Point(800, 800);
  RunOneAct(536, 1);
  EXPECT_FALSE(IsProxyPad(GetConnectionPadA(connection)) || IsProxyPad(GetConnectionPadB(connection)))
      << "without copper it joins the pads themselves";
}

TEST_F(Unrouting, WhatTheTrackTouchedIsNoLongerMarked) {
  // This track has no net and crosses the route at 600,600, which makes the error. The click at
  // 600,700 lies on the routed track but away from the crossing, so it can't pick this one.
  const Track* const across = PlaceTrack(Mil(400), Mil(600), Mil(800), Mil(600), BottomLayer);
  RunClearanceCheck();
  EXPECT_TRUE(TestFlag(across, ErrorMarkFlag));
  Point(600, 700);
  RunCommand(536, 1);
  EXPECT_FALSE(TestFlag(across, ErrorMarkFlag));
}

TEST_F(Unrouting, ARouteOfOneTrackLeavesNoOpenEnds) {
  Net* const net = PlaceNet("DATA", {PlacePad(Mil(200), Mil(1200)), PlacePad(Mil(800), Mil(1200))});
  // One track joins both pads, so when it goes no copper is left to hold an open end, and the
  // connection must run from pad to pad at once.
  Track* const track = PlaceTrack(Mil(200), Mil(1200), Mil(800), Mil(1200));
  connection = FirstNetConnection(net);
  SetNet(track, net);
  SetCopperConnection(track, connection);
  MarkConnectionRouted(connection, 5);
  HideConnection(connection);
  RefreshCommand();
  Point(500, 1200);
  RunOneAct(536, 1);
  EXPECT_TRUE(IsConnectionShown(connection));
  EXPECT_FALSE(IsProxyPad(GetConnectionPadA(connection)) || IsProxyPad(GetConnectionPadB(connection)));
}

TEST_F(Unrouting, OtherTracksAreRefused) {
  // Opens the route at its first track, so that there are open ends for the last click below to
  // miss.
  Point(400, 400);
  RunCommand(536, 1);
  LockPrimitive(PlaceTrack(Mil(200), Mil(1000), Mil(600), Mil(1000)));
  PlaceTrack(Mil(200), Mil(1200), Mil(600), Mil(1200));
  const BoardImage before = TakeBoardImage();
  // One message for each of the three refused clicks, in the order of the points: a stop for the
  // locked track, then an information for each of the other two.
  ScriptDialog("OK_STOP", ButtonOk);
  ScriptDialog("OK_INFO", ButtonOk);
  ScriptDialog("OK_INFO", ButtonOk);
  Point(400, 1000);  // locked
  Point(400, 1200);  // without a connection
  Point(900, 800);   // its open ends lie elsewhere
  RunCommand(536, 1);
  EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "");
}

}  // namespace
}  // namespace kdx
