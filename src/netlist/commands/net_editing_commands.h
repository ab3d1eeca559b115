// net_editing_commands.h: the commands that edit the netlist on the board.
#pragma once

namespace kdx {

void AddNetsCommand();
void AddNodesCommand();
void DeleteNodesCommand();
void AddConnectionsCommand();
void DeleteConnectionsCommand();
void SwapPinsCommand();
void ChangeNetCommand();

}  // namespace kdx
