// place_fills.h: placing fills with the mouse, corner by corner.
#pragma once

#include "geometry/types.h"

namespace kdx {

// False when Escape ended it at the first corner; at the second one the rectangle is empty then.
bool DragFillRectangle(WorldBox& corners);
void CreateFill(const WorldBox& corners);

void PlaceFillsCommand();  // until Escape
void PlaceFillCommand();

}  // namespace kdx
