// component_place.h: brings a component that was just read into the board.
#pragma once

#include "boarddb/records.h"

namespace kdx {

// Where the component stands is told by its sound members: a component that reaches over the edge moves as a whole, and
// a member that lies astray, or has a damaged size, moves nothing but itself. Answers whether anything has moved.
bool BringInside(Component* component);

}  // namespace kdx
