// resources.cpp: looks up the data files that are built into the program.
#include "platform/resources.h"

#include <algorithm>
#include <charconv>
#include <unordered_map>

#include "platform/resource_table.h"

namespace kdx {

namespace {

// Numbered texts come from a map that is built once, at the first request: ReadTexts finds
// texts.txt in the built-in table, TakeLine cuts it into lines and Unescape makes the stored copy
// of each text. Raw resources are handed out as views of the built-in bytes, without a copy.
std::string Unescape(std::string_view text) {
  std::string result;
  for (std::size_t i = 0; i < text.size(); ++i) {
    if (text[i] != '\\' || i + 1 == text.size()) {
      result += text[i];
      continue;
    }
    const char code = text[++i];
    result += code == 's' ? ' ' : code == 't' ? '\t' : code == 'n' ? '\n' : code;
  }
  return result;
}

std::unordered_map<int, std::string> ReadTexts() {
  std::unordered_map<int, std::string> texts;
  std::string_view rest = FindResource("texts.txt").value_or("");
  while (!rest.empty()) {
    const std::string_view line = TakeLine(rest);
    const std::size_t tab = line.find('\t');
    int number = 0;
    // Skips a line that has no tab or, as with "12a", something after the number and before the
    // tab.
    if (tab == line.npos || std::from_chars(line.data(), line.data() + tab, number).ptr != line.data() + tab) continue;
    texts[number] = Unescape(line.substr(tab + 1));
  }
  return texts;
}

}  // namespace

std::optional<std::string_view> FindResource(std::string_view name) {
  for (const ResourceEntry* entry = resourceTable; entry->name; ++entry)
    if (name == entry->name) return std::string_view(entry->begin, entry->end - entry->begin);
  return std::nullopt;
}

std::string_view TakeLine(std::string_view& file) {
  const std::string_view line = file.substr(0, file.find('\n'));
  // The last line may have no line end: "ab\ncd" loses 3 bytes and then 2, not 3.
  file.remove_prefix(std::min(line.size() + 1, file.size()));
  return line;
}

std::string FindResourceText(int number) {
  static const std::unordered_map<int, std::string> texts = ReadTexts();
  const auto found = texts.find(number);
  return found == texts.end() ? "" : found->second;
}

}  // namespace kdx
