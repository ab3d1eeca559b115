// label_places.h: finds places for the designators and comments of components that were placed anew.
#pragma once

#include <vector>

#include "boarddb/records.h"

namespace kdx {

// Moves the texts that these components show beside them: upright, and where there is room, off pads, vias, other texts
// and other components.
void PlaceLabels(const std::vector<Component*>& components);

}  // namespace kdx
