// print_run.h: prints the current board: as one picture, or every output layer for itself.
#pragma once

#include "platform/printing.h"

namespace kdx {

inline constexpr double smallestPrintScale = 0.1, largestPrintScale = 10;

// Tells what went wrong. The layers are laid out on the sheets as the plotter settings say; boards that are larger than
// a sheet go on several ones that overlap.
void PrintBoard(bool composite, PrintSurface& surface);

}  // namespace kdx
