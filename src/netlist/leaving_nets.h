// leaving_nets.h: takes pads out of the netlist and keeps what remains of their nets in one piece. All of it is
// recorded.
#pragma once

#include <span>

#include "boarddb/records.h"

namespace kdx {

// What becomes of the copper that was routed to the pads.
enum class RoutedCopper { Goes, Stays };

// Their nodes and connections go, and so does each net that keeps fewer than two nodes. The pads still name their nets.
void RemovePadsFromNets(std::span<Pad* const> pads, RoutedCopper copper = RoutedCopper::Goes);
void RemoveComponentFromNets(Component* component, RoutedCopper copper = RoutedCopper::Goes);

}  // namespace kdx
