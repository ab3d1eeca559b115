// polygon.h: the accessors of polygons, the outlines of copper pours.
#pragma once

#include "boarddb/primitive.h"

namespace kdx {

void SetPolygonArcsLayer(Polygon* polygon, int layer);  // of its corner arcs
inline Net* GetPolygonNet(const Polygon* polygon) { return GetNet(polygon); }

// The polygon that has poured a track, arc or fill; null for what was laid, and for all else.
Polygon* PolygonOf(const PrimitiveHeader* copper);
void SetPolygonOf(PrimitiveHeader* copper, Polygon* polygon);  // does nothing for all else
bool IsPoured(const PrimitiveHeader* copper);                  // a track or arc that a polygon has made
inline bool IsOfPolygon(const PrimitiveHeader* copper) { return PolygonOf(copper); }  // or a fill

}  // namespace kdx
