// place_pads.h: placing free pads with the mouse.
#pragma once

#include "boarddb/records.h"

namespace kdx {

bool DragNewPad(Pad& pad);  // false on Escape
void CreatePad(const Pad& image);

void PlaceFreePadsCommand();  // until Escape
void PlacePadCommand();       // at the location

}  // namespace kdx
