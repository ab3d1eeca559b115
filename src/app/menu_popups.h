// menu_popups.h: the menus that letter keys open at the pointer.
#pragma once

namespace kdx {

void MenuBarPopupCommand(int command);  // a submenu of the menu bar
void NamedPopupCommand(int command);

}  // namespace kdx
