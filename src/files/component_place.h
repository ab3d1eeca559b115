// component_place.h: keeps components on the board.
#pragma once

#include "boarddb/records.h"

namespace kdx {

// After reading. Where the component stands is told by its sound members: a component that reaches over the edge moves
// as a whole, and a member that lies astray, or has a damaged size, moves nothing but itself. Answers whether anything
// has moved.
bool BringInside(Component* component);

// After a change: as a whole, without the copper that leads to it. Else it would be moved when its file is opened.
void ShiftOntoBoard(Component* component);

}  // namespace kdx
