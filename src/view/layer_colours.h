// layer_colours.h: the colours of the board's layers and of the display layers, and those offered to the user.
#pragma once

#include <array>

#include "boarddb/layers.h"
#include "platform/canvas.h"

namespace kdx {

// Black for any number outside 1 to 42.
Colour GetLayerColour(int layer);
void SetLayerColour(int layer, Colour colour);

extern const std::array<Colour, 232> ColourTable;

// The user's own colours, numbered from 0 here and from 1 in the defaults file.
extern std::array<Colour, 36> CustomColours;

}  // namespace kdx
