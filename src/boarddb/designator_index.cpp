// designator_index.cpp: finds the pads that netlists and older board files name as "U1-7".
#include "boarddb/designator_index.h"

#include <optional>

#include "boarddb/lists.h"
#include "boarddb/text_string.h"
#include "common/cursor.h"
#include "common/strings.h"

namespace kdx {

namespace {

// Resolves the names in netlists to components and pads. ResolveNetNode tries the places where a
// node text can be split and asks LookupDesignator for each designator. That uses the shared index
// when a reader has built one, and otherwise a table made for this one question. Names that were
// cut are considered only when no whole name fits.
constexpr char separators[] = "- ,";

std::optional<DesignatorTable> designatorIndex;
Component* newestIndexed = nullptr;  // new components come before it

}  // namespace

DesignatorTable::DesignatorTable() {
  for (Component* component = FirstComponent(); component; AdvanceComponent(component)) Add(component);
}

void DesignatorTable::Add(Component* component) {
  // Board files may hold blanks around it.
  byCapitals_.emplace(UpperCase(TrimBlanks(GetStringText(component->Designator))), component);
}

Component* DesignatorTable::FindWhole(std::string_view designator) const {
  Component* similar = nullptr;
  const auto [first, last] = byCapitals_.equal_range(UpperCase(designator));
  for (auto entry = first; entry != last; ++entry) {
    // The table is not told of removals, so an entry may name a component that has left the board.
    if (!IsLinked(entry->second) || taken_.contains(entry->second)) continue;
    if (GetStringText(entry->second->Designator) == designator) return entry->second;
    if (!similar) similar = entry->second;
  }
  return similar;
}

void DesignatorTable::Reserve(std::string_view designator) {
  if (const Component* component = designator.empty() ? nullptr : FindWhole(designator)) reserved_.insert(component);
}

bool DesignatorTable::MayStandForAnother(const Component* component) const {
  return IsLinked(component) && !reserved_.contains(component) && !taken_.contains(component);
}

Component* DesignatorTable::Find(std::string_view designator) const {
  if (designator.empty()) return nullptr;
  if (Component* component = FindWhole(designator)) return component;
  const std::size_t length = TextLength(designator);
  if (length > cutDesignatorLength) {
    // A longer name may have been cut in the board: "CONNECTOR1" is looked for as "CONNECTO". A
    // component that is reserved under its own name is not lent out.
    Component* const cut = FindWhole(CutText(designator, cutDesignatorLength));
    return cut && MayStandForAnother(cut) ? cut : nullptr;
  }
  if (length < cutDesignatorLength) return nullptr;
  const std::string start = UpperCase(designator);
  // Keys are sorted, so those that begin with this name follow one another from here: "CONNECTO"
  // can find "CONNECTOR1".
  auto entry = byCapitals_.lower_bound(start);
  while (entry != byCapitals_.end() && entry->first.starts_with(start) && !MayStandForAnother(entry->second)) ++entry;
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
  // New components come first, so another first component shows that the index is out of date.
  if (FirstComponent() != newestIndexed) BuildDesignatorIndex();
  return designatorIndex->Find(designator);
}

void ReserveDesignator(std::string_view designator) {
  if (designatorIndex) designatorIndex->Reserve(designator);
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
    first.PinName = text;
    return first;
  }
  for (std::size_t at = end; at != std::string::npos; at = text.find_first_of(separators, at + 1)) {
    // Both texts have the same length, so one position serves both. "IC-A-7" is tried as "IC" with
    // "A-7", then as "IC-A" with "7"; when neither names a pad, the first split is the answer.
    ResolvedNode node{text.substr(0, at), nodeText.substr(at + 1)};
    node.Component = LookupDesignator(node.Designator);
    node.Pad = FindPadOfComponentByWholeName(node.Component, node.PinName);
    if (node.Pad) return node;
    if (at == end) first = node;
  }
  return first;
}

}  // namespace kdx
