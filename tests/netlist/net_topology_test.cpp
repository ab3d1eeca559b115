// net_topology_test.cpp: which pads are joined under each topology.
#include "netlist/net_topology.h"

#include <gtest/gtest.h>

#include <random>

#include "boarddb/connection.h"
#include "boarddb/track.h"
#include "boarddb/undo.h"
#include "netlist/nearest_points.h"
#include "support/board_image.h"
#include "support/boards.h"

namespace kdx {
namespace {

// Checks which pads are joined under each topology, what becomes of routed and hidden connections,
// and whether the search for the nearest point agrees with a plain search. NetOf places lettered
// pads and makes a net of them, OrderNetConnections or its counterpart for placers then joins them
// anew, and Joined turns the result into sorted text. The order in which pads are placed matters,
// since some topologies follow it.
struct Topology : testing::Test {
  TestBoard test;
  Component* part = PlaceComponent(Mil(1000), Mil(1000), 0);

  // Pads named A, B, … in the order of the file: lists hold it in reverse.
  Net* NetOf(const std::vector<WorldPoint>& places, int topology) {
    std::vector<Pad*> pads;
    for (const WorldPoint& place : places) {
      pads.push_back(PlacePad(Mil(1000 + place.X), Mil(1000 + place.Y), part));
      SetPadName(pads.back(), std::string(1, char('A' + pads.size() - 1)));
    }
    Net* net = PlaceNet("N", pads);
    // This leaves the connections of PlaceNet as they are, a chain in the order of the pads. A
    // test has to order the net before its topology shows, and the manual case still finds AB BC
    // CD DE afterwards.
    SetNetTopology(net, topology);
    return net;
  }

  static NetNode* NodeOf(Net* net, char name) {
    NetNode* node = net->Nodes;
    while (node && node->Pad->Name[0] != name) AdvanceNode(node);
    // Null when no pad has the name. The cases use 0 as a name to ask for no start or no end.
    return node;
  }

