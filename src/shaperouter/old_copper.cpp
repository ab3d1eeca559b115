// old_copper.cpp: copper is looked for among that of its net, in the order of the keys.
#include "shaperouter/old_copper.h"

#include <algorithm>

#include "boarddb/pool.h"
#include "shaperouter/design_names.h"

namespace kdx {

OldCopper::~OldCopper() {
  for (const auto& [net, old] : nets_)
    for (const auto& [key, copper] : old.Copper) ReleaseRecord(copper);
}

OldCopper::Key OldCopper::KeyOf(const RoutedPrimitive* copper) {
  if (copper->Kind == RecordKind::Via) {
    const auto* via = static_cast<const Via*>(copper);
    return {-via->DrillPair, DesignMils(via->Diameter), DesignMils(via->X), DesignMils(via->Y)};
  }
  const auto* track = static_cast<const Track*>(copper);
  std::pair a(DesignMils(track->X1), DesignMils(track->Y1)), b(DesignMils(track->X2), DesignMils(track->Y2));
  if (b < a) std::swap(a, b);
  return {track->Layer, DesignMils(track->Width), a.first, a.second, b.first, b.second};
}

void OldCopper::Add(RoutedPrimitive* copper) {
  KeepRecord(copper);
  nets_[copper->Net].Copper.emplace_back(KeyOf(copper), copper);
}

const RoutedPrimitive* OldCopper::Take(const RoutedPrimitive* copper, const Net* net) {
  const auto found = nets_.find(net);
  if (found == nets_.end()) return nullptr;
  auto& [all, isTaken] = found->second;
  if (isTaken.empty()) {
    std::stable_sort(all.begin(), all.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
    isTaken.resize(all.size());
  }
  const Key key = KeyOf(copper);
  auto old = std::lower_bound(all.begin(), all.end(), key, [](const auto& a, const Key& b) { return a.first < b; });
  for (; old != all.end() && old->first == key; ++old)
    if (!isTaken[old - all.begin()]) {
      isTaken[old - all.begin()] = true;
      return old->second;
    }
  return nullptr;
}

}  // namespace kdx
