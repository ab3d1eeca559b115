// probes.cpp: lines that run out of a pad and step aside around what stands in their way.
#include "router/probes.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "boarddb/pad.h"
#include "boarddb/settings.h"
#include "clearance/record_shapes.h"
#include "common/progress.h"
#include "geometry/distances.h"
#include "geometry/intersections.h"
#include "router/route_grid.h"
#include "router/router_copper.h"

namespace kdx {

namespace {

// Leads a probe along a lane and bends it around obstacles, and finds where finished probes cross
// so that a path can be cut from them. Prober tries the straight way to the end first; when that
// is blocked it goes out at 45 degrees, along the obstacle and back to its line, then tries again
// from there. StepAround and GetExtent give the size of that detour. The obstacle comes through
// the shared HitPrimitive, which each call of IsClear resets.
constexpr double slant = 1.4142;

// The cross product is zero in line with the run, the dot product positive only ahead of its end.
// After (0,0) to (10,0), the point (25,0) gives 0 and 150 and fits; (5,0) gives 0 and -50 and
// doesn't.
bool IsLevelWith(const PathSegment& run, WorldPoint to) {
  const std::int64_t dx = std::int64_t{run.X2} - run.X1, dy = std::int64_t{run.Y2} - run.Y1;
  const std::int64_t nextX = std::int64_t{to.X} - run.X2, nextY = std::int64_t{to.Y} - run.Y2;
  return dx * nextY == dy * nextX && dx * nextX + dy * nextY > 0;
}

// HitPrimitive is null when nothing but the extra obstacle is in the way.
bool IsClear(WorldPoint from, WorldPoint to, int layer) {
  HitPrimitive = nullptr;
  return from == to || IsTrackSegmentClear(from.X, from.Y, to.X, to.Y, layer);
}

// A 45 degree line that crosses an axis at distance s from a point passes that point at about s /
// 1.4142. To pass 100 away, the probe therefore steps out by 141.
Length Slanting(Real length) { return ToLength(std::nearbyint(length * slant)); }

// How far from the middle of an obstacle a probe turns aside.
Length StepAround(const PrimitiveHeader* obstacle, const Lane& lane) {
  switch (obstacle->Kind) {
    case RecordKind::Pad: {
      const Pad* pad = static_cast<const Pad*>(obstacle);
      const Length halfX = GetPadExtentXOnLayer(pad, lane.Layer) / 2, halfY = GetPadExtentYOnLayer(pad, lane.Layer) / 2;
      // With halves 20 and 30 and clearance 10 the step is 70, so the slanting run passes the
      // corner about 14 away. A round pad needs less: 42 for the narrower half with its clearance,
      // and 10 for the difference of the halves, 52 together.
      if (GetPadShapeOnLayer(pad, lane.Layer) != RoundShape) return 2 * ClearanceToPad() + halfX + halfY;
      return Slanting(ClearanceToPad() + std::min(halfX, halfY)) + std::abs(halfX - halfY);
    }
    case RecordKind::Via: return Slanting(ClearanceToVia() + static_cast<const Via*>(obstacle)->Diameter / 2);
    case RecordKind::Track: return Slanting(ClearanceToTrack() + static_cast<const Track*>(obstacle)->Width / 2);
    case RecordKind::Arc: return Slanting(ClearanceToArc() + static_cast<const Arc*>(obstacle)->Width / 2);
    case RecordKind::String: return Slanting(ClearanceToText() + static_cast<const TextString*>(obstacle)->Height / 2);
    default: return 2 * ClearanceToFill();
  }
}

// The bare obstacle as seen from the probe: along the lane and across it.
struct Extent {
  Length near, far, low, high;
};

Extent GetPointExtent(const Lane& lane, WorldPoint point) {
  return {lane.Along(point), lane.Along(point), lane.Across(point), lane.Across(point)};
}

// Pads and vias shrink to their middle and tracks to their centre line, since StepAround adds
// their size. Going backwards swaps the ends: 30 and 80 along the lane become near 80, far 30.
Extent GetExtent(const PrimitiveHeader* obstacle, const Lane& lane, bool forwards) {
  WorldPoint a, b;
  if (obstacle->Kind == RecordKind::Pad) {
    const Pad* pad = static_cast<const Pad*>(obstacle);
    a = b = {pad->X, pad->Y};
  } else if (obstacle->Kind == RecordKind::Via) {
    const Via* via = static_cast<const Via*>(obstacle);
    a = b = {via->X, via->Y};
  } else if (obstacle->Kind == RecordKind::Track) {
    const Track* track = static_cast<const Track*>(obstacle);
    a = {track->X1, track->Y1};
    b = {track->X2, track->Y2};
  } else {
    const RealBox box = BuildShape(obstacle, lane.Layer).Box();
    a = {ToLength(box.X1), ToLength(box.Y1)};
    b = {ToLength(box.X2), ToLength(box.Y2)};
  }
  const auto [first, last] = std::minmax({lane.Along(a), lane.Along(b)});
  const auto [low, high] = std::minmax({lane.Across(a), lane.Across(b)});
  return {forwards ? first : last, forwards ? last : first, low, high};
}

class Prober {
 public:
  Prober(const Lane& lane, WorldPoint start, Length end, Length target, std::optional<WorldPoint> avoided)
      : lane_(lane),
        end_(end),
        target_(target),
        avoided_(avoided),
        line_(lane.Across(start)),
        forwards_(end >= lane.Along(start)) {
    list_.Layer = lane.Layer;
    list_.Start = start;
  }

