// unrouting_test.cpp: routed copper that turns back into connections, and nets on planes.
#include "netlist/unrouting.h"

#include <gtest/gtest.h>

#include "boarddb/connection.h"
#include "boarddb/flags.h"
#include "boarddb/recorders.h"
#include "boarddb/slots.h"
#include "netlist/netlist_start.h"
#include "netlist/plane_connections.h"
#include "platform/dialog.h"
#include "platform/dialog_scripts.h"
#include "support/board_image.h"
#include "support/boards.h"

namespace kdx {
namespace {

// Two parts of two pads each, joined by a routed net, with pour copper beside it.
struct Routed : testing::Test {
  // Members are built in the order of their declaration, so the board has to come first: the
  // parts, the net and the polygon below are placed on it.
  TestBoard test;
  Component* left = NameComponent(PlaceComponent(Mil(1000), Mil(1000), 2), "U1");
  Component* right = NameComponent(PlaceComponent(Mil(3000), Mil(1000), 2), "U2");
  Pad *const leftPad = left->Pads, *const rightPad = right->Pads;
  Net* net = PlaceNet("GND", {leftPad, rightPad, NextPad(rightPad)});
  // The net's list begins with the connection between the two pads of U2; the one from U1 to U2
  // follows it.
  Connection *const other = net->Connections, *const first = NextConnection(other);
  Polygon* polygon = PlacePolygon({Mil(500), Mil(500), Mil(800), Mil(800)}, TopLayer);

  // Gives copper to the net and to one connection. With a null connection it belongs to the net
  // alone, as the track of the pour does.
  template <typename Copper>
  Copper* For(Connection* connection, Copper* copper) {
    SetNet(copper, net);
    SetCopperConnection(copper, connection);
    return copper;
  }
  void TearDown() override { boardSlots = {}; }
  void SetUp() override {
    InitNetlist();
    For(first, PlaceTrack(Mil(1000), Mil(1000), Mil(2000), Mil(1000)));
    For(first, PlaceVia(Mil(2000), Mil(1000)));
    For(first, PlaceTrack(Mil(2000), Mil(1000), Mil(3000), Mil(1000), BottomLayer));
    For(other, PlaceTrack(Mil(3000), Mil(1000), Mil(3100), Mil(1000)));
    // This makes four tracks: two of the first connection, one of the other and this one of the
    // pour. The counts in the tests below start from there.
    For<Track>(nullptr, PlaceTrack(Mil(500), Mil(500), Mil(800), Mil(500)))->Polygon = polygon;
    // A free pad on the net that belongs to no connection.
    SetNet(PlacePad(Mil(2000), Mil(1500)), net);
    MarkConnectionRouted(first, 4);
    MarkConnectionRouted(other, 5);
  }

  // Undo brings the board back as it was, and Redo as it became.
  template <typename Work>
  void RunUndoable(Work work) {
    // The images are taken outside the undo group, around the work. The first comparison makes
    // sure that the work changed something, as Undo and Redo would otherwise pass without proving
    // anything. The board is left in its redone state, so a test can go on to check the result.
    const BoardImage before = TakeBoardImage();
    BeginUndoGroup("Test");
    work();
    CompleteUndoGroup();
    const BoardImage after = TakeBoardImage();
    EXPECT_NE(CompareBoards(before, after), "");
    Undo();
    EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "");
    Redo();
    EXPECT_EQ(CompareBoards(after, TakeBoardImage()), "");
  }

