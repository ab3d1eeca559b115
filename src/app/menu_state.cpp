// menu_state.cpp: greys and checks the entries of the menus, names what Undo and Redo would do.
#include "app/menu_state.h"

#include <algorithm>
#include <vector>

#include "app/board_windows.h"
#include "app/command_table.h"
#include "app/dispatcher.h"
#include "app/presets.h"
#include "boarddb/board.h"
#include "boarddb/undo.h"
#include "common/key_table.h"
#include "common/slots.h"
#include "common/status_line.h"
#include "common/texts.h"
#include "edit/clipboard.h"
#include "platform/windows.h"

namespace kdx {

namespace {

// Commands.
constexpr int undo = 99, redo = 98, toggleToolBox = 519, toggleScrollBars = 520, toggleStatusBar = 529;

// A snapshot taken by RefreshMenuStates and read by GetMenuState for each entry. It goes stale as
// soon as the board or a value changes, so refresh it before asking.
struct BoardState {
  bool hasNet, hasComponent, placing;
  std::vector<int> checked;
} now;

// A single & in a menu text underlines the next letter, so a description such as "R&D" must go in
// as "R&&D" to show its ampersand.
std::string DoubleAmpersands(const std::string& text) {
  std::string result;
  for (const char c : text) result.append(c == '&' ? 2 : 1, c);
  return result;
}

// Groups without changes are passed over, so the entry names the group that has some. With none
// left the entry is grey and shows the bare word.
CommandState HistoryState(const std::string& text, const UndoGroup* top) {
  const UndoGroup* group = FirstWithChanges(top);
  return {group != nullptr, false, group ? text + " " + DoubleAmpersands(group->Description) : text};
}

}  // namespace

void RefreshMenuStates() {
  now = {.hasNet = BoardHasNets(),
         .hasComponent = FirstComponent() != nullptr,
         .placing = IsAutoPlacerOpen(),
         .checked = {}};
  // Without a board there are no presets to look up, but the window toggles below still get their
  // check marks.
  if (CurrentBoard) now.checked = FindCurrentPresets();
  if (IsToolBoxShown()) now.checked.push_back(toggleToolBox);
  if (AreScrollBarsShown()) now.checked.push_back(toggleScrollBars);
  if (IsStatusBarShown()) now.checked.push_back(toggleStatusBar);
}

CommandState GetMenuState(int number) {
  // Must come first: the flags below are read from FindCommand's result without a test for null.
  if (!CanCommandRun(number)) return {false, false, ""};
  if (number == undo) return HistoryState("&Undo", GetUndoGroups());
  if (number == redo) return HistoryState("&Redo", GetRedoGroups());
  const unsigned flags = FindCommand(number)->flags;
  // Nets, components and the placer come from the snapshot; the clipboard is asked afresh for each
  // entry that needs it.
  const bool grey = (flags & NeedsNet && !now.hasNet) || (flags & NeedsComponent && !now.hasComponent) ||
                    (flags & NotWhilePlacing && now.placing) || (flags & NeedsClipboard && !ClipboardHasData());
  return {!grey, std::count(now.checked.begin(), now.checked.end(), number) > 0, ""};
}

void ShowMenuHelp(int command) {
  if (command == 0 || command > lastCommand)
    UpdateStatusLine();
  else
    ShowStatusText2(LoadResourceText(firstHelpText + command));
}

MenuEvents MakeMenuEvents() {
  return {.opening = RefreshMenuStates, .state = GetMenuState, .highlighted = ShowMenuHelp, .chosen = [](int command) {
            StartCommand(command);
          }};
}

// True means the key is used up, even when its command is grey or held back by the placer in
// front.
bool RunKey(const InputEvent& key) {
  const int command = FindKeyCommand(key);
  if (command == 0) return false;
  if (const Command* known = FindCommand(command); known && !(known->flags & WithoutBoard) && IsPlacerInFront())
    return true;
  // No menu has opened here to take the snapshot, so the key takes its own before asking for the
  // state.
  RefreshMenuStates();
  if (GetMenuState(command).enabled) StartCommand(command);
  return true;
}

}  // namespace kdx
