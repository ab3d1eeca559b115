// key_table.cpp: turns the written keys into the ones that the frame gets.
#include "common/key_table.h"

#include <map>
#include <string_view>
#include <tuple>

#include "platform/menu.h"

namespace kdx {

namespace {

struct KeyName {
  std::string_view name;
  int key;
};

constexpr KeyName keyNames[] = {
    {"Up", KeyUp},
    {"Down", KeyDown},
    {"Left", KeyLeft},
    {"Right", KeyRight},
    {"PgUp", KeyPageUp},
    {"PgDn", KeyPageDown},
    {"Home", KeyHome},
    {"End", KeyEnd},
    {"Ins", KeyInsert},
    {"Del", KeyDelete},
    {"Enter", KeyEnter},
    {"Backspace", KeyBackspace},
    {"F1", KeyF1},
    {"F2", KeyF1 + 1},
    {"F4", KeyF1 + 3},
    {"F5", KeyF1 + 4},
    {"Keypad +", KeyKeypadAdd},
    {"Keypad -", KeyKeypadSubtract},
    {"Keypad *", KeyKeypadMultiply},
    {"Keypad 2", KeyKeypad0 + 2},
    {"Keypad 4", KeyKeypad0 + 4},
    {"Keypad 6", KeyKeypad0 + 6},
    {"Keypad 8", KeyKeypad0 + 8},
};

using Chord = std::tuple<int, bool, bool, bool>;  // key, Shift, Ctrl, Alt

bool TakePrefix(std::string_view& text, std::string_view prefix) {
  if (!text.starts_with(prefix)) return false;
  text.remove_prefix(prefix.size());
  return true;
}

// The prefixes are taken in just this order: "Ctrl+Shift+F2" would leave "Shift+F2", which no
// entry matches, and so key 0.
Chord ParseChord(std::string_view text) {
  const bool shift = TakePrefix(text, "Shift+"), control = TakePrefix(text, "Ctrl+"), alt = TakePrefix(text, "Alt+");
  // A single character stands for its own code, so "Ctrl++" is Ctrl with "+". Longer names come
  // from the table.
  int key = text.size() == 1 ? text[0] : 0;
  for (const KeyName& entry : keyNames)
    if (entry.name == text) key = entry.key;
  return {key, shift, control, alt};
}

std::map<Chord, int> ReadKeys() {
  std::map<Chord, int> commands;
  // Of two entries with the same chord the later one wins.
  for (const KeyEntry& entry : GetKeyEntries()) commands[ParseChord(entry.key)] = entry.command;
  return commands;
}

}  // namespace

// The table is read at the first call and kept from then on.
int FindKeyCommand(const InputEvent& key) {
  static const std::map<Chord, int> commands = ReadKeys();
  // Many keyboards need Shift for "+" and "*".
  const bool isSign = key.key >= KeyKeypadMultiply && key.key <= KeyKeypadSubtract;
  // Shift is dropped for letters and signs before the search, so an entry that is written with
  // Shift for one of these is never found. For other keys it counts: "F2" and "Shift+F2" may run
  // different commands.
  const auto found = commands.find({key.key, key.shift && !IsLetterKey(key.key) && !isSign, key.control, key.alt});
  return found == commands.end() ? 0 : found->second;
}

}  // namespace kdx
