// netlist_commands.h: loads a netlist from a file, clears the one that the board has, and measures it.
#pragma once

namespace kdx {

void LoadNetlistCommand();           // command 207
void ClearNetlistCommand();          // command 201
void ShowConnectionLengthCommand();  // command 206

}  // namespace kdx
