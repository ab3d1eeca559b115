// component_grid.h: puts the components onto the component grid.
#pragma once

namespace kdx {

// Every unlocked component of the board, in one step of the history. The grid is held to 5 to 1000 mil and counts from
// the relative origin.
void MoveComponentsToGridCommand();

}  // namespace kdx
