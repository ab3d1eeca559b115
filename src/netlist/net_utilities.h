// net_utilities.h: measures of nets, and the pads that a search has touched.
#pragma once

#include <cstdint>
#include <vector>

#include "boarddb/records.h"
#include "geometry/types.h"

namespace kdx {

// Whether the board has nets; says so when it has none.
bool RequireNetsLoaded();

// In whole mils or millimetres, as the board shows lengths.
std::int64_t GetTotalUnroutedLength();      // along X and Y, of all connections that are not routed
std::int64_t GetNetRoutedLength(Net* net);  // of its tracks and arcs

double GetCopperLength(const PrimitiveHeader* copper);  // of a track or arc, in units; 0 for anything else

// Copies of the selected pads, those of components first, then of the selected vias as round multilayer pads. All are
// deselected.
std::vector<Pad> CollectTouchedPads();

// Another connection of the net whose tracks change layers in the via, or meet a pour on another one; null when there
// is none. The via must then stay when the connection goes that it was made for.
Connection* FindOtherViaUser(const Via* via);

// Whether what ends here is joined there. Where the grid is no whole number of units, two runs of the router lay the
// same place a unit or two apart.
bool IsSamePlace(WorldPoint a, WorldPoint b);

}  // namespace kdx
