// gerber_import.h: reads films back onto the board.
#pragma once

#include <string>

#include "boarddb/board.h"

namespace kdx {

// Adds what the film shows to the board, and to the table the apertures that it lacks. Nothing when there is no such
// file; a failure is reported. The board shows the unit of the film afterwards. A film that reaches below 0 is moved by
// whole steps of 20 inches, and with it the others whose names are the same up to the last "-".
void ReadGerberFile(const std::string& name, int layer = GetCurrentLayer());

// Reads the films whose names differ from `name` in their extension only, each onto its own layer. `firstRead` is
// called when the first one is on the board.
void ReadGerberFiles(const std::string& name, void (*firstRead)());

}  // namespace kdx
