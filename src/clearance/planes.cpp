// planes.cpp: finds the polygon of a plane that holds a point.
#include "clearance/planes.h"

#include <algorithm>

#include "boarddb/arc.h"
#include "boarddb/polygon.h"
#include "boarddb/via.h"
#include "boarddb/walks.h"
#include "geometry/arcs.h"
#include "geometry/distances.h"

namespace kdx {

namespace {

// Whether the point lies right of the line through an edge, or above a horizontal one.
bool IsBeyond(Real x, Real y, WorldPoint a, WorldPoint b) {
  // A level edge has no slope to divide by, so the height alone decides: with a.Y = 5, y = 6 is
  // beyond and 5 is not.
  if (a.Y == b.Y) return y > a.Y;
  // With the lower end first, an edge rounds alike whichever way it is drawn. From (0, 0) to (10,
  // 20) at y = 10 the line stands at x = 5, and 6 is beyond.
  if (a.Y > b.Y) std::swap(a, b);
  return a.X + (y - a.Y) * (Real(b.X) - a.X) / (Real(b.Y) - a.Y) < x;
}

// Whether the point lies between an arc and its chord.
bool IsInBow(Length x, Length y, const Arc& arc, WorldPoint a, WorldPoint b) {
  if (Distance(x, y, arc.X, arc.Y) >= arc.Radius) return false;
  // The middle of the arc shows on which side of the chord the bow lies. Where both ends are one
  // point there is no chord, and the whole disc counts.
  const Real halfWay = arc.StartAngle + SweepBetween(arc.StartAngle, arc.EndAngle) / 2;
  const Point middle = PointOnCircle(arc.X, arc.Y, arc.Radius, halfWay);
  return a == b || IsBeyond(x, y, a, b) == IsBeyond(middle.X, middle.Y, a, b);
}

}  // namespace

// An edge that passes left of the point at its height flips the answer, so an odd number means
// inside. An arc edge counts by its chord, and flips once more for a point in its bow.
bool PointInPolygonOutline(Length x, Length y, const Polygon* polygon) {
  if (!polygon) return false;
  bool inside = false;
  const int last = std::min<int>(polygon->LastVertex, maxVertices - 1);
  for (int i = 0; i <= last; ++i) {  // the last vertex need not stand on the first one
    const WorldPoint a = polygon->Vertices[i > 0 ? i - 1 : std::max(last, 0)], b = polygon->Vertices[i];
    if (const Arc* arc = i > 0 ? polygon->CornerArcs[i] : nullptr) {
      if (PointToArcDistance(x, y, GeometryOf(*arc)) < 1) return true;
      if (IsInBow(x, y, *arc, a, b)) inside = !inside;
    } else if (PointToSegmentDistance(x, y, a.X, a.Y, b.X, b.Y) < 1) {
      return true;
    }
    // The lower end is left out, so a corner between two rising edges counts once: for edges from
    // 0 to 10 and from 10 to 20, y = 10 meets the first alone.
    if (y > std::min(a.Y, b.Y) && y <= std::max(a.Y, b.Y) && IsBeyond(x, y, a, b)) inside = !inside;
  }
  return inside;
}

bool IsPointInPolygon(Length x, Length y, const Polygon* polygon) {
  return polygon && PointInBox(x, y, GetOwnBox(polygon)) && PointInPolygonOutline(x, y, polygon);
}

Polygon* FindPlaneRegion(Length x, Length y, int plane) {
  Polygon* region = nullptr;
  if (!IsPlaneLayer(plane)) return region;
  ForEachPolygonOnLayer(
      [&](Polygon* polygon) {
        if (!IsPointInPolygon(x, y, polygon)) return;
        // A polygon takes over when its vertex 1 lies in the one held, so the inner of two nested
        // ones wins in either order of the walk. This needs outlines that do not cross.
        if (!region || IsPointInPolygon(polygon->Vertices[1].X, polygon->Vertices[1].Y, region)) region = polygon;
      },
      plane);
  return region;
}

std::optional<PlaneRegion> FindPlaneCopper(Length x, Length y, int plane) {
  const Polygon* polygon = FindPlaneRegion(x, y, plane);
  if (polygon && (polygon->HorizontalHatch || polygon->VerticalHatch)) return std::nullopt;
  return PlaneRegion{plane, polygon};
}

std::optional<PlaneRegion> FindRegionOfPad(const Pad& pad) {
  const int plane = PlaneLayerOfCode(pad.PlaneConnection);
  const bool isThrough = pad.Layer == KeepOutLayer || pad.Layer == MultiLayer;
  if (!plane || !isThrough || pad.HoleSize <= 0 || IsProxyPad(&pad)) return std::nullopt;
  return FindPlaneCopper(pad.X, pad.Y, plane);
}

namespace {

// What the edge of a hole meets there, beside what is known.
void AddRegionsAround(Length x, Length y, Length hole, int plane, std::vector<PlaneRegion>& regions) {
  Length line = 0;  // the widest that parts the plane
  ForEachPolygonOnLayer([&](const Polygon* polygon) { line = std::max(line, polygon->TrackWidth); }, plane);
  // The hole must get past half the line to meet the copper behind it, so its radius is cut by
  // that much: a hole of 40 and a line of 10 give 15.
  const Real reach = (Real(hole) - line) / 2;
  constexpr int places = 32;
  for (int i = 0; line > 0 && reach > 0 && i < places; ++i) {
    const Point at = PointOnCircle(x, y, reach, 360.0 * i / places);
    const auto met = FindPlaneCopper(ToLength(at.X), ToLength(at.Y), plane);
    if (met && std::ranges::count(regions, *met) == 0) regions.push_back(*met);
  }
}

}  // namespace

std::vector<PlaneRegion> FindRegionsAtHole(const Pad& pad) {
  const auto own = FindRegionOfPad(pad);
  if (!own) return {};
  std::vector<PlaneRegion> regions{*own};
  AddRegionsAround(pad.X, pad.Y, pad.HoleSize, own->first, regions);
  return regions;
}

std::vector<PlaneRegion> FindTouchedRegions(const PrimitiveHeader& drilled) {
  std::vector<PlaneRegion> regions;
  const auto add = [&](const auto& record, int tied) {
    if (record.HoleSize <= 0 || record.PlaneClearance > 0) return;
    for (int plane = FirstPlaneLayer; plane <= LastPlaneLayer; ++plane) {
      if (plane == tied) continue;
      // The centre needs no look for doubles, since entries from earlier planes differ in their
      // plane. It goes in first, so that the walk round the edge passes it over.
      if (const auto met = FindPlaneCopper(record.X, record.Y, plane)) regions.push_back(*met);
      AddRegionsAround(record.X, record.Y, record.HoleSize, plane, regions);
    }
  };
  if (drilled.Kind == RecordKind::Via) {
    if (const auto& via = static_cast<const Via&>(drilled); !IsBlindVia(&via)) add(via, 0);
  } else if (drilled.Kind == RecordKind::Pad) {
    if (const auto& pad = static_cast<const Pad&>(drilled); !IsProxyPad(&pad))
      add(pad, PlaneLayerOfCode(pad.PlaneConnection));
  }
  return regions;
}

bool ArePadsJoinedByPlane(const Pad* a, const Pad* b) {
  if (!a || !b) return false;
  const int plane = PlaneLayerOfCode(a->PlaneConnection);
  if (!plane || plane != PlaneLayerOfCode(b->PlaneConnection)) return false;
  const auto region = FindPlaneCopper(a->X, a->Y, plane);
  // Without the first test two empty answers would be equal, and pads in hatched polygons would
  // count as joined.
  return region && region == FindPlaneCopper(b->X, b->Y, plane);
}

Net* GetPlaneRegionNetAt(Length x, Length y, int planeConnection) {
  return GetPolygonNet(FindPlaneRegion(x, y, PlaneLayerOfCode(planeConnection)));
}

}  // namespace kdx
