// old_copper.cpp: copper is found again by its layer, place and size in the design.
#include "shaperouter/old_copper.h"

#include <utility>

#include "shaperouter/design_names.h"

namespace kdx {

std::size_t OldCopper::KeyHash::operator()(const Key& key) const {
  std::uint64_t hash = 0;
  for (const int part : key) hash = (hash ^ std::uint32_t(part)) * 0x9E3779B97F4A7C15u, hash ^= hash >> 32;
  return hash;
}

OldCopper::Key OldCopper::KeyOf(const Track& track) {
  std::pair a(DesignMils(track.X1), DesignMils(track.Y1)), b(DesignMils(track.X2), DesignMils(track.Y2));
  if (b < a) std::swap(a, b);
  return {track.Layer, DesignMils(track.Width), a.first, a.second, b.first, b.second};
}

OldCopper::Key OldCopper::KeyOf(const Via& via) {
  return {via.DrillPair, DesignMils(via.Diameter), DesignMils(via.X), DesignMils(via.Y)};
}

void OldCopper::Add(const Track& track) { tracks_.emplace(KeyOf(track), track); }
void OldCopper::Add(const Via& via) { vias_.emplace(KeyOf(via), via); }

const Track* OldCopper::Find(const Track& track, const Net* net) const {
  const auto found = tracks_.find(KeyOf(track));
  return found != tracks_.end() && found->second.Net == net ? &found->second : nullptr;
}

const Via* OldCopper::Find(const Via& via, const Net* net) const {
  const auto found = vias_.find(KeyOf(via));
  return found != vias_.end() && found->second.Net == net ? &found->second : nullptr;
}

}  // namespace kdx