  // Such as "AB BC", each connection and all of them in alphabetical order.
  static std::string Joined(Net* net) {
    std::vector<std::string> found;
    for (Connection* c = net->Connections; c; AdvanceConnection(c)) {
      std::string text = c->NodeA->Pad->Name + c->NodeB->Pad->Name;
      std::sort(text.begin(), text.end());
      found.push_back(text);
    }
    std::sort(found.begin(), found.end());
    std::string all;
    for (const std::string& text : found) all += (all.empty() ? "" : " ") + text;
    return all;
  }
};

TEST_F(Topology, JoinsThePadsAsItsCodeSays) {
  struct Case {
    int topology;
    char start, end;
    const char* joined;
  };
  // A and D lie at the left, C and B at the right; E is far above D.
  const std::vector<WorldPoint> places = {{0, 0}, {500, 0}, {400, 0}, {0, 100}, {0, 900}};
  // The shortest tree takes AD and BC at 100, AC at 400 and DE at 800. The daisy chain from C to A
  // keeps the order of the file in between: C, B, D, E, A. The minimum chain from E goes to the
  // nearest pad left: D, A, C, B. A star without a start has E at its centre, the pad placed last.
  for (const Case& test : std::vector<Case>{
           {ShortestTopology, 0, 0, "AC AD BC DE"},
           {DaisyChainTopology, 0, 0, "AB BC CD DE"},
           {DaisyChainTopology, 'C', 'A', "AE BC BD DE"},
           {MinimumDaisyChainTopology, 'E', 0, "AC AD BC DE"},
           {MinimumDaisyChainTopology, 'B', 0, "AC AD BC DE"},
           {StartEndDaisyChainTopology, 'D', 'C', "AB AD BE CE"},
           {StartEndDaisyChainTopology, 0, 0, "AB BC CD DE"},
           {StarPointTopology, 'C', 0, "AC BC CD CE"},
           {StarPointTopology, 0, 0, "AE BE CE DE"},
           {ManualTopology, 'C', 0, "AB BC CD DE"},
       }) {
    Net* net = NetOf(places, test.topology);
    SetNetStartNode(net, NodeOf(net, test.start));
    SetNetEndNode(net, NodeOf(net, test.end));
    OrderNetConnections(net);
    EXPECT_EQ(Joined(net), test.joined) << "topology " << test.topology << " from " << test.start << " to " << test.end;
    // Two pads leave no choice, so every topology here must give one connection and no second one
    // back.
    for (int topology : {ShortestTopology, DaisyChainTopology, StartEndDaisyChainTopology, StarPointTopology}) {
      Net* two = NetOf({{0, 0}, {10, 0}}, topology);
      OrderNetConnections(two);
      EXPECT_EQ(Joined(two), "AB");
    }
  }
}

TEST_F(Topology, ABiasPrefersItsDirection) {
  // Of two ways to A: 400 along X count 100 under a bias to X, 200 along Y count 150.
  Net* net = NetOf({{0, 0}, {400, 0}, {400, 200}, {0, 200}}, XBiasTopology);
  OrderNetConnections(net);
  EXPECT_EQ(Joined(net), "AB AD CD");
  // Now X counts three quarters and Y one quarter. AD and BC cost 50 each and come first, then one
  // way along X for 300 joins the two pairs.
  SetNetTopology(net, YBiasTopology);
  OrderNetConnections(net);
  EXPECT_EQ(Joined(net), "AB AD BC");
}

TEST_F(Topology, PadsThatTouchAreNoRouteToAPlacer) {
  Net* net = NetOf({{0, 0}, {500, 0}, {400, 0}, {0, 100}}, ShortestTopology);
  HideConnection(net->Connections);
  SetConnectionFlag(net->Connections, RoutedFlag, true);
  Track* const track = PlaceTrack(0, 0, Mil(100), 0);
  SetTrackConnection(track, net->Connections);
  OrderConnectionsOfPlacedNet(net);
  EXPECT_EQ(Joined(net), "AB BC CD");
  // The connection keeps its routed flag but has no copper any more, as with pads that merely
  // touch. The net may then be ordered anew, and the shortest tree appears.
  SetTrackConnection(track, nullptr);
  OrderConnectionsOfPlacedNet(net);
  EXPECT_EQ(Joined(net), "AC AD BC");
  EXPECT_TRUE(AreNetConnectionsShown(net)) << "that of a routed connection is no hidden line";
}

TEST_F(Topology, RoutedNetsStayAndUndoBringsEverythingBack) {
  Net* net = NetOf({{0, 0}, {500, 0}, {400, 0}, {0, 100}}, StarPointTopology);
  Connection* routed = net->Connections;
  SetConnectionFlag(routed, RoutedFlag, true);
  OrderNetConnections(net);
  EXPECT_EQ(Joined(net), "AB BC CD");
  SetConnectionFlag(routed, RoutedFlag, false);
  for (Connection* c = net->Connections; c; AdvanceConnection(c)) HideConnection(c);
  // One connection now ends on an open point in mid-board. Ordering has to take that end away, and
  // Undo has to bring it back.
  MoveConnectionEndTo(Mil(1200), Mil(1200), TopLayer, net, routed, true);
  const BoardImage before = TakeBoardImage();
  BeginUndoGroup("Optimize");
  OrderNetConnections(net);
  EXPECT_EQ(Joined(net), "AD BD CD");
  EXPECT_EQ(CountList(net->Nodes), 4);
  EXPECT_EQ(FirstLayerPad(TopLayer), nullptr) << "the open end has gone";
  // All the old connections were hidden, and the new ones take that over.
  EXPECT_FALSE(AreNetConnectionsShown(net));
  const BoardImage after = TakeBoardImage();
  Undo();
  EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "");
  Redo();
  EXPECT_EQ(CompareBoards(after, TakeBoardImage()), "");
  RemoveNode(NodeOf(net, 'A'));
  RemoveNode(NodeOf(net, 'B'));
  RemoveNode(NodeOf(net, 'C'));
  OrderNetConnections(net);
  EXPECT_EQ(Joined(net), "") << "nothing to join";
}

TEST(NearestPoints, FindsWhatLookingAtAllPointsFinds) {
  std::mt19937 random(5);
  const auto below = [&](int limit) { return int(random() % limit); };
  std::vector<WorldPoint> points;
  // There are 108 places for 300 points, so many points share a place and the rank has to decide
  // between them.
  for (int i = 0; i < 300; ++i) points.push_back({below(12) * 10, below(9) * 10});
  std::vector<int> ranks(points.size(), -1);
  NearestPoints nearest(points);
  const auto distance = [](std::int64_t dx, std::int64_t dy) { return 3 * dx / 4 + dy / 4; };
  for (int step = 0; step < 3000; ++step) {
    const int point = below(300);
    if (ranks[point] >= 0) {
      nearest.Remove(point);
      ranks[point] = -1;
    } else {
      // The step is the rank. It grows with each addition, so no two points have the same one.
      nearest.Add(point, ranks[point] = step);
    }
    const WorldPoint from{below(130), below(100)};
    int best = -1;
    std::pair<std::int64_t, int> bestKey;
    for (int i = 0; i < 300; ++i) {
      if (ranks[i] < 0) continue;
      // Pairs compare by distance first and by rank second, so of equally near points the one
      // added earliest wins.
      const std::pair key(distance(std::abs(from.X - points[i].X), std::abs(from.Y - points[i].Y)), ranks[i]);
      if (best >= 0 && key >= bestKey) continue;
      best = i;
      bestKey = key;
    }
    // Both searches have to give -1 while no point is in.
    ASSERT_EQ(nearest.Find(from, distance), best);
  }
}

}  // namespace
}  // namespace kdx