  ProbeList Run() {
    // Each successful step aside ends further along the lane, so this can't go round in circles.
    // The list is returned even when the probe stops short; its End() tells how far it came.
    while (!OperationAborted && lane_.Along(list_.End()) != end_) {
      const WorldPoint at = list_.End(), goal = lane_.At(end_, lane_.Across(at));
      if (IsClear(at, goal, lane_.Layer)) {
        AddProbeSegment(list_, goal);
        break;
      }
      if (OperationAborted || !(HitPrimitive || avoided_) || !PassObstacle(at)) break;
    }
    return std::move(list_);
  }

 private:
  // Out at 45 degrees, along the obstacle and back, on the side of the target if there is room.
  bool PassObstacle(WorldPoint at) {
    const PrimitiveHeader* const obstacle = HitPrimitive;
    // Meeting the same obstacle again at once widens the step: with a grid of 10, by 10 the second
    // time and 20 the third. Without the test for segments, an extra obstacle met first, which is
    // null like the initial last_, would be widened already.
    growth_ = obstacle == last_ && !list_.Segments.empty() ? growth_ + ToLength(GetRouterSettings().RouteGrid) : 0;
    last_ = obstacle;
    const Extent extent = obstacle ? GetExtent(obstacle, lane_, forwards_) : GetPointExtent(lane_, *avoided_);
    const Length step = (obstacle ? StepAround(obstacle, lane_) : Slanting(ClearanceToTrack())) + growth_;
    const bool targetIsHigh = target_ >= lane_.Across(at);
    return StepAside(at, extent, step, targetIsHigh) || StepAside(at, extent, step, !targetIsHigh);
  }

  Length Snap(Length value, Length origin, bool up) const {
    return up ? SnapUpToRouteGrid(value, origin) : SnapDownToRouteGrid(value, origin);
  }

