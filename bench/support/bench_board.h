// bench_board.h: the board that all measurements are made on.
#pragma once

#include "boarddb/board.h"

namespace kdx {

// Scale 1: 1,000 components with 20 pads each, 5,000 nets of 4 pads, 15,000 connections and 100,000 tracks, 5 from each
// pad. No two nets touch. The board is current afterwards; null without memory.
Board* MakeBenchBoard(double scale = 1);

}  // namespace kdx
