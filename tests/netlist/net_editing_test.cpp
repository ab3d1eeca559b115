// net_editing_test.cpp: editing the netlist on the board, as a person does it.
#include "netlist/net_editing.h"

#include <gtest/gtest.h>

#include "boarddb/connection.h"
#include "boarddb/flags.h"
#include "boarddb/lookups.h"
#include "boarddb/recorders.h"
#include "netlist/follow_copper.h"
#include "netlist/leaving_nets.h"
#include "netlist/plane_connections.h"
#include "platform/dialog.h"
#include "support/editing.h"

namespace kdx {
namespace {

// U1 to U4 in a row, 400 mil apart, one pad each; U1 to U3 are the net A, U4 has none.
struct NetEditing : Editing {
  Pad* pads[5] = {};
  Net* a = nullptr;

  void SetUp() override {
    Editing::SetUp();
    for (int i = 1; i <= 4; ++i) {
      Component* part = PlaceComponent(Mil(400 * i - 100), Mil(500), 1);
      NameComponent(part, "U" + std::to_string(i));
      pads[i] = part->Pads;
      SetPadName(pads[i], "1");
    }
    a = PlaceNet("A", {pads[1], pads[2], pads[3]});
    RefreshCommand();
  }
  // Must place the pads as SetUp does: 300, 700, 1100 and 1500 mil.
  void PointAtPad(int number) { Point(400 * number - 100, 500); }
  static void Answer(const char* net) {
    ScriptDialog("ENTER_UNIT", [net](Dialog& dialog) {
      dialog.Type(101, net);
      dialog.Click(ButtonOk);
    });
  }
  static void Cancel() { ScriptDialog("ENTER_UNIT", ButtonCancel); }

