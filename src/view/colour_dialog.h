// colour_dialog.h: lets the user choose a colour.
#pragma once

#include "platform/canvas.h"

namespace kdx {

// Cancel leaves the colour as it was.
void ChooseColour(Colour& colour);

}  // namespace kdx
