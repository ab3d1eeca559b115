// exchange_commands.h: drawings and files for other programs, from the File menu.
#pragma once

namespace kdx {

void ExportBetaSoft();   // command 103
void ExportDxf();        // command 104
void ExportHyperLynx();  // command 105
void ImportDxf();        // command 140

}  // namespace kdx
