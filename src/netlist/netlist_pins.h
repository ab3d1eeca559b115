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
  std::vector<std::vector<NetlistPin>> OfNets;  // as the file has them, then the further pads of their names
  std::vector<std::string> Alike;               // texts for which only the order of the pads tells which one is meant
  std::vector<std::string> InSeveralNets;       // "U1-3: GND, VCC"; they stay in the first
};

// Every pad that bears the name of a pin is on its net: shells, legs and exposed pads have several. Not where names may
// have been cut alike, as those of PIN1 and PIN10: there each line has one pad. Names that fit whole come first: what
// is named so means no other line that merely begins alike. Of components with one designator the eldest is meant. The
// designator index stands afterwards.
NetlistPins FindNetlistPins(const NetlistFile& netlist);

}  // namespace kdx
