// own_nets.cpp: traces the copper of every net.
#include "netlist/own_nets.h"

#include <map>

#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/walks.h"
#include "common/progress.h"
#include "netlist/joined_copper.h"

namespace kdx {

// Sorts the pads of each net into the parts that copper and planes join, by way of JoinedCopper,
// and reports a net whose pads fall into more than one part; an abort keeps what was found so far.
std::vector<OpenNet> FindOpenNets() {
  std::vector<OpenNet> open;
  ForEachNet([&](Net* net) {
    if (OperationAborted) return;
    const StopAtEnd end;  // of this net
    PumpMessages();
    CopperPieces pads;
    for (NetNode* node = net->Nodes; node; AdvanceNode(node))
      if (node->Pad && !IsProxyPad(node->Pad)) pads.emplace_back(node->Pad);
    if (pads.size() < 2) return;
    JoinedCopper copper(net);
    copper.Separate(pads);
    std::map<int, Pad*> parts;
    OpenNet found{net, {}};
    for (const CopperPiece& piece : pads) {
      auto* const pad = static_cast<Pad*>(piece.Record);
      // The first pad opens a part without a gap, as the map has one entry then. Pads in parts 5,
      // 5, 8 and 9 give two gaps, both from the first pad.
      if (parts.try_emplace(copper.PartOf(piece), pad).second && parts.size() > 1)
        found.Gaps.emplace_back(static_cast<Pad*>(pads[0].Record), pad);
    }
    if (!found.Gaps.empty()) open.push_back(std::move(found));
  });
  return open;
}

}  // namespace kdx
