// routing_rules.h: the rules under which real boards are routed.
#pragma once

namespace kdx {

struct RoutingRules {
  int layers;
  double track, clearance, via, grid;  // mil
};

// To the current board: the maze and smoothing passes alone, with one width for all nets.
void ApplyRoutingRules(const RoutingRules& rules);

int CountOpenConnections();

}  // namespace kdx
