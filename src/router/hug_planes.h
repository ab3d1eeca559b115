// hug_planes.h: how near the cells of a layer lie to copper, for routing along obstacles or away from them.
#pragma once

#include "boarddb/records.h"

namespace kdx {

// Raises (1) or lowers (-1) the counts around a track, and around a pad while tracks are to keep away from obstacles.
// Does nothing without hug planes.
void AddToHugPlane(const PrimitiveHeader* primitive, int weight);

// 0 outside the map and without the plane.
int ReadHugCount(int layer, int x, int y);

}  // namespace kdx
