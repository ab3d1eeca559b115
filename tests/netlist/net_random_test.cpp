// net_random_test.cpp: edits the netlist at random: nets stay whole, and Undo and Redo lead through all states.
#include <gtest/gtest.h>

#include <map>
#include <random>
#include <set>

#include "boarddb/connection.h"
#include "boarddb/lookups.h"
#include "boarddb/recorders.h"
#include "boarddb/slots.h"
#include "clearance/planes.h"
#include "netlist/net_editing.h"
#include "netlist/net_parts.h"
#include "netlist/net_topology.h"
#include "netlist/netlist_load.h"
#include "netlist/netlist_start.h"
#include "netlist/plane_connections.h"
#include "netlist/unrouting.h"
#include "support/board_image.h"
#include "support/boards.h"

namespace kdx {
namespace {

// Edits a small board at random and checks that each net stays one connected whole. NetEditor
// builds the parts and nets, Act makes one recorded edit, and ExpectSound checks the result when
// the test calls it. One test pairs board images with undo groups and walks back and forth through
// them; the other reads a random netlist over an edited board. The draws come from one seeded
// generator, so the seed in a failure message repeats the run.
class NetEditor {
 public:
  explicit NetEditor(int seed) : random_(seed) {
    for (int i = 0; i < 6; ++i)
      SetComponentLayer(
          NameComponent(PlaceComponent(Mil(1000 * (i % 3)), Mil(1000 * (i / 3)), 4), "U" + std::to_string(i)),
          TopLayer);
    ForEachOwnedPad([&](Pad* pad) {
      // The number runs on over the parts, so no two pads share a name, and LoadNetlist can name a
      // pad without doubt.
      SetPadName(pad, std::to_string(pads_.size()));
      if (Below(4) == 0) pad->Layer = TopLayer;
      pads_.push_back(pad);
    });
    for (const char* name : {"A", "B", "C"}) nets_.push_back(PlaceNet(name, {}));
    // Half of the pads get a net, in the turn A, C, B for pads 0, 2, 4. The others stay free for
    // Act to add.
    for (std::size_t i = 0; i < pads_.size(); i += 2) AddPadToNet(nets_[i % 3], pads_[i], pads_[i]->Owner);
  }

  void Act() {
    const UndoRecordingScope recording;
    Net* const net = nets_[Below(3)];
    Pad* const pad = pads_[Below(pads_.size())];
    Connection* const connection = SomeConnection(net);
    switch (Below(12)) {
      case 0:
      case 1: return AddPadToNet(net, pad, pad->Owner);
      case 2: return RemovePadFromNet(FindNodeOfPad(pad));
      case 3: SwapPins(pad, pads_[Below(pads_.size())]); return;
      case 4: {
        const int topology = Below(8);
        // The record takes the new value and then the old one, so it must be made while the net
        // still holds its old topology.
        RecordTopologyChange(RecordKind::Net, net, topology, net->Topology);
        return SetNetTopology(net, topology);
      }
      case 5: return OrderNetConnections(net);
      case 6: return UnrouteConnection(connection);
      case 7: return UnrouteNet(net);
      case 8: return UnrouteAllCopper();
      case 9: {
        const int layer = net->PlaneLayer, style = net->PlaneStyle;
        // The factor keeps the nets on codes of their own: A asks for 1, B for 4 and C for 7.
        // ExpectSound counts on that.
        Below(2) ? ConnectNetToPlaneCode(net, 3 * (net->Name[0] - 'A') + 1) : DisconnectNetFromPlane(net);
        RecordPlaneStyleChange(RecordKind::Net, net, net->PlaneStyle, style);
        return RecordLayerChange(RecordKind::Net, net, net->PlaneLayer, layer);
      }
      default: return Route(connection);
    }
  }

  // Other nets, by number and by pins, over the ones that are there.
  void LoadNetlist() {
    NetlistFile file;
    file.Nets = {{"B", {}}, {"X", {}}, {"A", {}}, {"Y", {}}};
    std::map<const Net*, int> place;  // most pads stay together
    for (Pad* pad : pads_) {
      // The first pad of a net draws a target and the later ones find it here. Pads without a net
      // share the null key and so a target as well.
      const auto usual = place.try_emplace(GetNetOnBoard(pad), Below(4)).first;
      // A quarter of the pads leave their usual net. Of 0 to 4, the value 4 stands for no net, and
      // the pad is then left out of the file.
      const int net = Below(4) ? usual->second : Below(5);
      if (net < 4) file.Nets[net].Nodes.push_back(pad->Owner->Designator->Text + "-" + pad->Name);
    }
    ReadNetlist(file);
    const auto once = DescribeRoutes();
    ReadNetlist(file);
    EXPECT_EQ(DescribeRoutes(), once) << "the same netlist again";
    // Reading may have deleted nets, so the old pointers must not reach ExpectSound.
    nets_.clear();
    ForEachNet([this](Net* net) { nets_.push_back(net); });
  }
  static std::multiset<std::string> DescribeRoutes() {
    std::multiset<std::string> lines;
    ForEachTrack([&](Track* track) { lines.insert(GetNetName(track->Net) + (track->Connection ? " routed" : "")); });
    ForEachConnection([&](Connection* c) {
      // The set puts the two names in order, so a connection reads the same whichever end is A.
      // Two equal names leave one entry, which begin and rbegin both give.
      const std::set<std::string> ends = {FormatNodeName(c->NodeA), FormatNodeName(c->NodeB)};
      lines.insert(*ends.begin() + " to " + *ends.rbegin() + (IsConnectionRouted(c) ? " routed" : ""));
    });
    return lines;
  }

