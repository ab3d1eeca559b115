// net_commands.cpp: joining the pads of small and huge nets anew, editing them, unrouting, and the ECO log.
#include <unistd.h>

#include <string>

#include "boarddb/connection.h"
#include "boarddb/constructors.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/slots.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "netlist/eco_log.h"
#include "netlist/net_editing.h"
#include "netlist/net_topology.h"
#include "netlist/unrouting.h"
#include "support/bench_board.h"
#include "support/measure.h"

using namespace kdx;

namespace {

// All pads of the board on one net.
Net* MakeGroundNet() {
  while (Net* net = FirstNet()) RemoveNet(net);
  // The old nets are gone by now, so this is the only net of the board.
  Net* ground = NewNetAndAdd();
  // Only pads of components, since each node also takes the owner of its pad. A node has its pad
  // and component before it is linked.
  ForEachOwnedPad([&](Pad* pad) {
    SetNet(pad, ground);
    NetNode* node = NewNode();
    SetNodePad(node, pad);
    SetNodeComponent(node, pad->Owner);
    LinkNode(node);
  });
  return ground;
}

struct Figures {
  // unroute and optimize are about the whole board with its many nets, the other four about the
  // single net that takes their place.
  double unroute, optimize, order, pile, edit, log;
};

Figures Measure(double scale) {
  Board* board = MakeBenchBoard(scale);
  Figures figures{};
  BeginUndoGroup("Unroute All");
  // Timed once, because after the first run no copper is left to unroute.
  figures.unroute = SecondsOf(UnrouteAllCopper);
  figures.optimize = BestOf(3, [] { ForEachNet(OrderNetConnections); });

  Net* ground = MakeGroundNet();
  figures.order = BestOf(3, [&] { OrderNetConnections(ground); });
  // The pad is kept and not its node: each run removes the node, so the next has to look up the
  // one that adding the pad brought.
  Pad* pad = ground->Nodes->Pad;
  figures.edit = BestOf(3, [&] {
    RemovePadFromNet(FindNodeOfPad(pad));
    AddPadToNet(ground, pad, pad->Owner);
  });
  ForEachOwnedPad([](Pad* piled) {  // as a new netlist leaves them
    // Number 23 goes to 300 mil and 43 as well. All pads end on at most 20 points of one line, so
    // very many distances are zero.
    SetPadX(piled, Mil(100 * (piled->Number % 20)));
    SetPadY(piled, Mil(1000));
  });
  figures.pile = BestOf(3, [&] { OrderNetConnections(ground); });

  // The process number keeps two runs at the same time from sharing a log.
  const std::string name = "/tmp/bench_eco_" + std::to_string(getpid());
  // The names and the mark come before the first entry is logged. Only the .ECO file is deleted
  // below, as the board is never saved here.
  SetBoardFileName(name + ".pcb");
  SetEcoFileName(name + ".ECO");
  MarkBoardNamed();
  figures.log = SecondsOf([&] {
    // Follows the list of nodes from its head, one entry for each pad of the net.
    for (NetNode* node = ground->Nodes; node; AdvanceNode(node)) EcoLogAddNode(ground, node->Pad, node->Component);
  });
  DeleteFileIfExists(name + ".ECO");
  FreeBoard(board);
  return figures;
}

}  // namespace

int main() {
  const Figures one = Measure(1), two = Measure(2);
  bool kept = Report("Unrouting 100,000 tracks", one.unroute, "s", 0.5);
  kept &= Report("Optimizing 5,000 nets", one.optimize, "s", 0.2);
  kept &= Report("Ordering a net of 20,000 pads", one.order, "s", 0.2);
  kept &= Report("Ordering it with all parts on one place", one.pile, "s", 0.2);
  kept &= Report("A pad leaves it and comes back", one.edit, "s", 0.4);
  kept &= Report("Logging 20,000 nodes", one.log, "s", 0.5);
  kept &= Report("Unrouting, twice the board", two.unroute / one.unroute, "times", 3);
  // Both sizes have all their pads on one net, so the net doubles with the board.
  kept &= Report("Ordering, twice the board", two.order / one.order, "times", 2.3);
  return kept ? 0 : 1;
}
