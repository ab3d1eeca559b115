// menu_popups.cpp: opens a menu at the pointer and runs what was chosen.
#include "app/menu_popups.h"

#include "common/window_helpers.h"

namespace kdx {

namespace {

// Opens menus at the pointer for commands that do nothing else. One handler looks its command up
// among places in the menu bar, the other among menus known by name, and a number missing from the
// table opens nothing.
struct MenuBarPopup {
  int command;
  int place;  // in the menu bar, from 0
};
// Place 1 has no entry and the command numbers follow no order, so they are searched, not counted
// off.
constexpr MenuBarPopup menuBarPopups[] = {{291, 0}, {295, 2}, {298, 3}, {284, 4}, {287, 5},
                                          {299, 6}, {308, 7}, {293, 8}, {307, 9}, {292, 10}};

struct NamedPopup {
  int command;
  const char* menu;
};
constexpr NamedPopup namedPopups[] = {
    {290, "POPUP_EDIT"},   {300, "POPUP_PLACE"},       {289, "POPUP_DELETE"}, {297, "POPUP_MOVE"},
    {294, "POPUP_JUMP"},   {303, "POPUP_SEARCH"},      {304, "POPUP_SELECT"}, {288, "POPUP_DESELECT"},
    {306, "POPUP_TOGGLE"}, {286, "POPUP_PLACE_TOOLS"},
};

}  // namespace

void MenuBarPopupCommand(int command) {
  for (const MenuBarPopup& popup : menuBarPopups)
    if (popup.command == command) TrackMenuBarPopup(popup.place);
}

void NamedPopupCommand(int command) {
  for (const NamedPopup& popup : namedPopups)
    if (popup.command == command) ShowPopupMenu(popup.menu);
}

}  // namespace kdx
