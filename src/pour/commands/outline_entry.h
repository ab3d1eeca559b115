// outline_entry.h: asks the user for the outline of a polygon, corner after corner.
#pragma once

#include <optional>

#include "boarddb/records.h"

namespace kdx {

// The corners in Vertices, the last one equal to the first, with their arcs; nothing when there is no outline. The
// rubber band has the given width. The layer is the one that was current at the end.
std::optional<Polygon> EnterPolygonOutline(Length trackWidth);

// The arcs that an outline holds belong to nobody until its polygon is on the board.
void FreeCornerArcs(Polygon& outline);

}  // namespace kdx
