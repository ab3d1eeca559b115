// nets_test.cpp: nets, nodes and connections, and how they find one another.
#include <gtest/gtest.h>

#include "boarddb/connection.h"
#include "boarddb/copies.h"
#include "boarddb/slots.h"
#include "support/boards.h"

namespace kdx {
namespace {

// Checks the links between nets, nodes, connections, pads and copper, and how they follow when one
// of them changes. The fixture lays a net over three pads, which gives two connections that meet
// at the second component. The tests change this net and count what the walks then find. Hooks in
// boardSlots count the netlist changes that are logged, so a test can also demand that an
// operation stays silent.
struct Nets : testing::Test {
  TestBoard test;
  Component* first = PlaceComponent(Mil(1000), Mil(1000), 2);
  Component* second = PlaceComponent(Mil(3000), Mil(1000), 2);
  Pad* free = PlacePad(Mil(2000), Mil(2000));
  Net* net = PlaceNet("GND", {first->Pads, second->Pads, free});
  Connection* last = FirstNetConnection(net);  // from the second component to the free pad
  int logged = 0;

  void SetUp() override {
    boardSlots.EcoLogAddNode = [this](auto...) { ++logged; };
    boardSlots.EcoLogDeletePin = [this](auto...) { ++logged; };
  }
  // The hooks hold this fixture's address and must not outlive it.
  void TearDown() override { boardSlots = {}; }
};

// Counts what a walk hands to its callback. The generic lambda takes a pointer to whatever kind of
// record the walk yields.
template <typename Walk, typename Of>
int CountOf(Walk walk, Of* of) {
  int count = 0;
  walk(of, [&](auto*) { ++count; });
  return count;
}

TEST_F(Nets, CopperAndConnectionsAreFoundFromWhatTheyBelongTo) {
  Track* track = PlaceTrack(0, 0, 9, 0);
  SetNet(track, net);
  SetTrackConnection(track, last);
  // The three pads and the track.
  EXPECT_EQ(CountOf(ForEachPrimitiveOfNet, net), 4);
  EXPECT_EQ(CountOf(ForEachPrimitiveOfConnection, last), 1);
  Track image = *track;
  image.Net = nullptr;
  image.Connection = nullptr;
  EXPECT_EQ(CountOf(ForEachPrimitiveOfNet, net), 4) << "a copy is not the track";
  RemoveTrack(track);
  EXPECT_EQ(CountOf(ForEachPrimitiveOfNet, net), 3);
  AddTrack(track);
  EXPECT_EQ(CountOf(ForEachPrimitiveOfConnection, last), 1);
  // The image names no net and no connection, so storing it takes the track out of both while it
  // stays on the board.
  StorePrimitive(track, image);
  EXPECT_EQ(CountOf(ForEachPrimitiveOfConnection, last), 0);
  EXPECT_TRUE(IsLinked(track));

  EXPECT_EQ(CountOf(ForEachConnectionOfPad, free), 1);
  // Converted by hand, because deducing the template argument does not apply the conversion to
  // Pad*.
  EXPECT_EQ(CountOf(ForEachConnectionOfPad, second->Pads.operator Pad*()), 2);
  EXPECT_EQ(CountOf(ForEachConnectionOfComponent, second), 2);
  UnlinkComponent(second);
  EXPECT_EQ(CountOf(ForEachPrimitiveOfNet, net), 2) << "without the pads of a part that is off the board";
  RemoveNet(net);
  EXPECT_EQ(FindNodeOfPad(free), nullptr);
  EXPECT_EQ(CountOf(ForEachConnectionOfComponent, first), 0);
}

TEST_F(Nets, DeletingTheCopperOfANetWhileWalkingIt) {
  for (int i = 1; i <= 50; ++i) SetNet(PlaceTrack(0, i, 9, i), net);
  int visited = 0;
  ForEachPrimitiveOfNet(net, [&](PrimitiveHeader* primitive) {
    ++visited;
    if (primitive->Kind != RecordKind::Track) return;
    // The neighbour may be the record that the walk would visit next. Of 50 tracks 25 are met, and
    // with the three pads that makes 28 visits.
    if (PrimitiveHeader* neighbour = primitive->OfNet.Next; neighbour && neighbour->Kind == RecordKind::Track)
      FreeTrack(static_cast<Track*>(neighbour));
    FreeTrack(static_cast<Track*>(primitive));
  });
  EXPECT_EQ(visited, 28);
  EXPECT_EQ(CountOf(ForEachPrimitiveOfNet, net), 3);
}

TEST_F(Nets, AnOpenEndMovesAlongAndGoesWhenTheConnectionIsRouted) {
  NetNode* node = last->NodeB;
  MoveConnectionEndTo(Mil(1500), Mil(1500), BottomLayer, net, last, false);
  Pad* proxy = GetConnectionPadB(last);
  ASSERT_TRUE(IsProxyPad(proxy));
  EXPECT_EQ(GetProxyPadNode(proxy), node);
  EXPECT_EQ(GetConnectionRealPadB(last), free);
  // The second move carries the same proxy pad along to the other layer. The net keeps four nodes,
  // its own three and the proxy's.
  MoveConnectionEndTo(Mil(1600), Mil(1500), TopLayer, net, last, false);
  EXPECT_EQ(GetConnectionPadB(last), proxy);
  EXPECT_EQ(FirstLayerPad(TopLayer), proxy);
  EXPECT_EQ(FirstLayerPad(BottomLayer), nullptr);
  EXPECT_EQ(CountList(FirstNetNode(net)), 4);
  SetConnectionFlag(last, RippedUpFlag, true);
  // Routing gives the end its former node back, takes the proxy off the board and clears the
  // ripped-up flag.
  MarkConnectionRouted(last, 5);
  EXPECT_EQ(last->NodeB, node);
  EXPECT_FALSE(IsLinked(proxy));
  EXPECT_EQ(CountList(FirstNetNode(net)), 3);
  EXPECT_TRUE(IsConnectionRouted(last) && !IsConnectionRippedUp(last));
  EXPECT_EQ(logged, 0) << "open ends are no change of the netlist";
  RemoveNode(node);
  // The node is out already, so the log must not count it again.
  RemoveNode(node);
  EXPECT_EQ(logged, 1);
}

TEST_F(Nets, ParkedConnectionsComeBackOnEveryWayOut) {
  Connection* other = NextConnection(last);
  {
    ParkedConnectionsScope parked;
    EXPECT_EQ(FirstNetConnection(net), nullptr);
    EXPECT_EQ(GetParkedConnections(), last);
    SetNet(free, nullptr);
    // The pad free lost its net just before, so at the end of the scope this connection stays out
    // and its neighbour alone returns.
    SwapConnectionNodes(last);  // now it starts at a pad without a net
  }
  EXPECT_EQ(FirstNetConnection(net), other);
  EXPECT_EQ(NextConnection(other), nullptr);
  EXPECT_FALSE(IsLinked(last));
}

TEST_F(Nets, ANodeIsTakenFromTheListThatItIsInWhateverItsPadNamesNow) {
  Net* empty = NewNetAndAdd();
  NetNode* node = FirstNetNode(net);
  SetNetStartNode(net, node);
  // The pad names another net while its node still hangs in the old list. Unlinking must go by the
  // list, and linking afterwards by the pad.
  SetNet(node->Pad, empty);
  UnlinkNode(node);
  EXPECT_EQ(CountList(FirstNetNode(net)), 2);
  EXPECT_EQ(GetNetStartNode(net), nullptr);
  LinkNode(node);
  EXPECT_EQ(FirstNetNode(empty), node);
  EXPECT_EQ(GetNetStartNode(net), nullptr) << "it is another net's now";
  EXPECT_EQ(logged, 0);
}

}  // namespace
}  // namespace kdx
