// menu.h: the menus of resources/menus.txt: their entries, the menu bar, menus at the pointer.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace kdx {

// --- Entries

struct MenuEntry {
  int number = 0;    // of its command; of a choice list its place from 1; 0: a submenu or a separator
  std::string text;  // with "&"; empty: a separator
  std::string key;   // shown beside it
  std::vector<MenuEntry> entries;
};

const std::vector<MenuEntry>* FindMenu(std::string_view name);    // nil when there is none
bool IsChoiceList(std::string_view name);                         // choosing an entry runs no command
std::string GetMenuEntryText(std::string_view name, int number);  // without "&"; empty when there is none
std::vector<std::string> GetChoiceTexts(std::string_view name);   // of all entries of a choice list
std::string WithoutMnemonic(std::string_view text);

// The keys of resources/keys.txt, as "Ctrl+L" and the number of the command.
struct KeyEntry {
  std::string key;
  int command;
};
const std::vector<KeyEntry>& GetKeyEntries();

// --- The menu bar and menus at the pointer

struct CommandState {
  bool enabled = true;
  bool checked = false;
  std::string text;  // in place of the entry's own, when not empty
};

struct MenuEvents {
  std::function<void()> opening;  // before a menu opens and asks for states
  std::function<CommandState(int command)> state;
  std::function<void(int command)> highlighted;  // 0: a submenu, a window, or nothing any more
  std::function<void(int command)> chosen;       // of the bar, once the menu is closed
};
void SetMenuEvents(MenuEvents events);

void ShowMenuBar(std::string_view name);  // "BoardMenu"; keeps the one shown when it is the same
std::string GetMenuBarName();
void EnableMenuBar(bool enable);

// The menus of a long work: they act at once, while its command still runs. One at a time.
class WorkMenuBar {
 public:
  WorkMenuBar(std::string_view name, std::function<void(int command)> chosen);
  ~WorkMenuBar();
  WorkMenuBar(const WorkMenuBar&) = delete;
  WorkMenuBar& operator=(const WorkMenuBar&) = delete;
};
bool IsMenuBarOfWork();

// Opens a menu, or a submenu of the bar by its place from 0, at the pointer.
// The number of the chosen entry, 0 without one: whoever opened it runs the command. In a choice list the entry of the
// present value is marked.
int OpenPopupMenu(std::string_view name, int present = 0);
int OpenMenuBarPopup(int place);

// --- Tests

// Chooses from the next menu that opens at the pointer; for submenus of the bar the name is as in "BoardMenu 0".
// 0 closes it. In a test run a menu without a script is a complaint.
void ScriptMenu(std::string_view name, int number);
// Opens the submenu of the bar that has the command and chooses it; false when it is greyed or missing.
bool ChooseMenuCommand(int command);
int GetMarkedChoice();                    // of the choice list that was opened last
CommandState GetShownState(int command);  // as the bar shows it after opening the submenu

}  // namespace kdx
