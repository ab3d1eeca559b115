// preferred_layers.h: the layers on which connections of different directions begin at a lower cost.
#pragma once

#include "boarddb/records.h"

namespace kdx {

inline constexpr int preferredLayerBonus = 50;

// From the directions of the layers. With at most two routing layers none is preferred.
void ChoosePreferredLayers();

// For the line between two pads; 0 is none.
int GetPreferredLayer(const Pad& from, const Pad& to);

}  // namespace kdx