  static int Tracks() {
    int count = 0;
    ForEachTrack([&](Track*) { ++count; });
    return count;
  }
};

TEST_F(Routed, AConnectionLosesItsOwnCopperOnly) {
  HideConnection(first);
  RunUndoable([&] { UnrouteConnection(first); });
  // Four tracks less the two of the first connection; the via between them belongs to it as well.
  EXPECT_EQ(Tracks(), 2);
  EXPECT_FALSE(IsConnectionRouted(first));
  EXPECT_TRUE(IsConnectionRouted(other));
  // One that was begun only has an open end.
  MoveConnectionEndTo(Mil(1500), Mil(1000), TopLayer, net, first, true);
  // The first connection now ends at 1500 mils, halfway along its old route, and unrouting has to
  // bring it back to the pad of U1.
  RunUndoable([&] { UnrouteConnection(first); });
  EXPECT_EQ(GetConnectionPadA(first), leftPad);
}

TEST_F(Routed, LockedCopperStays) {
  Track* const locked = For(first, PlaceTrack(Mil(2000), Mil(1000), Mil(2000), Mil(1100)));
  LockPrimitive(locked);
  // All three ways run on the same board, one after the other.
  const std::function<void()> ways[] = {[&] { UnrouteConnection(first); }, [&] { UnrouteNet(net); }, UnrouteAllCopper};
  for (const auto& unroute : ways) {
    RunUndoable(unroute);
    EXPECT_TRUE(IsLinked(locked)) << &unroute - ways;
    // RunUndoable ends with a Redo, so one more Undo gives the next way the same routed board.
    Undo();
  }
}

TEST_F(Routed, AViaThatAnotherRouteNeedsStaysWithIt) {
  // These two tracks meet the via from the top and from the bottom, so the other route needs it to
  // change layers there.
  For(other, PlaceTrack(Mil(2000), Mil(1000), Mil(2000), Mil(1200)));
  For(other, PlaceTrack(Mil(2000), Mil(1000), Mil(2000), Mil(800), BottomLayer));
  RunUndoable([&] { UnrouteConnection(first); });
  std::vector<Connection*> owners;
  ForEachVia([&](Via* via) { owners.push_back(via->Connection); });
  // Comparing the whole list also proves that just one via is left, and that it has passed from
  // the first connection to the other.
  EXPECT_EQ(owners, std::vector<Connection*>{other});
}

TEST_F(Routed, WhatSharedTheCopperIsOpenAgain) {
  // Runs from U1 to the second pad of U2, so it relies on the copper of both connections without
  // owning any. When the first one loses its tracks, this one must become open, and visible again
  // although it was hidden.
  Connection* shared = NewConnection();  // over the copper of the first one
  SetConnectionNodeA(shared, FindNodeOfPad(leftPad));
  SetConnectionNodeB(shared, FindNodeOfPad(NextPad(rightPad)));
  AddConnection(shared);
  MarkConnectionRouted(shared, 4);
  HideConnection(shared);
  // Everything on the net is selected beforehand, to show that a selection does not hide copper
  // from the search for what is still joined.
  ForEachPrimitiveOfNet(net, [](PrimitiveHeader* copper) { SelectPrimitive(copper); });
  RunUndoable([&] { UnrouteConnection(first); });
  EXPECT_TRUE(!IsConnectionRouted(shared) && IsConnectionShown(shared));
  EXPECT_TRUE(IsConnectionRouted(other)) << "selected copper joins, too";
}

TEST_F(Routed, ANetKeepsItsPourAndItsNodes) {
  RunUndoable([&] { UnrouteNet(net); });
  // Only the pour's track is left, as it belongs to the polygon and not to a route.
  EXPECT_EQ(Tracks(), 1);
  EXPECT_EQ(FirstLayerPad(MultiLayer), nullptr) << "free pads go as well";
  EXPECT_FALSE(IsConnectionRouted(first) || IsConnectionRouted(other));
}

TEST_F(Routed, AComponentLosesWhatEndsAtIt) {
  RunUndoable([&] { UnrouteComponentConnections(left); });
  // Only the first connection ends at U1, so its two tracks go and the one between the pads of U2
  // stays.
  EXPECT_EQ(Tracks(), 2);
  EXPECT_TRUE(IsConnectionRouted(other));
}

TEST_F(Routed, WhatAPlaneJoinsStaysRouted) {
  SetPadLayer(rightPad, TopLayer);  // reaches the plane through a fan-out
  for (Pad* pad : {leftPad, rightPad, NextPad(rightPad)}) SetPadPlaneConnection(pad, 1);
  Connection* joined = NewConnection();
  SetConnectionNodeA(joined, FindNodeOfPad(leftPad));
  // Both ends of this connection are pads that meet the plane without copper on the surface. The
  // first and the other connection both end at rightPad, which loses its fan-out, so they become
  // open while this one stays routed.
  SetConnectionNodeB(joined, FindNodeOfPad(NextPad(rightPad)));
  AddConnection(joined);
  RunUndoable(UnrouteAllCopper);
  EXPECT_EQ(Tracks(), 1);
  EXPECT_EQ(rightPad->PlaneConnection, 3);
  EXPECT_TRUE(IsConnectionRouted(joined));
  EXPECT_FALSE(IsConnectionRouted(first) || IsConnectionRouted(other));
}

TEST_F(Routed, APlaneRoutesWhatHasNoCopper) {
  // Opens one connection for the plane to route; the other keeps its track, so that the two cases
  // can be compared.
  UnrouteConnection(first);
  const auto connect = [&](int code) {
    // The code is captured by value because it is gone by the time the returned function runs.
    return [=, this] {
      const UndoRecordingScope recording;
      // The old layer and style must be read before the change, since the records below take both
      // old and new values.
      const int layer = GetNetPlaneLayer(net), style = GetNetPlaneStyle(net);
      code ? ConnectNetToPlaneCode(net, code) : DisconnectNetFromPlane(net);
      RecordPlaneStyleChange(RecordKind::Net, net, GetNetPlaneStyle(net), style);
      RecordLayerChange(RecordKind::Net, net, GetNetPlaneLayer(net), layer);
    };
  };
  RunUndoable(connect(5));
  EXPECT_EQ(leftPad->PlaneConnection, 5);
  // Code 5 is the second plane with style 2. In the split test below, the first plane with style 1
  // gives code 1.
  EXPECT_EQ(net->PlaneLayer, FirstPlaneLayer + 1);
  EXPECT_EQ(net->PlaneStyle, 2);
  EXPECT_TRUE(IsConnectionRouted(first));
  EXPECT_EQ(GetConnectionRoutedBy(other), 5) << "has copper of its own";
  RunUndoable(connect(0));
  EXPECT_EQ(leftPad->PlaneConnection, 0);
  EXPECT_EQ(net->PlaneLayer, MultiLayer);
  EXPECT_FALSE(IsConnectionRouted(first));
  // Leaving the plane opens only what had no copper of its own.
  EXPECT_TRUE(IsConnectionRouted(other));
}

TEST_F(Routed, ASplitOfAnotherNetKeepsAPadOffItsPlane) {
  UnrouteConnection(first);
  // The split spans 2900 to 3050 mils, so it covers the pad at 3000 but not its neighbour at 3100.
  // U1 at 1000 is far away from it.
  Polygon* split = PlacePolygon({Mil(2900), Mil(900), Mil(3050), Mil(1100)}, FirstPlaneLayer);
  SetNet(split, PlaceNet("VCC", {}));
  net->PlaneLayer = FirstPlaneLayer;
  net->PlaneStyle = 1;
  ScriptDialog("OK_STOP", ButtonOk);  // says so
  ConnectNetToPlane(net);
  EXPECT_EQ(leftPad->PlaneConnection, 1);
  int joined = 0;
  for (Pad* pad : {rightPad, NextPad(rightPad)}) joined += pad->PlaneConnection != 0;
  // One of the two pads of U2 joins the plane and the other is kept off.
  EXPECT_EQ(joined, 1);
}

}  // namespace
}  // namespace kdx
