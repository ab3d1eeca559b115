// board_shape.h: where the board itself leaves no room for components or their pads.
#pragma once

#include <vector>

#include "geometry/types.h"
#include "placer/placed_unit.h"

namespace kdx {

// What of the area lies outside of the outline or on one of its lines, as rectangles. Just the lines when it is open.
std::vector<WorldBox> FindOutsideOfOutline(const WorldBox& area);

// Mounting holes, test points and the like, with their clearance: no component lies on them.
std::vector<WorldBox> FindFreePads();

// What no routing will change: texts, and what is locked or belongs to no net. With the clearance that the pads of
// components keep to it.
std::vector<PlacedUnit::Land> FindCopperThatStays();

// Of no component, and to be read from outside: on the overlays and on outer copper.
std::vector<PlacedUnit::Land> FindFreeTexts();

// What the tracks will be like, by the settings of the board.
Length GetLaneWidth();     // of one track with its clearance
Length GetViaWidth();      // the same of a via
int CountRoutingLayers();  // at least 2

}  // namespace kdx
