// designator_index.cpp: finds the pads that netlists and older board files name as "U1-7".
#include "boarddb/designator_index.h"

#include <algorithm>
#include <optional>

#include "boarddb/lists.h"
#include "boarddb/text_string.h"
#include "common/cursor.h"
#include "common/strings.h"

namespace kdx {

namespace {

constexpr std::size_t pinWidth = 4;
constexpr char separators[] = "- ,";

std::optional<DesignatorTable> designatorIndex;
Component* newestIndexed = nullptr;  // new components come before it

}  // namespace

DesignatorTable::DesignatorTable() {
  for (Component* component = FirstComponent(); component; AdvanceComponent(component)) Add(component);
}

void DesignatorTable::Add(Component* component) {
  byCapitals_.emplace(UpperCase(GetStringText(component->Designator)), component);
}

Component* DesignatorTable::Find(std::string_view designator) const {
  if (designator.empty()) return nullptr;
  const auto findWhole = [this](std::string_view name) -> Component* {
    Component* similar = nullptr;
    const auto [first, last] = byCapitals_.equal_range(UpperCase(name));
    for (auto entry = first; entry != last; ++entry) {
      if (!IsLinked(entry->second)) continue;
      if (GetStringText(entry->second->Designator) == name) return entry->second;
      if (!similar) similar = entry->second;
    }
    return similar;
  };
  if (Component* component = findWhole(designator)) return component;
  const std::size_t length = TextLength(designator);
  if (length > cutDesignatorLength) return findWhole(CutText(designator, cutDesignatorLength));
  if (length < cutDesignatorLength) return nullptr;
  const std::string start = UpperCase(designator);
  auto entry = byCapitals_.lower_bound(start);
  while (entry != byCapitals_.end() && entry->first.starts_with(start) && !IsLinked(entry->second)) ++entry;
  return entry != byCapitals_.end() && entry->first.starts_with(start) ? entry->second : nullptr;
}

void BuildDesignatorIndex() {
  BusyCursor busy;
  designatorIndex.emplace();
  newestIndexed = FirstComponent();
}

void FreeDesignatorIndex() { designatorIndex.reset(); }

Component* LookupDesignator(std::string_view designator) {
  if (!designatorIndex) return DesignatorTable().Find(designator);
  if (FirstComponent() != newestIndexed) BuildDesignatorIndex();
  return designatorIndex->Find(designator);
}

Pad* FindComponentPadByName(const Component* component, std::string_view pinName) {
  return component ? FindPadOfComponent(component, CutText(pinName, pinWidth)) : nullptr;
}

ResolvedNode ResolveNetNode(std::string& nodeText) {
  const std::string text = TrimBlanks(nodeText);
  nodeText = text;
  for (char& c : nodeText)
    if (c == ' ' || c == ',') c = '-';
  ResolvedNode first;
  const std::size_t end = text.find_first_of(separators);
  if (end == std::string::npos || end == 0) {
    first.Designator = text;
    first.PinName = CutText(text, pinWidth);
    return first;
  }
  for (std::size_t at = end; at != std::string::npos; at = text.find_first_of(separators, at + 1)) {
    ResolvedNode node{text.substr(0, at), std::string(CutText(std::string_view(nodeText).substr(at + 1), pinWidth))};
    node.Component = LookupDesignator(node.Designator);
    node.Pad = FindComponentPadByName(node.Component, node.PinName);
    if (node.Pad) return node;
    if (at == end) first = node;
  }
  return first;
}

}  // namespace kdx
