// clearance_search.h: what comes too near to a shape.
// Never an obstacle is what the modes exempt (search_modes.h), what is selected unless they say so, and what lies on no
// copper.
#pragma once

#include "clearance/record_shapes.h"
#include "clearance/search_modes.h"
#include "clearance/spatial_index.h"
#include "common/function_ref.h"

namespace kdx {

// The first obstacle of the last search that found one.
extern PrimitiveHeader* HitPrimitive;

// Whether anything but `except` overlaps the shape, which carries its own clearance. Pads are looked at first.
// `useCache`: among the candidates of the last search, while there is a spatial index.
bool FindClearanceViolation(const ClearanceShape& shape, bool useCache = false,
                            const PrimitiveHeader* except = nullptr);

// Every obstacle, one after the other.
void ForEachClearanceViolation(const ClearanceShape& shape, const PrimitiveHeader* except,
                               FunctionRef<void(PrimitiveHeader*)> visit);

inline const HitList& GetClearanceHitCache() { return HitListCache; }
inline void ClearClearanceHitCache() { HitListCache.clear(); }

// One more obstacle, on all layers, for FindClearanceViolation. It is no primitive: HitPrimitive stays.
void SetExtraObstacleCircle(Length x, Length y, Length radius);
void ClearExtraObstacle();

}  // namespace kdx
