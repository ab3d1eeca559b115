// polygon.h: the accessors of polygons, the outlines of copper pours.
#pragma once

#include "boarddb/primitive.h"

namespace kdx {

void SetPolygonArcsLayer(Polygon* polygon, int layer);  // of its corner arcs
inline Net* GetPolygonNet(const Polygon* polygon) { return GetNet(polygon); }

bool IsPoured(const PrimitiveHeader* copper);     // a track or arc that a polygon has made
bool IsOfPolygon(const PrimitiveHeader* copper);  // or a fill

// Vertices 0..LastVertex. The getters answer -1 for a vertex that isn't there.
Length GetPolygonVertexX(const Polygon* polygon, int vertex);
Length GetPolygonVertexY(const Polygon* polygon, int vertex);

}  // namespace kdx
