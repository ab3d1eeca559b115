// polygon.h: the accessors of polygons, the outlines of copper pours.
#pragma once

#include "boarddb/primitive.h"

namespace kdx {

inline int GetPolygonLayer(const Polygon* polygon) { return FieldOf(polygon, &Polygon::Layer); }
inline int GetPolygonListLayer(const Polygon* polygon) { return FieldOf(polygon, &Polygon::Layer, MultiLayer); }
inline void SetPolygonLayer(Polygon* polygon, int layer) { SetPrimitiveLayer(polygon, layer); }
void SetPolygonArcsLayer(Polygon* polygon, int layer);  // of its corner arcs
inline Net* GetPolygonNet(const Polygon* polygon) { return GetNet(polygon); }
inline bool HasPolygonHorizontalHatch(const Polygon* polygon) { return FieldOf(polygon, &Polygon::HorizontalHatch); }
inline bool HasPolygonVerticalHatch(const Polygon* polygon) { return FieldOf(polygon, &Polygon::VerticalHatch); }
inline Length GetPolygonGrid(const Polygon* polygon) { return FieldOf(polygon, &Polygon::Grid); }
inline Length GetPolygonTrackWidth(const Polygon* polygon) { return FieldOf(polygon, &Polygon::TrackWidth); }
inline Length GetPolygonBoxX1(const Polygon* polygon) { return FieldOf(polygon, &Polygon::BoxX1); }
inline Length GetPolygonBoxY1(const Polygon* polygon) { return FieldOf(polygon, &Polygon::BoxY1); }
inline Length GetPolygonBoxX2(const Polygon* polygon) { return FieldOf(polygon, &Polygon::BoxX2); }
inline Length GetPolygonBoxY2(const Polygon* polygon) { return FieldOf(polygon, &Polygon::BoxY2); }

bool IsPoured(const PrimitiveHeader* copper);     // a track or arc that a polygon has made
bool IsOfPolygon(const PrimitiveHeader* copper);  // or a fill

// Vertices 0..LastVertex. The getters answer -1 for a vertex that isn't there.
inline int GetPolygonLastVertex(const Polygon* polygon) { return FieldOf(polygon, &Polygon::LastVertex); }
Length GetPolygonVertexX(const Polygon* polygon, int vertex);
Length GetPolygonVertexY(const Polygon* polygon, int vertex);

}  // namespace kdx
