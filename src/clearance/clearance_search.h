// clearance_search.h: what comes too near to a shape.
// Never an obstacle is what the modes exempt, what is selected unless they say so, and what lies on no copper.
#pragma once

#include <map>
#include <optional>
#include <unordered_map>
#include <utility>
#include <vector>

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

// Knows where copper has only its own net around, as most of a pour has. The board is asked once for each part of it
// and must not change meanwhile, and all questions come with the same modes but for the net.
class RoomAroundNets {
 public:
  // False where nobody knows it, too: the shape has to be tested then.
  bool HasRoom(const ClearanceShape& shape, const ClearanceModes& modes);

 private:
  struct Surroundings {  // of a net on one layer
    int Questions = 0;
    std::unordered_map<int, std::vector<WorldBox>> Others;  // by the parts of the board
  };
  std::map<std::pair<const Net*, int>, Surroundings> nets_;
};

}  // namespace kdx