  // Such as "U1-1:U2-1", each connection and all of them in alphabetical order.
  static std::string Joined(Net* net) {
    std::vector<std::string> found;
    for (Connection* c = net->Connections; c; AdvanceConnection(c)) {
      // The smaller name goes first and the list is sorted below, so neither the direction of a
      // connection nor its place in the net's list matters to a test.
      const std::string one = FormatNodeName(c->NodeA), other = FormatNodeName(c->NodeB);
      found.push_back(std::min(one, other) + ":" + std::max(one, other));
    }
    std::sort(found.begin(), found.end());
    std::string all;
    for (const std::string& text : found) all += (all.empty() ? "" : " ") + text;
    return all;
  }
};

TEST_F(NetEditing, LongNamesThatBeginAlikeAreTwoNets) {
  const auto question = [](int answer, const char* asks) {
    ScriptDialog("YES_NO", [=](Dialog& dialog) {
      EXPECT_NE(dialog.GetText(101).find(asks), std::string::npos) << dialog.GetText(101);
      dialog.End(answer);
    });
  };
  // Escape ends the picking of pads and the cancel ends the asking for nets. Questions that the
  // name will raise must be scripted before the call, as they come up during it.
  const auto addNode = [&](const char* name, int pad) {
    Answer(name);
    PointAtPad(pad);
    Key(KeyEscape);
    Cancel();
    RunCommand(3, 0);
  };
  question(ButtonYes, "create a new net");
  addNode("USB_DIFFERENTIAL_PAIR_P", 1);
  // Names are cut to 20 characters, so both of these become USB_DIFFERENTIAL_PAI. The user is
  // asked whether the net there already is meant, and a No leads on to a second net that is shown
  // under the same name.
  question(ButtonNo, "Is \"USB_DIFFERENTIAL_PAI\" meant?");
  question(ButtonYes, "create a new net");
  addNode("USB_DIFFERENTIAL_PAIR_N", 4);
  Net* const p = GetNetOnBoard(pads[1]);
  Net* const n = GetNetOnBoard(pads[4]);
  EXPECT_EQ(p->Name, "USB_DIFFERENTIAL_PAI");
  ASSERT_NE(n, p);
  // No question is scripted this time: the name as typed in full leads straight to the net made
  // for it.
  addNode("USB_DIFFERENTIAL_PAIR_N", 2);
  EXPECT_EQ(GetNetOnBoard(pads[2]), n);
  Answer("USB_DIFFERENTIAL_PAIR_P");  // as a new one
  question(ButtonYes, "Is \"USB_DIFFERENTIAL_PAI\" meant?");
  ScriptDialog("OK_STOP", ButtonOk);
  Cancel();
  RunCommand(2, 0);
  question(ButtonYes, "Is \"A\" meant?");
  addNode("a", 2);
  EXPECT_EQ(GetNetOnBoard(pads[2]), a);
}

TEST_F(NetEditing, NetsAreAddedOnce) {
  Answer("A");
  ScriptDialog("OK_STOP", ButtonOk);
  Answer("NEW");
  Cancel();
  RunOneAct(2);
  EXPECT_TRUE(FindNetByName("NEW"));
  EXPECT_EQ(CountList(FirstNet()), 2);
}

TEST_F(NetEditing, APadJoinsOneNetAtATime) {
  PlacePad(Mil(1000), Mil(1000));
  RefreshCommand();
  Answer("A");
  PointAtPad(4);
  PointAtPad(2);      // is on it
  Point(1000, 1000);  // a free pad
  ScriptDialog("OK_STOP", ButtonOk);
  Key(KeyEscape);
  Cancel();
  RunOneAct(3, 0);
  // U4 is joined with U3, the nearest pad at 400 mil. The pad that was on the net already and the
  // free one change nothing.
  EXPECT_EQ(Joined(a), "U1-1:U2-1 U2-1:U3-1 U3-1:U4-1");
  Net* b = PlaceNet("B", {});
  // The pad leaves A before it joins B, and A closes the gap by joining U1 with U3. B has a single
  // pad now and so no connection.
  AddPadToNet(b, pads[2], pads[2]->Owner);
  EXPECT_EQ(Joined(a), "U1-1:U3-1 U3-1:U4-1");
  EXPECT_EQ(Joined(b), "");
  AddPadToNet(b, pads[1], pads[1]->Owner);
  EXPECT_EQ(Joined(b), "U1-1:U2-1");
  EXPECT_EQ(CountList(b->Nodes), 2);
}

TEST_F(NetEditing, HiddenLinesStayHiddenWhenAPinLeaves) {
  AddPadToNet(a, pads[4], pads[4]->Owner);
  HideNetConnections(a);
  BeginUndoGroup("Delete");
  RemoveComponentFromNets(pads[2]->Owner);
  // The line that closes the gap is new, but it takes the place of hidden ones and so is hidden as
  // well.
  EXPECT_EQ(Joined(a), "U1-1:U3-1 U3-1:U4-1");
  EXPECT_FALSE(AreNetConnectionsShown(a));
  RemovePadFromNet(FindNodeOfPad(pads[3]));
  EXPECT_EQ(Joined(a), "U1-1:U4-1");
  EXPECT_FALSE(AreNetConnectionsShown(a));
}

// Whether or not the routed ones are stored as shown. Lines that were hidden stay so.
TEST_F(NetEditing, ALineThatOpensBecauseAPartHasGoneIsSeen) {
  // Two tracks, 325 to 675 and 725 to 1075. They stop 25 mil short of the pad centres, so each
  // pair of pads is joined only through the pads' own copper, and without U2 a gap opens between
  // 675 and 725.
  for (int x = 300; x < 1100; x += 400) SetNet(PlaceTrack(Mil(x + 25), Mil(500), Mil(x + 375), Mil(500)), a);
  AddPadToNet(a, pads[4], pads[4]->Owner);
  FollowAllCopper();
  const auto lines = [&] {
    std::string seen, hidden;
    for (Connection* c = a->Connections; c; AdvanceConnection(c))
      if (!IsConnectionRouted(c))
        (IsConnectionShown(c) ? seen : hidden) += FormatNodeName(c->NodeA) + ":" + FormatNodeName(c->NodeB) + " ";
    return seen + "hidden: " + hidden;
  };
  EXPECT_EQ(lines(), "U3-1:U4-1 hidden: ");
  HideNetConnections(a);
  for (const bool part : {true, false}) {
    BeginUndoGroup("Delete");
    if (part) {
      RemoveComponentFromNets(pads[2]->Owner);
      RemoveRecorded(pads[2]->Owner);
    } else {
      RemovePadFromNet(FindNodeOfPad(pads[2]));
    }
    CompleteUndoGroup();
    // U1 to U3 comes from routed connections, which nobody had hidden as lines, so it is shown
    // once it is open. U3 to U4 was an open line when the net was hidden and stays out of sight.
    EXPECT_EQ(lines(), "U1-1:U3-1 hidden: U3-1:U4-1 ");
    Undo();
    EXPECT_EQ(lines(), "hidden: U3-1:U4-1 ");
  }
}

TEST_F(NetEditing, ARoutedNetStaysWholeWithoutOneOfItsPads) {
  for (Connection* c = a->Connections; c; AdvanceConnection(c)) MarkConnectionRouted(c, 0);
  AddPadToNet(a, pads[4], pads[4]->Owner);
  EXPECT_EQ(CountList(a->Connections), 3);
  Track* track = PlaceTrack(Mil(300), Mil(500), Mil(700), Mil(500));
  SetNet(track, a);
  // Tells the track which connection it serves, so it goes when U2 leaves the net.
  SetTrackConnection(track, FindParallelConnection(a->Connections, pads[1], pads[2]));
  RefreshCommand();
  PointAtPad(2);
  RunOneAct(81);
  EXPECT_EQ(Copper().size(), 0u);
  EXPECT_EQ(Joined(a), "U1-1:U3-1 U3-1:U4-1");
  EXPECT_EQ(pads[2]->Net, nullptr);
}

// On boards of other programs copper does not know which connection it serves.
TEST_F(NetEditing, APinThatLeavesTakesTheWayToItAlong) {
  const auto lay = [&](int x1, int y1, int x2, int y2) { SetNet(PlaceTrack(Mil(x1), Mil(y1), Mil(x2), Mil(y2)), a); };
  lay(300, 500, 300, 800);
  lay(300, 800, 900, 800);
  lay(900, 800, 1100, 800);
  lay(1100, 800, 1100, 500);
  lay(900, 800, 900, 600);  // from there to the pin in the middle
  lay(900, 600, 700, 500);
  RefreshCommand();
  PointAtPad(2);
  RunOneAct(81);
  // The two tracks from 900,800 to U2 served only that pin and go. The four others still lead from
  // U1 to U3, so the new connection between these is routed from the start.
  EXPECT_EQ(Copper(), (std::vector<std::string>{"track 1 1100,500 1100,800", "track 1 300,500 300,800",
                                                "track 1 300,800 900,800", "track 1 900,800 1100,800"}));
  EXPECT_EQ(Joined(a), "U1-1:U3-1");
  EXPECT_TRUE(IsConnectionRouted(a->Connections));
}

TEST_F(NetEditing, ADeletedConnectionLeavesMarksUntilTheNetIsWholeAgain) {
  Point(500, 500);
  RunOneAct(72);
  EXPECT_EQ(Joined(a), "U2-1:U3-1");
  EXPECT_EQ(a->Topology, ManualTopology);
  // Just one of the two is marked, no matter which: U1 is cut off from U2 and U3, and a single
  // mark shows the break.
  EXPECT_TRUE(IsPrimitiveInError(pads[1]) != IsPrimitiveInError(pads[3]));
  Answer("A");
  Cancel();
  ScriptDialog("OK_INFO", ButtonOk);
  Key(KeyEscape);
  RunOneAct(1, 0);
  EXPECT_EQ(CountList(a->Connections), 2);
  EXPECT_FALSE(IsPrimitiveInError(pads[1]) || IsPrimitiveInError(pads[3]));
}

TEST_F(NetEditing, ConnectionsAreAddedAndTakenUp) {
  Answer("A");
  Cancel();
  PointAtPad(1);
  PointAtPad(2);  // there already
  ScriptDialog("OK_STOP", ButtonOk);
  PointAtPad(4);  // not on the net
  ScriptDialog("OK_STOP", ButtonOk);
  PointAtPad(1);
  PointAtPad(3);
  RunCommand(1, 1);
  EXPECT_EQ(Joined(a), "U1-1:U2-1 U1-1:U3-1 U2-1:U3-1");
  Undo();
  Settle();
  EXPECT_EQ(Joined(a), "U1-1:U2-1 U2-1:U3-1");
  // Taken up near U1, and put down on nothing, then on U3: U2 stays its other end.
  Answer("A");
  Cancel();
  // 100 mil from U1 and 300 from U2 on their line, so the end at U1 is the one taken up. The
  // Escape puts it back. The second try would make U2 to U3 a second time and is refused, so the
  // net stays as it was.
  Point(400, 500);
  Key(KeyEscape);
  Point(400, 500);
  PointAtPad(3);
  ScriptDialog("OK_STOP", ButtonOk);  // joined already
  RunCommand(1, 1);
  EXPECT_EQ(Joined(a), "U1-1:U2-1 U2-1:U3-1");
  EXPECT_TRUE(AreNetConnectionsShown(a));
  ExpectFreshPicture();
}

TEST_F(NetEditing, APadIsOnThePlaneOfItsNet) {
  ConnectNetToPlaneCode(a, 1);
  AddPadToNet(a, pads[4], pads[4]->Owner);
  // A pad takes over the plane code of the net it joins, and loses it again when it leaves.
  EXPECT_EQ(pads[4]->PlaneConnection, 1);
  RemovePadFromNet(FindNodeOfPad(pads[4]));
  EXPECT_EQ(pads[4]->PlaneConnection, 0);
}

TEST_F(NetEditing, TwoPinsExchangeTheirNets) {
  Net* b = PlaceNet("B", {pads[4]});
  Connection* routed = nullptr;
  // U1 is at the end of the row and has one connection, so the last one found is the only one.
  ForEachConnectionOfPad(pads[1], [&](Connection* connection) { routed = connection; });
  const Pad *const from = GetConnectionPadA(routed), *const to = GetConnectionPadB(routed);
  Track* const track = PlaceTrack(from->X, from->Y, to->X, to->Y);
  SetNet(track, a);
  SetTrackConnection(track, routed);
  MarkConnectionRouted(routed, 0);
  RefreshCommand();
  PointAtPad(1);
  PointAtPad(4);
  RunOneAct(516, 1);
  EXPECT_FALSE(IsLinked(track)) << "it would join the nets";
  EXPECT_EQ(pads[1]->Net, b);
  // U4 has taken U1's place in A and is joined with U3, the nearest. U1 is now the only node of B.
  EXPECT_EQ(Joined(a), "U2-1:U3-1 U3-1:U4-1");
  EXPECT_EQ(FindNodeOfPad(pads[1]), FirstNetNode(b));
  // Both pins are on A, so there is nothing to exchange.
  EXPECT_FALSE(SwapPins(pads[2], pads[3]));
}

}  // namespace
}  // namespace kdx
