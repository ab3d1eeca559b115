// old_copper.h: the copper that routes take the place of. The design gives places and sizes to the mil and is silent
// about holes, locks and pours: what comes back where it was is to be again what it was.
#pragma once

#include <array>
#include <unordered_map>

#include "boarddb/records.h"

namespace kdx {

class OldCopper {
 public:
  void Add(const Track& track);
  void Add(const Via& via);

  // The old one that the design shows as it shows this one, on the same net; null when this one is new.
  const Track* Find(const Track& track, const Net* net) const;
  const Via* Find(const Via& via, const Net* net) const;

 private:
  using Key = std::array<int, 6>;
  struct KeyHash {
    std::size_t operator()(const Key& key) const;
  };
  static Key KeyOf(const Track& track);
  static Key KeyOf(const Via& via);

  std::unordered_map<Key, Track, KeyHash> tracks_;
  std::unordered_map<Key, Via, KeyHash> vias_;
};

}  // namespace kdx
