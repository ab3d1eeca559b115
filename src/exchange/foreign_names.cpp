// foreign_names.cpp: gives nets and patterns the names that a board keeps.
#include "exchange/foreign_names.h"

#include "boarddb/component.h"
#include "boarddb/constructors.h"
#include "boarddb/net.h"
#include "common/kept_names.h"

namespace kdx {

namespace {

// Gives nets and patterns their foreign names at once and keeps each full name beside its record.
// TellApart goes over both lists at the end and renames the records whose names KeptNames has
// marked.
template <class T>
void GiveKeptNames(const std::vector<std::pair<T*, std::string>>& records, std::size_t length,
                   void (*setName)(T*, std::string_view)) {
  KeptNames names(length);
  // All names go in before the first is asked about, so each is judged against the whole list.
  for (const auto& [record, name] : records) names.Add(name);
  for (const auto& [record, name] : records)
    if (names.IsMarked(name)) setName(record, names.Of(name));
}

}  // namespace

Net* ForeignNames::NewNet(std::string_view name) {
  Net* const net = NewNetAndAdd();
  if (!net) return nullptr;
  SetNetName(net, name);
  netNames_.emplace_back(net, name);
  // A second net of the same name leaves the first in the map, and NetOf goes on returning that
  // one.
  nets_.emplace(name, net);
  return net;
}

Net* ForeignNames::NetOf(std::string_view name) {
  const auto found = nets_.find(std::string(name));
  return found == nets_.end() ? NewNet(name) : found->second;
}

void ForeignNames::SetPattern(Component* component, std::string_view name) {
  SetComponentPattern(component, name);
  if (component) patternNames_.emplace_back(component, name);
}

void ForeignNames::TellApart() {
  GiveKeptNames(netNames_, netNameLength, SetNetName);
  GiveKeptNames(patternNames_, patternNameLength, SetComponentPattern);
}

}  // namespace kdx
