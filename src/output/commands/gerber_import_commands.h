// gerber_import_commands.h: loads films onto the board.
#pragma once

namespace kdx {

void ImportGerberFile();   // one, onto the current layer
void ImportBatchGerber();  // all films of a name, each onto its layer

}  // namespace kdx
