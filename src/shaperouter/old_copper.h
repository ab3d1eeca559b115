// old_copper.h: the copper that routes take the place of. The design gives places and sizes to the mil and is silent
// about holes, locks and pours: what comes back where it was is to be again what it was.
#pragma once

#include <array>
#include <unordered_map>
#include <utility>
#include <vector>

#include "boarddb/records.h"

namespace kdx {

class OldCopper {
 public:
  OldCopper() = default;
  ~OldCopper();
  OldCopper(const OldCopper&) = delete;
  OldCopper& operator=(const OldCopper&) = delete;

  void Add(RoutedPrimitive* copper);  // a track or via with a net
  // The old one of this net that the design shows as it shows `copper`; null when that is new. Each comes back once.
  const RoutedPrimitive* Take(const RoutedPrimitive* copper, const Net* net);

 private:
  using Key = std::array<int, 6>;  // layer, size and place in the design
  struct OfNet {
    std::vector<std::pair<Key, RoutedPrimitive*>> Copper;
    std::vector<bool> IsTaken;  // once it is sorted
  };
  static Key KeyOf(const RoutedPrimitive* copper);

  std::unordered_map<const Net*, OfNet> nets_;
};

}  // namespace kdx