  // Every node is one of the net's own pads, and connections join all of them. No plane joins two nets.
  void ExpectSound() {
    std::map<int, Net*> ofPlane;
    for (Pad* pad : pads_) {
      const int plane = PlaneLayerOfCode(pad->PlaneConnection);
      if (!plane) continue;
      // The first pad met on a plane fixes the net for that plane. A pad without a net counts too,
      // and fails beside one that has a net.
      EXPECT_EQ(ofPlane.try_emplace(plane, GetNetOnBoard(pad)).first->second, GetNetOnBoard(pad)) << plane;
    }
    for (Net* net : nets_) {
      std::set<Pad*> pads;
      for (NetNode* node = net->Nodes; node; AdvanceNode(node)) {
        EXPECT_EQ(node->Pad->Net, net);
        EXPECT_TRUE(IsProxyPad(node->Pad) || pads.insert(node->Pad).second) << "twice on a net";
      }
      NetParts parts(net);
      // With no pads the loop does not run, so the first one is not read from an empty set.
      for (Pad* pad : pads) EXPECT_EQ(parts.Of(pad), parts.Of(*pads.begin())) << net->Name << " is apart";
      for (Connection* c = net->Connections; c; AdvanceConnection(c)) {
        EXPECT_TRUE(pads.contains(GetConnectionRealPadA(c)) && pads.contains(GetConnectionRealPadB(c)));
        EXPECT_EQ(GetConnectionNet(c), net);
      }
    }
  }

 private:
  int Below(std::size_t limit) { return static_cast<int>(random_() % limit); }
  Connection* SomeConnection(Net* net) {
    Connection* connection = net->Connections;
    for (int i = Below(4); i > 0 && NextConnection(connection); --i) AdvanceConnection(connection);
    return connection;
  }
  void Route(Connection* connection) {
    if (!connection || IsConnectionRouted(connection)) return;
    const Pad *a = GetConnectionPadA(connection), *b = GetConnectionPadB(connection);
    const bool whole = Below(2);
    // An unfinished route stops 50 mil past the middle: between 1000 and 2000 that is 1550.
    const Length x = whole ? b->X : (a->X + b->X) / 2 + Mil(50);
    Track* track = PlaceTrack(a->X, a->Y, x, b->Y + Mil(1));
    if (!track) return;
    SetNet(track, GetConnectionNet(connection));
    SetTrackConnection(track, connection);
    RecordCreated(RecordKind::Track, track);
    if (whole) return SetConnectionRouted(connection, 3);
    const bool wasOpen = IsProxyPad(a);
    // An end that lies open already stays where it is, and the new track is kept all the same.
    if (wasOpen) return;
    MoveConnectionEndTo(x, b->Y, TopLayer, GetConnectionNet(connection), connection, true);
    // Recorded after the move, because the node and the pad read here are the new ones.
    RecordConnectionEndLinked(connection, connection->NodeA, GetConnectionPadA(connection), true);
  }

  std::mt19937 random_;
  std::vector<Pad*> pads_;
  std::vector<Net*> nets_;
};

struct NetRandom : testing::Test {
  void SetUp() override { InitNetlist(); }
  void TearDown() override { boardSlots = {}; }
};

TEST_F(NetRandom, NetsStayWholeAndUndoLeadsBack) {
  for (int seed = 0; seed < 20 && !testing::Test::HasFailure(); ++seed) {
    TestBoard test;
    NetEditor editor(seed);
    // Building the board must not count as a step, so that the first image belongs to an empty
    // stack.
    ClearUndoStack();
    std::vector<BoardImage> states{TakeBoardImage()};
    const UndoGroup* last = nullptr;
    for (int step = 0; step < 25; ++step) {
      BeginUndoGroup("Step");
      editor.Act();
      CompleteUndoGroup();
      editor.ExpectSound();
      const UndoGroup* const newest = FirstWithChanges(GetUndoGroups());
      // A step that left no new group gets no Undo of its own. Its image replaces the one before,
      // which keeps one image more than there are groups: 25 steps, 3 of them empty, give 23
      // images.
      if (newest == last) states.pop_back();
      states.push_back(TakeBoardImage());
      last = newest;
      ASSERT_FALSE(HasFailure()) << "seed " << seed << ", step " << step;
    }
    // The condition lowers i before the body runs. With 23 images it goes from 21 down to 0, which
    // makes 22 calls of Undo.
    for (std::size_t i = states.size() - 1; i-- > 0;) {
      Undo();
      ASSERT_EQ(CompareBoards(states[i], TakeBoardImage()), "") << "seed " << seed << ", Undo to " << i;
    }
    for (std::size_t i = 1; i < states.size(); ++i) {
      Redo();
      ASSERT_EQ(CompareBoards(states[i], TakeBoardImage()), "") << "seed " << seed << ", Redo to " << i;
    }
  }
}

TEST_F(NetRandom, AnyNetlistOverAnyBoardLeavesWholeNets) {
  for (int seed = 0; seed < 40 && !testing::Test::HasFailure(); ++seed) {
    TestBoard test;
    NetEditor editor(seed);
    for (int step = 0; step < 12; ++step) editor.Act();
    editor.LoadNetlist();
    editor.ExpectSound();
    EXPECT_FALSE(HasFailure()) << "seed " << seed;
  }
}

}  // namespace
}  // namespace kdx
