// planes.h: the internal planes: which polygon of a plane holds a point, and which plane a pad joins.
#pragma once

#include <optional>
#include <utility>
#include <vector>

#include "boarddb/pad.h"

namespace kdx {

// Whether the point lies inside the outline or within 1 unit of it.
bool PointInPolygonOutline(Length x, Length y, const Polygon* polygon);
bool IsPointInPolygon(Length x, Length y, const Polygon* polygon);

// The innermost polygon of a plane that holds the point; null when none does.
Polygon* FindPlaneRegion(Length x, Length y, int plane);

using PlaneRegion = std::pair<int, const Polygon*>;  // a plane, and its polygon; null outside all polygons
// What a hole there can join; nothing inside a hatched polygon, which is drawn as copper of its own.
std::optional<PlaneRegion> FindPlaneCopper(Length x, Length y, int plane);
// What the pad is made to join.
std::optional<PlaneRegion> FindRegionOfPad(const Pad& pad);
// That region first, then what else the plated hole meets where it stands across an outline.
std::vector<PlaneRegion> FindRegionsAtHole(const Pad& pad);
// What the hole of a pad or via touches without being tied to it: its film leaves no room around it there.
std::vector<PlaneRegion> FindTouchedRegions(const PrimitiveHeader& drilled);
// Whether both pads are tied to the same plane in the same region, those on one side through a fan-out.
bool ArePadsJoinedByPlane(const Pad* a, const Pad* b);
Net* GetPlaneRegionNetAt(Length x, Length y, int planeConnection);

}  // namespace kdx
