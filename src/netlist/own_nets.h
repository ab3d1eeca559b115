// own_nets.h: what the rule check asks of the nets of the board itself, whatever a netlist file says.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "boarddb/records.h"

namespace kdx {

// A net of which copper and planes don't join all pads.
struct OpenNet {
  kdx::Net* Net;
  std::vector<std::pair<Pad*, Pad*>> Gaps;  // a pad of the first part, and one of each other
};
std::vector<OpenNet> FindOpenNets();  // up to the abort flag

}  // namespace kdx
