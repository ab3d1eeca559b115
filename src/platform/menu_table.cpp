// menu_table.cpp: reads the files of menus and keys.
#include <algorithm>
#include <charconv>
#include <map>

#include "platform/menu.h"
#include "platform/resources.h"

namespace kdx {
namespace {

// Parses the two resource files into tables that are built on first use and kept until the program
// ends. Menu lines pass from Lines through ReadEntry into ReadMenus, where their indentation
// decides under which entry they hang. The menu lookups read this one table and change nothing, so
// a pointer from FindMenu stays valid.
std::vector<std::string_view> Lines(std::string_view resource) {
  std::vector<std::string_view> lines;
  std::string_view file = FindResource(resource).value_or("");
  while (!file.empty()) {
    const std::string_view line = TakeLine(file);
    if (!line.empty() && line[0] != '#') lines.push_back(line);
  }
  return lines;
}

// "12 &Open", a tab and "Ctrl+O" give number 12, text "&Open" and key "Ctrl+O".
MenuEntry ReadEntry(std::string_view line) {
  MenuEntry entry;
  if (line == "-") return entry;
  const size_t tab = std::min(line.find('\t'), line.size());
  if (tab < line.size()) entry.key = line.substr(tab + 1);
  line = line.substr(0, tab);
  const size_t blank = line.find(' ');
  if (blank != line.npos) {
    const auto [end, error] = std::from_chars(line.data(), line.data() + blank, entry.number);
    // The number has to fill the whole first word. Of "3D view" from_chars reads 3 and stops at
    // the D, so the number goes back to 0 and the text stays whole.
    if (error == std::errc() && end == line.data() + blank)
      line.remove_prefix(blank + 1);
    else
      entry.number = 0;
  }
  entry.text = line;
  return entry;
}

using MenuTable = std::map<std::string, std::vector<MenuEntry>, std::less<>>;

MenuTable ReadMenus() {
  MenuTable menus;
  std::vector<std::vector<MenuEntry>*> levels;
  for (std::string_view line : Lines("menus.txt")) {
    if (line.starts_with("menu ")) {
      levels = {&menus[std::string(line.substr(5))]};
      continue;
    }
    // Two blanks make a level: four blanks give depth 2, an entry of a submenu.
    const size_t depth = line.find_first_not_of(' ') / 2;
    if (depth == 0 || depth > levels.size()) continue;
    // Drops the pointers to deeper levels before push_back, which may move the entries they point
    // into.
    levels.resize(depth);
    levels.back()->push_back(ReadEntry(line.substr(depth * 2)));
    levels.push_back(&levels.back()->back().entries);
  }
  return menus;
}

const MenuTable& Menus() {
  static const MenuTable menus = ReadMenus();
  return menus;
}

// Searches depth first. Number 0 finds nothing, since submenus and separators share it.
const MenuEntry* FindEntry(const std::vector<MenuEntry>& entries, int number) {
  for (const MenuEntry& entry : entries) {
    if (entry.number == number && number) return &entry;
    if (const MenuEntry* inside = FindEntry(entry.entries, number)) return inside;
  }
  return nullptr;
}

}  // namespace

const std::vector<MenuEntry>* FindMenu(std::string_view name) {
  const auto menu = Menus().find(name);
  return menu == Menus().end() ? nullptr : &menu->second;
}

// The first entry alone decides, so a menu of commands must not begin with number 1.
bool IsChoiceList(std::string_view name) {
  const std::vector<MenuEntry>* menu = FindMenu(name);
  return menu && !menu->empty() && menu->front().number == 1;
}

std::string WithoutMnemonic(std::string_view text) {
  std::string plain(text);
  // Chinese texts have a letter of their own for it: "(&R)".
  if (const std::size_t letter = plain.find("(&"); letter != plain.npos && plain.substr(letter + 3, 1) == ")")
    plain.erase(letter, 4);
  std::erase(plain, '&');
  return plain;
}

std::string GetMenuEntryText(std::string_view name, int number) {
  const std::vector<MenuEntry>* menu = FindMenu(name);
  const MenuEntry* entry = menu ? FindEntry(*menu, number) : nullptr;
  return entry ? WithoutMnemonic(entry->text) : "";
}

std::vector<std::string> GetChoiceTexts(std::string_view name) {
  std::vector<std::string> texts;
  if (const std::vector<MenuEntry>* menu = FindMenu(name))
    for (const MenuEntry& entry : *menu) texts.push_back(WithoutMnemonic(entry.text));
  return texts;
}

const std::vector<KeyEntry>& GetKeyEntries() {
  static const std::vector<KeyEntry> keys = [] {
    std::vector<KeyEntry> entries;
    for (std::string_view line : Lines("keys.txt")) {
      // The last blank separates the two, so a key's name may itself contain blanks.
      const size_t blank = line.rfind(' ');
      int command = 0;
      std::from_chars(line.data() + blank + 1, line.data() + line.size(), command);
      entries.push_back({std::string(line.substr(0, blank)), command});
    }
    return entries;
  }();
  return keys;
}

}  // namespace kdx
