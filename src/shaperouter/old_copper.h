// old_copper.h: the copper that routes take the place of. The design is silent about holes, pours and teardrops, and
// routers round: what comes back where it was is to be again what it was.
#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "boarddb/records.h"

namespace kdx {

// What no routes take the place of. The router is told to leave it alone, and may give it back whole, in pieces, or not
// at all.
bool StaysUnderRoutes(const PrimitiveHeader* copper);

class OldCopper {
 public:
  OldCopper() = default;
  ~OldCopper();
  OldCopper(const OldCopper&) = delete;
  OldCopper& operator=(const OldCopper&) = delete;

  void Add(RoutedPrimitive* copper);  // a track or via with a net
  // The old one of this net that differs from `copper` by no more than the tolerance, at most half a square; null when
  // that is new. Each comes back once.
  const RoutedPrimitive* Take(const RoutedPrimitive* copper, const Net* net, Length tolerance);

  static constexpr Length square = 20000;

 private:
  std::vector<RoutedPrimitive*> all_;
  std::unordered_multimap<std::uint64_t, RoutedPrimitive*> squares_;  // by where the middle lies
};

}  // namespace kdx
