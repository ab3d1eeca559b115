// board_scaling.h: brings a board that was read in another unit to database units.
#pragma once

namespace kdx {

// Multiplies every coordinate and length of the current board's records. The board's own origin, location and grids
// and its settings stay.
void ScaleBoard(double factor);

// Gives the current board back the whole micrometres that a text file has cut off to 1/1000 mil: 6 mm came as 5.99999.
void RestoreMillimetres();

}  // namespace kdx
