// straight_wires.h: leads a wire in steps of 45 degrees.
#pragma once

#include "router/net_wires.h"

namespace kdx {

bool HasOddAngles(const Wire& wire);

// A way between the same ends with fewer runs at odd angles; empty when there is no room for one.
std::vector<WorldPoint> FindStraighterWay(const Wire& wire);

}  // namespace kdx
