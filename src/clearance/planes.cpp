// planes.cpp: finds the polygon of a plane that holds a point.
#include "clearance/planes.h"

#include "boarddb/polygon.h"
#include "boarddb/walks.h"
#include "common/progress.h"
#include "geometry/distances.h"

namespace kdx {

bool PointInPolygonOutline(Length x, Length y, const Polygon* polygon) {
  if (!polygon) return false;
  bool inside = false;
  const int last = std::min<int>(polygon->LastVertex, maxVertices - 1);
  for (int i = 1; i <= last; ++i) {
    WorldPoint a = polygon->Vertices[i - 1], b = polygon->Vertices[i];
    if (PointToSegmentDistance(x, y, a.X, a.Y, b.X, b.Y) < 1) return true;
    if (a.Y > b.Y) std::swap(a, b);
    if (y <= a.Y || y > b.Y) continue;
    const Real edgeX = a.X + (Real(y) - a.Y) * (Real(b.X) - a.X) / (Real(b.Y) - a.Y);
    if (edgeX < x) inside = !inside;
  }
  return inside;
}

bool IsPointInPolygon(Length x, Length y, const Polygon* polygon) {
  return polygon && PointInBox(x, y, GetOwnBox(polygon)) && PointInPolygonOutline(x, y, polygon);
}

int PlaneLayerOfCode(int code) {
  return code >= 1 && code <= 12 && code % 3 != 0 ? FirstPlaneLayer + (code - 1) / 3 : 0;
}

Polygon* FindPlaneRegion(Length x, Length y, int plane) {
  Polygon* region = nullptr;
  if (!IsPlaneLayer(plane)) return region;
  const AbortAside whole;
  ForEachPolygonOnLayer(
      [&](Polygon* polygon) {
        if (!IsPointInPolygon(x, y, polygon)) return;
        if (!region || IsPointInPolygon(polygon->Vertices[1].X, polygon->Vertices[1].Y, region)) region = polygon;
      },
      plane);
  return region;
}

bool ArePadsJoinedByPlane(const Pad* a, const Pad* b) {
  if (!a || !b) return false;
  const int plane = PlaneLayerOfCode(a->PlaneConnection);
  return plane && plane == PlaneLayerOfCode(b->PlaneConnection) &&
         FindPlaneRegion(a->X, a->Y, plane) == FindPlaneRegion(b->X, b->Y, plane);
}

Net* GetPlaneRegionNetAt(Length x, Length y, int planeConnection) {
  return GetPolygonNet(FindPlaneRegion(x, y, PlaneLayerOfCode(planeConnection)));
}

}  // namespace kdx
