// redundant_copper.h: old copper that a new way has made needless.
#pragma once

#include <vector>

#include "boarddb/records.h"

namespace kdx {

struct CopperPoint {
  WorldPoint At;
  int Layer = 0;
};

// A way was laid from `start` to `end`. Where `old` copper of the same net led there before, what has become a loop or
// leads nowhere now is deleted, recorded. Nothing that was joined comes apart.
void RemoveRedundantCopper(const std::vector<RoutedPrimitive*>& old, const CopperPoint& start, const CopperPoint& end);

}  // namespace kdx
