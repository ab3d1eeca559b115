// dialog_format.cpp: lines and their depth to a tree of controls.
#include "platform/dialog_format.h"

#include <algorithm>
#include <charconv>

#include "platform/resources.h"

namespace kdx {
namespace {

// Turns the text of a form into a tree of items, one line at a time. ReadDialogForm measures the
// indentation, cuts the rest at " | " and has ReadControl take each piece apart with TakeWord and
// ReadNumber. A piece that does not parse puts its whole line among the faults, and reading goes
// on with the next line.
constexpr std::string_view containers[] = {"row", "column", "group", "more", "buttons"};
constexpr std::string_view controls[] = {"text",   "message", "icon",   "edit",   "capitals", "number",   "real",
                                         "length", "check",   "radio",  "button", "combo",    "list",     "columns",
                                         "page",   "drawn",   "colour", "match",  "copy",     "vertical", "horizontal"};

bool IsOneOf(std::string_view kind, const auto& kinds) {
  return std::find(std::begin(kinds), std::end(kinds), kind) != std::end(kinds);
}

// Takes off one blank behind the word, too: "edit 7 Name" gives "edit" and leaves "7 Name". The
// last word leaves an empty text.
std::string_view TakeWord(std::string_view& text) {
  const size_t end = std::min(text.find(' '), text.size());
  const std::string_view word = text.substr(0, end);
  text.remove_prefix(std::min(end + 1, text.size()));
  return word;
}

// The whole text has to be a number: an empty one and "5a" both fail.
bool ReadNumber(std::string_view text, int& number) {
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  return error == std::errc() && end == text.data() + text.size();
}

bool ReadControl(std::string_view text, DialogItem& item) {
  std::string_view kind = TakeWord(text);
  if (const size_t colon = kind.find(':'); colon != kind.npos) {
    const std::string_view size = kind.substr(colon + 1);
    // "12x3" is cut at 2 into width 12 and height 3; "12" has no x, so the height stays 0.
    const size_t by = std::min(size.find('x'), size.size());
    kind = kind.substr(0, colon);
    if (!ReadNumber(size.substr(0, by), item.width)) return false;
    if (by < size.size() && !ReadNumber(size.substr(by + 1), item.height)) return false;
  }
  item.kind = kind;
  if (IsOneOf(kind, controls)) {
    if (!ReadNumber(TakeWord(text), item.number)) return false;
  } else if (!IsOneOf(kind, containers) && kind != "label" && kind != "space") {
    return false;
  }
  // "Size = a; b" gives the entries "a; b" and the text "Size". For other kinds "= " is a part of
  // the label.
  if (const size_t equals = (kind == "combo" || kind == "match") ? text.find("= ") : text.npos; equals != text.npos) {
    item.entries = text.substr(equals + 2);
    text = text.substr(0, equals);
    while (text.ends_with(' ')) text.remove_suffix(1);
  }
  item.text = text;
  return true;
}

}  // namespace

DialogForm ReadDialogForm(std::string_view file) {
  DialogForm form;
  std::vector<std::vector<DialogItem>*> levels = {&form.items};
  while (!file.empty()) {
    std::string_view line = TakeLine(file);
    const std::string whole(line);
    // Three blanks make depth 1 and leave one over, which reads as an empty kind and so as a
    // fault.
    const size_t depth = std::min(line.find_first_not_of(' '), line.size()) / 2;
    line.remove_prefix(depth * 2);
    if (line.empty() || line[0] == '#') continue;
    if (line.starts_with("caption ")) {
      form.caption = line.substr(8);
      continue;
    }
    // A line may be at most one level deeper than an open container.
    bool good = depth < levels.size();
    DialogItem item;
    for (bool first = true; good && !line.empty(); first = false) {
      const size_t bar = std::min(line.find(" | "), line.size());
      DialogItem next;
      good = ReadControl(line.substr(0, bar), next);
      line.remove_prefix(std::min(bar + 3, line.size()));
      if (first)
        item = std::move(next);
      else
        item.beside.push_back(std::move(next));
    }
    if (!good) {
      form.faults.push_back(whole);
      continue;
    }
    // The deeper pointers have to go before the push_back, which may move the items that they
    // point into.
    levels.resize(depth + 1);
    levels[depth]->push_back(std::move(item));
    if (IsOneOf(levels[depth]->back().kind, containers)) levels.push_back(&levels[depth]->back().inside);
  }
  return form;
}

}  // namespace kdx
