// polygon_items.h: what the commands for any item do with a polygon. The pour fills these slots at start-up.
#pragma once

#include <functional>

#include "boarddb/records.h"

namespace kdx {

struct PolygonItemSlots {
  std::function<void(Polygon*)> Change = [](Polygon*) {}, Move = Change, Delete = Change;
};

inline PolygonItemSlots polygonItemSlots;

}  // namespace kdx
