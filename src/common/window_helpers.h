// window_helpers.h: menus at the pointer and the frame, for commands.
#pragma once

#include <string>
#include <string_view>

namespace kdx {

// Opens a menu at the pointer. The place of the chosen entry from 1, 0 without one. A menu of commands
// runs the chosen one and gives 0. In a choice list the entry at the place `present` is marked.
int ShowPopupMenu(std::string_view resourceName, int present = 0);
void TrackMenuBarPopup(int index);  // a submenu of the menu bar, in the same way

// While a window of the program works beside them, board windows refuse the mouse.
struct BoardWindowsDisabled {
  BoardWindowsDisabled();
  ~BoardWindowsDisabled();
  BoardWindowsDisabled(const BoardWindowsDisabled&) = delete;
  BoardWindowsDisabled& operator=(const BoardWindowsDisabled&) = delete;
};
void RestoreMainWindow();  // the frame gets the focus and its menus back

std::string GetCrossProbeFileName();

}  // namespace kdx
