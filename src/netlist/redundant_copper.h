// redundant_copper.h: old copper that has become needless.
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

// The pad has left this net, whose routes would join it with what comes: those that touch it are deleted, with what
// leads nowhere then, recorded.
void RemoveCopperAtPad(const Pad* pad, const Net* former);

// Of this copper of a net, what leads nowhere is deleted, recorded, with the copper that leads there alone.
void RemoveDeadEnds(const Net* net, const std::vector<PrimitiveHeader*>& copper);

}  // namespace kdx
