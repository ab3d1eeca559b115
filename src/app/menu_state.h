// menu_state.h: what the menus grey, check and say about a command.
#pragma once

#include "platform/menu.h"

namespace kdx {

// Reads the board and the current values once for all entries of a menu that opens.
void RefreshMenuStates();
CommandState GetMenuState(int command);
void ShowMenuHelp(int command);  // on the status line; 0 ends it

// A key of the frame: whether it belongs to a command. The command runs unless its menu entry would be grey.
bool RunKey(const struct InputEvent& key);

MenuEvents MakeMenuEvents();

}  // namespace kdx
