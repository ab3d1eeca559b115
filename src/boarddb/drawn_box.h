// drawn_box.h: what a repaint must cover when a record has changed.
#pragma once

#include "boarddb/records.h"

namespace kdx {

inline constexpr WorldBox nowhereDrawn{maxCoordinate, maxCoordinate, -maxCoordinate, -maxCoordinate};

// The record with its masks and with the lines of the connections that end at it.
WorldBox GetDrawnBox(Record* record);

}  // namespace kdx
