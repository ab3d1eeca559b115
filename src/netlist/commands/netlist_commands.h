// netlist_commands.h: netlist files loaded, written and compared; the netlist of the board cleared and measured.
#pragma once

namespace kdx {

void LoadNetlistCommand();           // command 207
void ClearNetlistCommand();          // command 201
void ShowConnectionLengthCommand();  // command 206
void ExportNetlistCommand();         // command 106
void GenerateNetlistCommand();       // command 178: from the copper
void CompareNetlistsCommand();       // command 202
void RunEcoFileCommand();            // command 177

}  // namespace kdx