  bool StepAside(WorldPoint at, const Extent& extent, Length step, bool high) {
    const int ahead = forwards_ ? 1 : -1, aside = high ? 1 : -1;
    const Length line = lane_.Across(at);
    const Length outer = Snap((high ? extent.high : extent.low) + aside * step, lane_.OriginAcross(), high);
    const Length height = std::abs(outer - line);
    // A side is no use when its way falls on the line or across it: an obstacle with its high edge
    // at -50 and step 30 would put the high way at -20.
    if (height == 0 || (outer - line) * aside < 0 || std::abs(outer - line_) > largestSideStep) return false;
    const Length before = Snap(extent.near - ahead * height, lane_.OriginAlong(), !forwards_);
    const Length turn = Snap(extent.far, lane_.OriginAlong(), forwards_);
    const WorldPoint points[] = {lane_.At(before, line), lane_.At(before + ahead * height, outer),
                                 lane_.At(turn, outer), lane_.At(turn + ahead * height, line)};
    if ((before - lane_.Along(at)) * ahead < 0 || (end_ - (turn + ahead * height)) * ahead < 0) return false;
    WorldPoint from = at;
    // All four runs are checked before the first is added, so a blocked side leaves the list
    // unchanged for the other one.
    for (const WorldPoint& to : points) {
      if (!IsClear(from, to, lane_.Layer)) return false;
      from = to;
    }
    return std::all_of(std::begin(points), std::end(points), [&](WorldPoint to) { return AddProbeSegment(list_, to); });
  }

  Lane lane_;
  Length end_, target_;
  std::optional<WorldPoint> avoided_;
  Length line_;
  bool forwards_;
  ProbeList list_;
  const PrimitiveHeader* last_ = nullptr;
  Length growth_ = 0;
};

}  // namespace

bool AddProbeSegment(ProbeList& list, WorldPoint to) {
  const WorldPoint from = list.End();
  if (from == to) return true;
  // Comes before the test for room: a full list can still lengthen its last run.
  if (!list.Segments.empty() && IsLevelWith(list.Segments.back(), to)) {
    list.Segments.back().X2 = to.X;
    list.Segments.back().Y2 = to.Y;
    return true;
  }
  if (list.Segments.size() == ProbeList::capacity) return false;
  list.Segments.push_back({from.X, from.Y, to.X, to.Y, list.Layer});
  return true;
}

ProbeList RunProbe(const Lane& lane, WorldPoint start, Length end, Length target, std::optional<WorldPoint> avoided) {
  return Prober(lane, start, end, target, avoided).Run();
}

std::optional<WorldPoint> IntersectProbeLists(const ProbeList& a, const ProbeList& b) {
  std::optional<WorldPoint> crossing;
  for (const PathSegment& s : a.Segments)
    for (const PathSegment& t : b.Segments) {
      const auto found = SegmentIntersectionPoint({Real(s.X1), Real(s.Y1), Real(s.X2), Real(s.Y2)},
                                                  {Real(t.X1), Real(t.Y1), Real(t.X2), Real(t.Y2)});
      if (found) crossing = WorldPoint{ToLength(found->X), ToLength(found->Y)};
    }
  return crossing;
}

std::optional<WorldPoint> FindPointOnProbe(const ProbeList& list, const Lane& lane, Length along) {
  for (const PathSegment& s : list.Segments) {
    const WorldPoint from{s.X1, s.Y1}, to{s.X2, s.Y2};
    const auto [low, high] = std::minmax({lane.Along(from), lane.Along(to)});
    // Only runs parallel to the lane count; a slanting one differs across the lane from end to
    // end.
    if (along >= low && along <= high && lane.Across(from) == lane.Across(to)) return lane.At(along, lane.Across(from));
  }
  return std::nullopt;
}

Path ConnectPadToPoint(const ProbeList& list, WorldPoint point) {
  // The place where two long runs meet may lie a little beyond them: it is on the run that comes nearest.
  const auto last = std::ranges::min_element(list.Segments, {}, [&](const PathSegment& s) {
    // Rounding down makes distances below one unit equal, and min_element takes the first of
    // equals: with 0.7 to the second run and 0.2 to the third, the path ends on the second.
    return std::floor(PointToSegmentDistance(point.X, point.Y, s.X1, s.Y1, s.X2, s.Y2));
  });
  Path path(list.Segments.begin(), last);
  if (last != list.Segments.end() && WorldPoint{last->X1, last->Y1} != point)
    path.push_back({last->X1, last->Y1, point.X, point.Y, last->Layer});
  if (path.empty()) path.push_back(PointRun(point, list.Layer));
  return path;
}

}  // namespace kdx
