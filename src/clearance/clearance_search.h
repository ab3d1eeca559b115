// clearance_search.h: what comes too near to a shape.
// Never an obstacle is what the modes exempt, what is selected unless they say so, and what lies on no copper.
#pragma once

#include <optional>

#include "clearance/record_shapes.h"
#include "clearance/spatial_index.h"
#include "common/function_ref.h"

namespace kdx {

struct ClearanceModes {
  const kdx::Net* Net = nullptr;        // exempt is its copper; without a net, what has none but outlines
  bool ExemptOnlyWithNet = false;       // without a net nothing is exempt
  std::optional<int> Tag = {};          // what has another one is not exempt
  bool SingleLayerPadsCollide = false;  // a pad that is not on layer 34 is an obstacle, exempt or not
  bool IgnoreKeepOut = false;           // nothing on the keep-out layer counts
  bool SelectedCollide = false;         // what is selected is an obstacle like everything else
};

// The first thing but `except` that overlaps the shape, which carries its own clearance; null when there is room. Pads
// are looked at first.
PrimitiveHeader* FindClearanceViolation(const ClearanceShape& shape, const ClearanceModes& modes,
                                        const PrimitiveHeader* except = nullptr);

// Every obstacle, one after the other.
void ForEachClearanceViolation(const ClearanceShape& shape, const ClearanceModes& modes, const PrimitiveHeader* except,
                               FunctionRef<void(PrimitiveHeader*)> visit);

}  // namespace kdx
