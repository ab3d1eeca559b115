// place_vias.h: placing vias with the mouse.
#pragma once

namespace kdx {

bool DragNewVia();           // false on Escape
void CreateViaAtLocation();  // a via that lies there already takes the current sizes instead

void PlaceViasCommand();  // until Escape
void PlaceViaCommand();   // at the location

}  // namespace kdx
