// polygon.cpp: the accessors of polygons.
#include "boarddb/polygon.h"

#include <utility>

namespace kdx {

namespace {

bool HasVertex(const Polygon* polygon, int vertex) {
  return polygon && vertex >= 0 && vertex <= polygon->LastVertex && vertex < maxVertices;
}

}  // namespace

bool IsPoured(const PrimitiveHeader* copper) {
  return (copper->Kind == RecordKind::Track && static_cast<const Track*>(copper)->Polygon) ||
         (copper->Kind == RecordKind::Arc && static_cast<const Arc*>(copper)->Polygon);
}

bool IsOfPolygon(const PrimitiveHeader* copper) {
  return IsPoured(copper) || (copper->Kind == RecordKind::Fill && static_cast<const Fill*>(copper)->Polygon);
}

void SetPolygonArcsLayer(Polygon* polygon, int layer) {
  if (!polygon) return;
  for (int i = 0; i <= polygon->LastVertex; ++i) SetPrimitiveLayer(std::as_const(*polygon).CornerArcs[i], layer);
}

Length GetPolygonVertexX(const Polygon* polygon, int vertex) {
  return HasVertex(polygon, vertex) ? polygon->Vertices[vertex].X : -1;
}

Length GetPolygonVertexY(const Polygon* polygon, int vertex) {
  return HasVertex(polygon, vertex) ? polygon->Vertices[vertex].Y : -1;
}

}  // namespace kdx
