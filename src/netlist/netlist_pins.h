// netlist_pins.h: finds the pads of the board that the nodes of a netlist mean.
#pragma once

#include <string>
#include <vector>

#include "boarddb/designator_index.h"
#include "netlist/netlist_file.h"

namespace kdx {

struct NetlistPin : ResolvedNode {
  std::string Text;
  bool IsTaken = false;  // an earlier line has the pad
};

struct NetlistPins {
  std::vector<std::vector<NetlistPin>> OfNets;  // as the file has them
  std::vector<std::string> Alike;               // texts for which only the order of the pads tells which one is meant
};

// Names that fit whole come first: what is named so means no other line that merely begins alike. The designator index
// stands afterwards, and goes by the same rule.
NetlistPins FindNetlistPins(const NetlistFile& netlist);

}  // namespace kdx
