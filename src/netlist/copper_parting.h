// copper_parting.h: which copper goes with which net when the pins of one have come to several.
#pragma once

#include <span>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "boarddb/records.h"

namespace kdx {

struct PartedCopper {
  std::unordered_map<const PrimitiveHeader*, Net*> Nets;  // of the copper between pins that stayed together
  std::vector<PrimitiveHeader*> Needless;  // tracks, arcs, vias and free pads that would join two nets, or hang on a
                                           // pin that has left
  std::vector<Pad*> Joined;                // by what stays all the same, with other nets: pours, fills, locked copper
};

// `former` has left the board, its pins are on their new nets, and its copper still names it. What no pin tells goes to
// the heir. Pads of exchanged patterns may have come to lie on it.
PartedCopper PartCopper(const Net* former, std::span<Pad* const> pins, Net* heir,
                        const std::unordered_set<const Component*>& exchanged);

}  // namespace kdx
