// poured_board.h: a board of small chips in rows, with its ground poured on both sides.
#pragma once

#include "boarddb/board.h"

namespace kdx {

// Ten pins of each chip are on the net GND; two lines lead to the neighbour on either side, from every second
// chip by a track, else open. Nothing is poured yet. The board is current afterwards.
Board* MakeGroundedBoard(int columns, int rows);

// A polygon of that net over the whole board, with tracks of 20 mil every 18 mil, on no list.
Polygon* MakeGroundPlane(int layer);

}  // namespace kdx
