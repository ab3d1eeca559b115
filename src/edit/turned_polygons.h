// turned_polygons.h: polygons that were turned with the selection.
#pragma once

#include "geometry/types.h"

namespace kdx {

// Fills have no angle: what the selected polygons have poured with them is poured anew after a turn by this one, unless
// that is a quarter. The last thing that a command does, for when the user stops it, all of the open step is taken
// back.
void PourTurnedPolygons(Real angle);

}  // namespace kdx
