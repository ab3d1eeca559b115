// gerber_import_commands.h: the commands that read films back onto the board.
#pragma once

namespace kdx {

void ImportGerberFile();   // one, onto the current layer
void ImportBatchGerber();  // all of a board, each onto its own

}  // namespace kdx
