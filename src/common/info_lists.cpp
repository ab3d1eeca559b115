// info_lists.cpp: keeps, sorts and shows the information lists.
#include "common/info_lists.h"

#include <algorithm>
#include <vector>

#include "common/cursor.h"
#include "common/program_dialog.h"
#include "common/strings.h"

namespace kdx {
namespace {

// Shared by all the functions here: lines stay until ClearInfoLists, and the title until it is set
// again.
std::vector<std::string> list1, list2;
std::string title;

// The longest run from the start that is all digits, without its leading zeros, or all other characters.
struct Token {
  bool isNumber = false;
  std::string_view text;
};

// Cuts the first run off `text`, so that repeated calls walk through it. At the end it gives an
// empty token that is no number, which sorts before whatever the longer text still has: C10 comes
// before C10A.
Token TakeToken(std::string_view& text) {
  if (text.empty()) return {};
  Token token{IsDigit(text[0]), {}};
  size_t length = 1;
  while (length < text.size() && IsDigit(text[length]) == token.isNumber) ++length;
  token.text = text.substr(0, length);
  // The whole run goes before the zeros are stripped, so the next call starts behind it. One digit
  // always stays: "000" becomes "0".
  text.remove_prefix(length);
  while (token.isNumber && token.text.size() > 1 && token.text[0] == '0') token.text.remove_prefix(1);
  return token;
}

int Order(std::string_view a, std::string_view b) {
  a = a.substr(0, a.find(' '));
  b = b.substr(0, b.find(' '));
  while (!a.empty() || !b.empty()) {
    const Token first = TakeToken(a), second = TakeToken(b);
    // Without leading zeros the longer run is the larger number, so 2 comes before 10 without a
    // conversion that could overflow. Runs of equal length compare correctly as text.
    if (first.isNumber && second.isNumber && first.text.size() != second.text.size())
      return first.text.size() < second.text.size() ? -1 : 1;
    if (const int order = first.text.compare(second.text)) return order;
  }
  // Also reached by different spellings of a number, as R7 and R007.
  return 0;
}

int ShowLists(std::string_view resourceName) {
  TProgramDialog dialog(resourceName);
  dialog.SetCaption(title);
  dialog.SetEntries(101, list1);
  if (dialog.HasControl(102)) dialog.SetEntries(102, list2);
  dialog.SetChoice(101, list1.empty() ? -1 : 0);
  dialog.SetFocus(101);
  dialog.OnDoubleClick(101, [&dialog] { dialog.End(ButtonOk); });
  // Choices count from 0 and lines from 1. That leaves 0 for a dialog that ended without OK, and
  // GetInfoLine gives an empty text for it.
  return dialog.Run() == ButtonOk ? dialog.GetChoice(101) + 1 : 0;
}

}  // namespace

void ClearInfoLists() {
  list1.clear();
  list2.clear();
}

void AddInfoLine(std::string_view text) { list1.emplace_back(text); }
void AddInfoLine2(std::string_view text) { list2.emplace_back(text); }
std::string GetInfoLine(int n) { return n >= 1 && n <= int(list1.size()) ? list1[size_t(n - 1)] : ""; }
int GetInfoLineCount() { return int(list1.size()); }
void SetInfoTitle(std::string_view text) { title = text; }
int ShowInfoDialog() { return ShowLists("INFO"); }
int ShowInfoDoubleDialog() { return ShowLists("INFO_DOUBLE"); }

void SortInfoLines() {
  const BusyCursor busy;
  // Stable, because Order ignores what follows the first blank: lines with equal designators keep
  // the order in which they were added.
  std::stable_sort(list1.begin(), list1.end(),
                   [](const std::string& a, const std::string& b) { return Order(a, b) < 0; });
}

bool CompareDesignators(std::string_view a, std::string_view b, DesignatorRelation relation) {
  const int order = Order(a, b);
  switch (relation) {
    case DesignatorRelation::NotBefore: return order >= 0;
    case DesignatorRelation::NotAfter: return order <= 0;
    case DesignatorRelation::Before: return order < 0;
    default: return order > 0;
  }
}

}  // namespace kdx
