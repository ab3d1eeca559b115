// row_routes.h: routes between two pads of one row or column: straight, with a hump around a pad in the way, or beside
// the row.
#pragma once

#include "router/lanes.h"

namespace kdx {

// From `from` to `to`, which stand one behind the other in the lane. `offset`: how far a hump goes aside, to either
// side. True when the route was laid.
bool RouteStraightOrHump(const Lane& lane, WorldPoint from, WorldPoint to, Length offset);
bool AddHumpRoute(const Lane& lane, WorldPoint from, WorldPoint to, Length humpStart, Length humpEnd, Length offset);
bool AddBracketRoute(const Lane& lane, WorldPoint from, WorldPoint to, Length offset);

}  // namespace kdx
