// designator_index.cpp: finds the pads that netlists and older board files name as "U1-7".
#include "boarddb/designator_index.h"

#include <algorithm>
#include <vector>

#include "boarddb/lists.h"
#include "boarddb/text_string.h"
#include "common/cursor.h"
#include "common/strings.h"

namespace kdx {

namespace {

constexpr int keyWidth = 8, pinWidth = 4;

struct Entry {
  std::string upper;  // the key without regard to case
  Component* component;
};
std::vector<Entry> entries;          // by key, then in list order
Component* newestIndexed = nullptr;  // new components come before it
bool isBuilt = false;

std::string_view KeyOf(const Component* component) { return CutText(GetStringText(component->Designator), keyWidth); }

// The first component with the key, exactly or else without regard to case.
struct Match {
  Component* exact = nullptr;
  Component* similar = nullptr;

  void Consider(Component* component, std::string_view key) {
    if (!exact && KeyOf(component) == key) exact = component;
    if (!similar) similar = component;
  }
  Component* Best() const { return exact ? exact : similar; }
};

Match SearchIndex(std::string_view key) {
  Match match;
  const std::string upper = UpperCase(key);
  auto entry = std::lower_bound(entries.begin(), entries.end(), upper,
                                [](const Entry& e, const std::string& text) { return e.upper < text; });
  for (; entry != entries.end() && entry->upper == upper; ++entry)
    if (IsLinked(entry->component)) match.Consider(entry->component, key);
  return match;
}

Match SearchAll(std::string_view key) {
  Match match;
  const std::string upper = UpperCase(key);
  for (Component* component = FirstComponent(); component; AdvanceComponent(component))
    if (UpperCase(KeyOf(component)) == upper) match.Consider(component, key);
  return match;
}

// Many nodes may name what is not there: all components are searched only when there are new ones.
Component* FindByKey(std::string_view key) {
  const Match match = isBuilt ? SearchIndex(key) : Match();
  return match.exact || (isBuilt && FirstComponent() == newestIndexed) ? match.Best() : SearchAll(key).Best();
}

}  // namespace

void BuildDesignatorIndex() {
  BusyCursor busy;
  FreeDesignatorIndex();
  for (Component* component = FirstComponent(); component; AdvanceComponent(component))
    entries.push_back({UpperCase(KeyOf(component)), component});
  std::stable_sort(entries.begin(), entries.end(), [](const Entry& a, const Entry& b) { return a.upper < b.upper; });
  newestIndexed = FirstComponent();
  isBuilt = true;
}

void FreeDesignatorIndex() {
  entries = {};
  isBuilt = false;
}

Component* LookupDesignator(std::string_view designator) { return SearchIndex(CutText(designator, keyWidth)).Best(); }

Pad* FindComponentPadByName(const Component* component, std::string_view pinName) {
  return component ? FindPadOfComponent(component, CutText(pinName, pinWidth)) : nullptr;
}

ResolvedNode ResolveNetNode(std::string& nodeText) {
  std::replace(nodeText.begin(), nodeText.end(), ' ', '-');
  std::replace(nodeText.begin(), nodeText.end(), ',', '-');
  const auto dash = nodeText.find('-');
  ResolvedNode node;
  if (dash == std::string::npos || dash == 0) {
    node.Designator = CutText(nodeText, keyWidth);
    node.PinName = CutText(nodeText, pinWidth);
    return node;
  }
  const std::string_view text = nodeText;
  node.Designator = CutText(text.substr(0, dash), keyWidth);
  node.PinName = CutText(text.substr(dash + 1), pinWidth);
  node.Component = FindByKey(node.Designator);
  if (node.Component) node.Pad = FindComponentPadByName(node.Component, node.PinName);
  return node;
}

}  // namespace kdx
