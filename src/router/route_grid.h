// route_grid.h: the grid that tracks are routed on, and its cells.
#pragma once

#include "common/length.h"

namespace kdx {

// Of the board as it lies during a run: its cells are whole steps from the coordinate origin.
bool IsOnRouteGrid(Length value);
int BoardToCell(Length value);
Length CellToBoard(int cell);
Length SnapToRouteGrid(Length value);  // the nearest one

// The lines of the grid through `origin`, as a rule the relative origin of the board on that axis.
Length SnapUpToRouteGrid(Length value, Length origin);    // at or above the value
Length SnapDownToRouteGrid(Length value, Length origin);  // at or below it
Length NearestLineUp(Length value, Length origin);        // the nearest one, the higher one of two
Length SnapXToRouteGrid(Length x);                        // the nearest one, the lower one of two
Length SnapYToRouteGrid(Length y);

// A grid between these; what is no number becomes 20 mil.
inline constexpr Length finestRouteGrid = 5 * unitsPerMil, coarsestRouteGrid = 100 * unitsPerMil;
double UsableRouteGrid(double grid);

}  // namespace kdx
