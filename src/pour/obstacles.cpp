// obstacles.cpp: the copper that a pour has to keep clear of.
#include "pour/obstacles.h"

#include <algorithm>
#include <array>

#include "boarddb/pad.h"
#include "boarddb/polygon.h"

namespace kdx {

// Decides whether a piece of a pour comes too near to other copper, and collects the copper that
// the pour must go around. Candidates come from a spatial index, searched with the largest
// clearance; the exemptions and an exact measurement then narrow them down. Images are searched
// only after AddImages, and both forms of IsAmidImages need that call first, since they
// dereference the optional index. FindAlong extends the list that later stages of the pour walk.
HitList PourObstacles::FindNear(const ClearanceShape& shape, const SpatialIndex* among) const {
  return QueryIndexWithShape(shape, true, clearances_.Largest(), among);
}

bool PourObstacles::IsObstacle(const PrimitiveHeader& primitive) const {
  // Pads are settled before the exemptions, so a pad of the exempt net still counts as an
  // obstacle. Below them, the pour would run over the pads of its own net.
  if (primitive.Kind == RecordKind::Pad) return static_cast<const Pad&>(primitive).TopShape != ProxyShape;
  if (exemptions_.Replaced && PolygonOf(&primitive) == exemptions_.Replaced) return false;
  return !exemptions_.SameNet || primitive.Net != exemptions_.SameNet;
}

bool PourObstacles::IsBlocked(const PrimitiveHeader& piece, const Net* passedOver) const {
  const ClearanceShape shape = ShapeOf(piece);
  const auto isInTheWay = [&](const PrimitiveHeader* primitive) {
    return !(passedOver && primitive->Net == passedOver) && IsObstacle(*primitive) &&
           PrimitiveBlocksShape(primitive, shape, clearances_);
  };
  return std::ranges::any_of(FindNear(shape), isInTheWay) ||
         (images_ && std::ranges::any_of(FindNear(shape, &*images_), isInTheWay));
}

// Whether a single track is too near to all that lies between these points.
bool PourObstacles::IsAmid(const HitList& images, std::span<const Point> corners, Length width) const {
  constexpr Real roomForRounding = 10;  // of the points where pieces are cut
  // The smaller clearance serves tracks and arcs alike. With width 100 and clearances of 80 and
  // 120 the reach is 50 + 80 - 10 = 120.
  const Real reach = width / 2.0 + std::min(clearances_.TrackClearance, clearances_.ArcClearance) - roomForRounding;
  return std::ranges::any_of(images, [&](const PrimitiveHeader* image) {
    if (image->Kind != RecordKind::Track || !IsObstacle(*image)) return false;
    const ClearanceShape shape = BuildTrackShape(static_cast<const Track*>(image), clearances_);
    // All corners must be near the same track: the zone around one straight track is convex, so
    // what lies between the corners is in it, too. Corners near different tracks would prove
    // nothing.
    return std::ranges::all_of(corners, [&](Point at) { return DistanceToShape(shape, at.X, at.Y) <= reach; });
  });
}

namespace {

// Whether a test holds for something that goes from 0 to 1, or for each of the parts that it is halved into.
bool HoldsInParts(Real from, Real to, Real shortest, FunctionRef<bool(Real, Real)> test) {
  if (test(from, to)) return true;
  const Real middle = (from + to) / 2;
  // Halving stops before a part gets shorter than `shortest`: with 0.3, the whole is halved to 0.5
  // and no further. False therefore means undecided, not clear.
  return to - from >= 2 * shortest && HoldsInParts(from, middle, shortest, test) &&
         HoldsInParts(middle, to, shortest, test);
}

}  // namespace

bool PourObstacles::IsAmidImages(const Track& track) const {
  const Segment whole{Real(track.X1), Real(track.Y1), Real(track.X2), Real(track.Y2)};
  const auto at = [&](Real part) {
    return Point{whole.X1 + part * (whole.X2 - whole.X1), whole.Y1 + part * (whole.Y2 - whole.Y1)};
  };
  const Real length = Distance(whole.X1, whole.Y1, whole.X2, whole.Y2);
  return HoldsInParts(0, 1, track.Width / length, [&](Real from, Real to) {
    const std::array ends{at(from), at(to)};
    // Searching around one end is enough, as a track that covers the part has to be near both.
    return IsAmid(FindNear(CircleShape(ends[0].X, ends[0].Y, track.Width, track.Layer), &*images_), ends, track.Width);
  });
}

bool PourObstacles::IsAmidImages(const Arc& arc) const {
  const HitList near = FindNear(ShapeOf(arc), &*images_);
  const Real sweep = arc.EndAngle - arc.StartAngle + (arc.EndAngle < arc.StartAngle ? 360 : 0);
  return HoldsInParts(0, 1, 10 / sweep, [&](Real from, Real to) {
    const Real first = arc.StartAngle + from * sweep, half = (to - from) * sweep / 2;
    const auto at = [&](Real radius, Real angle) { return PointOnCircle(arc.X, arc.Y, radius, angle); };
    // The ends and the point where their tangents meet form a triangle around the arc. At a half
    // angle of 60 degrees that point would be two radii out, so wider parts are halved first.
    return half <= 30 && IsAmid(near,
                                std::array{at(arc.Radius, first), at(arc.Radius / CosDegrees(half), first + half),
                                           at(arc.Radius, first + 2 * half)},
                                arc.Width);
  });
}

void PourObstacles::FindAlong(const ClearanceShape& shape) {
  for (PrimitiveHeader* primitive : FindNear(shape))
    if (!listed_.contains(primitive) && IsObstacle(*primitive) && PrimitiveBlocksShape(primitive, shape, clearances_))
      Add(primitive);
}

void PourObstacles::Add(PrimitiveHeader* primitive) {
  if (listed_.insert(primitive).second) list_.push_back(primitive);
}

}  // namespace kdx
