// designator_index.cpp: finds the pads that netlists and older board files name as "U1-7".
#include "boarddb/designator_index.h"

#include <algorithm>
#include <vector>

#include "boarddb/component.h"
#include "boarddb/lists.h"
#include "boarddb/pad.h"
#include "boarddb/text_string.h"
#include "common/cursor.h"
#include "common/strings.h"

namespace kdx {

namespace {

constexpr int keyWidth = 8, pinWidth = 4;

struct Entry {
  std::string key;
  Component* component;
};
std::vector<Entry> entries;
bool isBuilt = false;

std::string KeyOf(const Component* component) {
  return std::string(CutText(GetStringText(component->Designator), keyWidth));
}

bool IsBefore(const Entry& entry, std::string_view key) { return entry.key < key; }

// The first with the same key, exactly or else without regard to case.
Component* SearchAll(std::string_view key) {
  const std::string upper = UpperCase(key);
  Component* similar = nullptr;
  for (Component* component = FirstComponent(); component; AdvanceComponent(component)) {
    const std::string own = KeyOf(component);
    if (own == key) return component;
    if (!similar && UpperCase(own) == upper) similar = component;
  }
  return similar;
}

}  // namespace

void BuildDesignatorIndex() {
  BusyCursor busy;
  FreeDesignatorIndex();
  for (Component* component = FirstComponent(); component; AdvanceComponent(component))
    entries.push_back({KeyOf(component), component});
  std::stable_sort(entries.begin(), entries.end(), [](const Entry& a, const Entry& b) { return a.key < b.key; });
  isBuilt = true;
}

void FreeDesignatorIndex() {
  entries = {};
  isBuilt = false;
}

Component* LookupDesignator(std::string_view designator) {
  for (auto entry = std::lower_bound(entries.begin(), entries.end(), designator, IsBefore);
       entry != entries.end() && entry->key == designator; ++entry)
    if (IsLinked(entry->component)) return entry->component;
  return nullptr;
}

Pad* FindComponentPadByName(const Component* component, std::string_view pinName) {
  return FindPadOfComponent(component, CutText(pinName, pinWidth));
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
  node.Component = isBuilt ? LookupDesignator(node.Designator) : nullptr;
  if (!node.Component) node.Component = SearchAll(node.Designator);
  if (node.Component) node.Pad = FindComponentPadByName(node.Component, node.PinName);
  return node;
}

}  // namespace kdx
