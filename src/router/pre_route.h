// pre_route.h: takes the copper that is on the board already into account.
#pragma once

namespace kdx {

// Gives copper the net whose pads it joins, and makes the connections of each net anew: routed ones between pads that
// copper joins, open ones from group to group over the shortest way.
void RunPreRoutePass();

}  // namespace kdx
