// polygon.cpp: the accessors of polygons.
#include "boarddb/polygon.h"

#include <utility>

namespace kdx {

namespace {

// Null for a kind that no polygon pours.
Polygon** PolygonField(PrimitiveHeader* copper) {
  switch (copper->Kind) {
    case RecordKind::Track: return &static_cast<Track*>(copper)->Polygon;
    case RecordKind::Arc: return &static_cast<Arc*>(copper)->Polygon;
    case RecordKind::Fill: return &static_cast<Fill*>(copper)->Polygon;
    default: return nullptr;
  }
}

}  // namespace

Polygon* PolygonOf(const PrimitiveHeader* copper) {
  // The cast only lets this reader share PolygonField with the setter; the field is read, not
  // written.
  Polygon* const* const field = PolygonField(const_cast<PrimitiveHeader*>(copper));
  return field ? *field : nullptr;
}

void SetPolygonOf(PrimitiveHeader* copper, Polygon* polygon) {
  if (Polygon** const field = PolygonField(copper)) *field = polygon;
}

// A fill gives false here even when a polygon has made it; IsOfPolygon gives true for it.
bool IsPoured(const PrimitiveHeader* copper) { return copper->Kind != RecordKind::Fill && PolygonOf(copper); }

void SetPolygonArcsLayer(Polygon* polygon, int layer) {
  if (!polygon) return;
  // LastVertex is an index, not a count: with 3 the arcs 0 to 3 are set, with -1 none.
  for (int i = 0; i <= polygon->LastVertex; ++i) SetPrimitiveLayer(std::as_const(*polygon).CornerArcs[i], layer);
}

}  // namespace kdx
