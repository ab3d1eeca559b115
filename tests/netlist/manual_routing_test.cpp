// manual_routing_test.cpp: connections routed by hand, and what becomes of the old copper.
#include <gtest/gtest.h>

#include "boarddb/connection.h"
#include "boarddb/flags.h"
#include "boarddb/lookups.h"
#include "common/options.h"
#include "netlist/follow_copper.h"
#include "netlist/net_editing.h"
#include "support/editing.h"

namespace kdx {
namespace {

// U1 to U3 in a row, 600 mil apart, joined one after the other.
struct ManualRouting : Editing {
  Pad* pads[4] = {};
  Net* net = nullptr;
  Connection *first = nullptr, *second = nullptr;  // U1 to U2, U2 to U3

  void SetUp() override {
    Editing::SetUp();
    // In this mode a click lays one straight track at any angle, such as 300,500 to 600,700, and
    // the expected lists count on it.
    Options->CornerMode = 1;
    for (int i = 1; i <= 3; ++i) {
      Component* part = PlaceComponent(Mil(600 * i - 300), Mil(500), 1);
      NameComponent(part, "U" + std::to_string(i));
      pads[i] = part->Pads;
      SetPadName(pads[i], "1");
    }
    net = PlaceNet("A", {pads[1], pads[2], pads[3]});
    second = net->Connections;
    first = NextConnection(second);
    RefreshCommand();
  }
  // Lays old copper for a connection but does not count it as routed. A test that wants this calls
  // MarkConnectionRouted after the last piece.
  Track* Route(Connection* connection, int x1, int y1, int x2, int y2, int layer = TopLayer) {
    Track* track = PlaceTrack(Mil(x1), Mil(y1), Mil(x2), Mil(y2), layer);
    SetNet(track, net);
    SetTrackConnection(track, connection);
    return track;
  }
  // Looks for error marks before the base class tears down, so every test here also fails when
  // something on the board is left marked.
  void TearDown() override {
    ForEachPrimitiveInError([](PrimitiveHeader* p) { ADD_FAILURE() << "in error: " << int(p->Kind); });
    Editing::TearDown();
  }
  using Texts = std::vector<std::string>;
};

TEST_F(ManualRouting, AWayFromPadToPad) {
  Point(700, 500);
  Key(KeyEscape);  // comes to nothing
  RunOneAct(280, 1);
  EXPECT_EQ(FirstWithChanges(GetUndoGroups()), nullptr);
  // 200 mil from U1 and 400 from U2, so the way starts at U1's pad, 300,500, and not where the
  // click was.
  Point(500, 500);  // nearer to U1
  Point(600, 700);
  Point(900, 500);  // ends at U2 by itself
  RunOneAct(280, 1);
  EXPECT_EQ(Copper(), (Texts{"track 1 300,500 600,700", "track 1 600,700 900,500"}));
  EXPECT_TRUE(IsConnectionRouted(first));
  EXPECT_FALSE(IsConnectionRouted(second));
}

TEST_F(ManualRouting, OnlyCopperJoinsPads) {
  SetCurrentLayer(BottomOverlayLayer);
  PlaceTrack(Mil(450), Mil(700), Mil(550), Mil(700), TopOverlayLayer);
  RefreshCommand();
  Point(500, 700);  // no connection, and no copper
  Point(500, 500);
  Point(600, 500);
  // Steps are queued among the clicks, so the layer changes just before the next one. On the
  // keep-out layer the click at 700,500 lays nothing, and the second track runs from 600 straight
  // to 900.
  steps.push_back([] { SetCurrentLayer(KeepOutLayer); });
  Point(700, 500);
  steps.push_back([] { SetCurrentLayer(BottomLayer); });
  Point(900, 500);
  RunCommand(280, 1);
  EXPECT_EQ(Copper(), (Texts{"track 16 300,500 600,500", "track 16 600,500 900,500", "track 17 450,700 550,700"}));
  EXPECT_TRUE(IsConnectionRouted(first));
}

TEST_F(ManualRouting, AWayWithoutItsViaIsNotRouted) {
  // With no via put in at 600,500, the top and the bottom track end at the same point without
  // touching, so the connection stays open.
  Options->AutoVia = false;
  Point(500, 500);
  Point(600, 500);
  steps.push_back([] { SetCurrentLayer(BottomLayer); });
  Point(900, 500);
  RunOneAct(280, 1);
  EXPECT_EQ(Copper().size(), 2u);
  EXPECT_FALSE(IsConnectionRouted(first));
}

TEST_F(ManualRouting, AViaInThePadAtItsEndIsEnough) {
  // On the top layer alone and without a hole, this pad cannot be reached by a track on the
  // bottom. The via at its centre makes the link, and no second one is added.
  SetPadLayer(pads[2], TopLayer);
  SetField(pads[2], &Pad::HoleSize, 0);
  SetNet(PlaceVia(Mil(900), Mil(500), Mil(40)), net);
  SetCurrentLayer(BottomLayer);
  RefreshCommand();
  Point(500, 500);
  Point(900, 500);
  RunOneAct(280, 1);
  EXPECT_EQ(Copper(), (Texts{"track 16 300,500 900,500", "via 900,500"}));
  EXPECT_TRUE(IsConnectionRouted(first));
}

TEST_F(ManualRouting, AnUnfinishedWayGoesOnLater) {
  Point(700, 500);  // nearer to U2
  Point(700, 600);
  RunOneAct(280, 2);
  EXPECT_FALSE(IsConnectionRouted(first));
  // A proxy pad holds the open end in place of U1 as pad A. It moves along with each further
  // piece, here from 700,600 to 600,600.
  Pad* open = GetConnectionPadA(first);
  ASSERT_TRUE(IsProxyPad(open));
  EXPECT_EQ(open->X, Mil(700));
  Point(650, 600);  // at the open end
  Point(600, 600);
  RunOneAct(280, 2);
  EXPECT_EQ(GetConnectionPadA(first)->X, Mil(600));
  Point(350, 510);  // from the other side
  Point(600, 600);
  RunOneAct(280, 1);
  EXPECT_TRUE(IsConnectionRouted(first));
  EXPECT_EQ(Copper().size(), 3u);
  EXPECT_EQ(CountList(net->Nodes), 3);
}

TEST_F(ManualRouting, ANewWayReplacesTheOldOne) {
  // From U1 over the top to U2, with a branch in the middle.
  Route(first, 300, 500, 300, 800);
  Route(first, 300, 800, 900, 800);
  Route(first, 900, 800, 900, 500);
  MarkConnectionRouted(first, 4);
  RefreshCommand();
  Point(500, 800);  // on the old way
  Point(500, 600);
  Point(900, 500);
  RunOneAct(280, 1);
  // The old track is cut at 500,800. Its right half and the piece down to U2 would close a loop
  // with the new way, so both go; the left half stays as part of it.
  EXPECT_EQ(Copper(), (Texts{"track 1 300,500 300,800", "track 1 300,800 500,800", "track 1 500,600 500,800",
                             "track 1 500,600 900,500"}));
  EXPECT_TRUE(IsConnectionRouted(first));
  Undo();
  Settle();
  // Back onto the old way: only what lies between goes. What branches off there stays.
  Route(nullptr, 600, 800, 600, 1000);
  RefreshCommand();
  Point(500, 800);
  Point(700, 700);
  Point(800, 800);
  RunOneAct(280, 2);
  EXPECT_TRUE(IsConnectionRouted(first));
  Texts copper = Copper();
  EXPECT_EQ(std::count(copper.begin(), copper.end(), "track 1 500,800 700,700"), 1);
  Options->LoopRemoval = false;
  Undo();
  Settle();
  const std::size_t before = Copper().size();
  Point(500, 800);
  Point(500, 600);
  Point(900, 500);
  RunOneAct(280, 1);
  // Two new tracks, and one more because the old one is cut in two at 500,800. With loop removal
  // off nothing goes.
  EXPECT_EQ(Copper().size(), before + 3);
}

TEST_F(ManualRouting, LockedCopperStaysBesideANewWay) {
  Route(first, 300, 500, 300, 800);
  // Only the middle piece is locked, so the unlocked one from 900,800 down to U2 still goes with
  // the loop.
  LockPrimitive(Route(first, 300, 800, 900, 800));
  Route(first, 900, 800, 900, 500);
  MarkConnectionRouted(first, 4);
  RefreshCommand();
  Point(500, 800);  // on the locked track, which becomes two
  Point(500, 600);
  Point(900, 500);
  RunOneAct(280, 1);
  EXPECT_EQ(Copper(), (Texts{"track 1 300,500 300,800", "track 1 300,800 500,800", "track 1 500,600 500,800",
                             "track 1 500,600 900,500", "track 1 500,800 900,800"}));
  int locked = 0;
  ForEachTrack([&](Track* track) {
    locked += IsLocked(track);
    EXPECT_EQ(track->Connection, first);
  });
  EXPECT_EQ(locked, 2);
}

TEST_F(ManualRouting, AnotherPadCanBecomeTheTarget) {
  // Lets a way that ends on a different pad of the net take its connection there: U1 to U2 turns
  // into U1 to U3.
  Options->DynamicReconnect = true;
  Point(500, 500);  // from U1, meant for U2
  Point(600, 900);
  Point(1500, 900);
  Point(1500, 500);  // U3
  RunOneAct(280, 1);
  EXPECT_TRUE(IsConnectionRouted(first));
  EXPECT_EQ(GetConnectionRealPadB(first), pads[3]);
  EXPECT_EQ(CountList(net->Connections), 2) << "U2 is joined with U3 still";
  Undo();
  Settle();
  // Without the second connection U2 would be alone.
  RemoveConnection(second);
  RefreshCommand();
  Point(500, 500);
  Point(600, 900);
  Point(1500, 900);
  Point(1500, 500);
  RunOneAct(280, 1);
  // Only U1 to U2 was left. Moved to U3 it would leave U2 without any, so another one is added.
  EXPECT_EQ(CountList(net->Connections), 2);
  EXPECT_EQ(net->Topology, ManualTopology);
}

TEST_F(ManualRouting, AnotherWayBetweenJoinedPadsNeedsNoConnection) {
  Options->DynamicReconnect = true;
  Pad *const far = PlacePad(Mil(300), Mil(700)), *const a = PlacePad(Mil(300), Mil(900)),
             *const b = PlacePad(Mil(900), Mil(900)), *const c = PlacePad(Mil(1500), Mil(900));
  Net* const ring = PlaceNet("B", {far, a, b, c});
  // One track from a to c runs across b at 900,900, so only the connection from far to a is still
  // open.
  SetNet(PlaceTrack(a->X, a->Y, c->X, c->Y), ring);
  FollowAllCopper();
  RefreshCommand();
  Point(300, 850);  // from the second pad, meant for the first one
  Point(300, 1000);
  Point(1500, 1000);
  Point(1500, 900);
  RunOneAct(280, 1);
  // The way ends at c, which a is joined with already. Were the connection moved there, far would
  // lose its only one, so all three stay as they are.
  EXPECT_EQ(CountList(ring->Connections), 3);
  EXPECT_FALSE(IsConnectionRouted(FindParallelConnection(ring->Connections, far, a)));
}

TEST_F(ManualRouting, ATrackOnTheOtherSideEndsInAVia) {
  SetPadLayer(pads[2], BottomLayer);
  ReaddPad(pads[2]);
  RefreshCommand();
  Point(500, 500);
  Point(900, 500);
  RunOneAct(280, 1);
  EXPECT_EQ(Copper(), (Texts{"track 1 300,500 900,500", "via 900,500"}));
  EXPECT_TRUE(IsConnectionRouted(first));
}

}  // namespace
}  // namespace kdx
