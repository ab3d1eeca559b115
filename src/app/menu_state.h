// menu_state.h: what menus, keys and tool buttons say about a command, and how they start it.
#pragma once

#include "platform/input.h"
#include "platform/menu.h"

namespace kdx {

inline constexpr int firstHelpText = 1000;  // of the commands, by their numbers

// Reads the board and the current values once, for all entries of a menu that opens.
void RefreshMenuStates();
CommandState GetMenuState(int command);
void ShowMenuHelp(int command);  // in place of the current values on the status line; 0 ends it

MenuEvents MakeMenuEvents();

// Runs the command of a key, unless its menu entry would be grey. False when the key has none.
bool RunKey(const InputEvent& key);

}  // namespace kdx
