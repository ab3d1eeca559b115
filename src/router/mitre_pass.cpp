// mitre_pass.cpp: replaces right-angle corners by slanting tracks or arcs.
#include "router/mitre_pass.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <map>
#include <tuple>
#include <vector>

#include "boarddb/arc.h"
#include "boarddb/board.h"
#include "boarddb/connection.h"
#include "boarddb/constructors.h"
#include "boarddb/extents.h"
#include "boarddb/lists.h"
#include "boarddb/recorders.h"
#include "boarddb/settings.h"
#include "boarddb/track.h"
#include "boarddb/walks.h"
#include "clearance/clearance_search.h"
#include "clearance/current_net.h"
#include "common/progress.h"
#include "common/units.h"
#include "router/route_run.h"
#include "router/router_copper.h"

namespace kdx {

// Lets pending messages in before the abort flag is read. An abort counts as no room, so callers
// lay nothing more.
bool IsArcClearForRoute(const Arc& arc) {
  PumpMessages();
  return !OperationAborted &&
         !FindClearanceViolation(BuildArcShape(&arc, LoadRuleClearances()), {.Net = GetCurrentNet()});
}

namespace {

bool UsesArcs() { return GetRouterSettings().UseArcs || GetRouterSettings().AddArcs; }

constexpr double shrinking = 0.8;
constexpr Length smallestMitre = Mil(1);

// The end of a track that meets others at a point.
struct TrackEnd {
  kdx::Track* Track;
  bool IsFirst;

  WorldPoint Here() const { return IsFirst ? WorldPoint{Track->X1, Track->Y1} : WorldPoint{Track->X2, Track->Y2}; }
  WorldPoint Other() const { return TrackEnd{Track, !IsFirst}.Here(); }
  Length LengthX() const { return std::abs(Track->X2 - Track->X1); }
  Length LengthY() const { return std::abs(Track->Y2 - Track->Y1); }
  bool IsLevel() const { return LengthY() == 0 && LengthX() > 0; }
  bool IsUpright() const { return LengthX() == 0 && LengthY() > 0; }
  bool IsSlanting() const { return LengthX() == LengthY() && LengthX() > 0; }
};

// The routed tracks of one connection by their ends.
class TrackEnds {
 public:
  // Takes a snapshot: tracks that are moved or added later are not filed anew, so SweepConnection
  // builds a table for each sweep.
  explicit TrackEnds(Connection* connection) {
    ForEachPrimitiveOfConnection(connection, [this](RoutedPrimitive* copper) {
      Track* const track = static_cast<Track*>(copper);
      if (copper->Kind != RecordKind::Track || !IsSignalLayer(copper->Layer)) return;
      tracks_.push_back(track);
      for (const bool isFirst : {true, false}) {
        const TrackEnd end{track, isFirst};
        ends_[KeyOf(track->Layer, end.Here())].push_back(end);
      }
    });
  }
  const std::vector<Track*>& Tracks() const { return tracks_; }

  // The end of the only other track that ends where this one does; nothing when there is none, or more than one.
  std::optional<TrackEnd> Partner(const TrackEnd& end) const {
    const auto found = ends_.find(KeyOf(end.Track->Layer, end.Here()));
    // A third track makes the point a junction; shifting two of the ends would cut the third one
    // off.
    if (found == ends_.end() || found->second.size() != 2) return std::nullopt;
    return found->second[0].Track == end.Track ? found->second[1] : found->second[0];
  }

 private:
  using Key = std::tuple<int, Length, Length>;
  static Key KeyOf(int layer, WorldPoint point) { return {layer, point.X, point.Y}; }

  std::vector<Track*> tracks_;
  std::map<Key, std::vector<TrackEnd>> ends_;
};

bool MayChange(const Track* track) {
  return IsLinked(track) && IsUnlocked(track) && !track->UserPlaced && !track->Polygon;
}

// Whether a pad, a via, a fill, an arc or the end of another route or of a track laid by hand lies between a corner and
// a point: that way must then stay.
bool IsWayNeeded(WorldPoint corner, WorldPoint to) {
  const auto isOnWay = [&](Length x, Length y) { return PointNearSegment(x, y, corner.X, corner.Y, to.X, to.Y, 2); };
  for (const PrimitiveHeader* near :
       QueryIndexWithShape(CapsuleShape(corner.X, corner.Y, to.X, to.Y, 1, MultiLayer), false)) {
    if (near->Kind == RecordKind::Pad || near->Kind == RecordKind::Via) {
      const Circle hole = GetHole(near);
      // At the corner the whole box of the pad or via counts, as its copper may reach well past
      // the hole. Elsewhere on the way the centre of the hole decides.
      if (PointInBox(corner.X, corner.Y, GetIndexBox(near)) || isOnWay(ToLength(hole.X), ToLength(hole.Y))) return true;
    } else if (near->Kind == RecordKind::Track) {
      const Track* track = static_cast<const Track*>(near);
      const bool endsHere = isOnWay(track->X1, track->Y1) || isOnWay(track->X2, track->Y2);
      // Track ends of this connection do not count, since the two tracks of the corner end here
      // themselves.
      if (endsHere && (track->UserPlaced || track->Connection != GetCurrentConnection())) return true;
    } else if (near->Net == GetCurrentNet()) {
      if (near->Kind == RecordKind::Fill) return true;
      if (near->Kind == RecordKind::Arc && static_cast<const Arc*>(near)->Connection != GetCurrentConnection())
        return true;
    }
  }
  return false;
}

// The quarter arc from `from`, where it leaves a level track, to `to`, where it meets an upright one.
Arc QuarterArc(WorldPoint from, WorldPoint to, int layer) {
  // The centre lies straight above or below `from` and level with `to`, which makes the arc
  // tangent to both tracks. This needs equal distances on both axes, and both callers of AddArc
  // give that.
  Arc arc;
  arc.X = from.X;
  arc.Y = to.Y;
  arc.Radius = std::abs(to.Y - from.Y);
  arc.Width = NetTrackWidth();
  arc.Layer = static_cast<std::int16_t>(layer);
  const int low = from.Y < to.Y ? 270 : 90, side = to.X > from.X ? 0 : 180;  // where `from` and `to` lie
  // Picks the order of the ends that spans 90 degrees counter-clockwise, not 270. From (0, 0) to
  // (10, 10) the centre is (0, 10), low is 270 and side 0; turn is 90, so the arc goes from 270 to
  // 0. With `to` at (10, -10) low is 90 and turn 270, so it goes from 0 to 90.
  const int turn = (side - low + 360) % 360;
  arc.StartAngle = turn == 90 ? low : side;
  arc.EndAngle = turn == 90 ? side : low;
  NormalizeArcAngles(&arc);
  return arc;
}

bool AddArc(WorldPoint from, WorldPoint to, int layer) {
  const Arc arc = QuarterArc(from, to, layer);
  return IsArcClearForRoute(arc) && AddRouterArc(arc.X, arc.Y, arc.Radius, arc.StartAngle, arc.EndAngle, layer);
}

WorldPoint Towards(WorldPoint from, WorldPoint to, Length distance) {
  const auto sign = [](Length difference) { return difference > 0 ? 1 : difference < 0 ? -1 : 0; };
  return {from.X + sign(to.X - from.X) * distance, from.Y + sign(to.Y - from.Y) * distance};
}

// Lays the new copper first and pulls the two old ends back after it, so a corner without room
// keeps its right angle. Both ends must lie at the same point, as Partner finds them.
bool MitreCorner(const TrackEnd& level, const TrackEnd& upright, Length size) {
  // Strictly shorter than both tracks, so that neither shrinks to nothing.
  if (size <= 0 || size >= level.LengthX() || size >= upright.LengthY()) return false;
  const WorldPoint corner = level.Here();
  const WorldPoint from = Towards(corner, level.Other(), size), to = Towards(corner, upright.Other(), size);
  if (IsWayNeeded(corner, from) || IsWayNeeded(corner, to)) return false;
  const int layer = level.Track->Layer;
  if (UsesArcs()) {
    if (!AddArc(from, to, layer)) return false;
  } else if (!IsTrackSegmentClear(from.X, from.Y, to.X, to.Y, layer) ||
             !AddRouterTrack(from.X, from.Y, to.X, to.Y, layer)) {
    return false;
  }
  MoveRouterTrackEnd(level.Track, level.IsFirst, from);
  MoveRouterTrackEnd(upright.Track, upright.IsFirst, to);
  return true;
}

// Without a fixed radius an arc starts with half of the shorter track, which leaves the other half
// for a corner at its far end: tracks of 100 and 60 give 30.
Length GetMitreSize(const TrackEnd& level, const TrackEnd& upright) {
  const RouterSettings& settings = GetRouterSettings();
  if (settings.FixedRadius) return settings.ArcRadius;
  return std::min(level.LengthX(), upright.LengthY()) / (UsesArcs() ? 2 : 1);
}

// Tries the starting size and then, with `shrink`, four fifths of the last one, until one fits or
// the least size is passed: 30, 24, 19, 15. ArcRadius is the lower limit for slanting tracks too.
bool MitreWithSizes(const TrackEnd& level, const TrackEnd& upright, bool shrink) {
  const Length least = std::max(GetRouterSettings().ArcRadius, smallestMitre);
  for (Length size = GetMitreSize(level, upright); size >= least && !OperationAborted;) {
    if (MitreCorner(level, upright, size)) return true;
    const Length smaller = ToLength(std::nearbyint(size * shrinking));
    // Rounding can give the same size again, as 1.6 becomes 2; stopping here keeps the loop from
    // running forever.
    if (!shrink || smaller >= size) return false;
    size = smaller;
  }
  return false;
}

// A slanting track between a level and an upright one that go on in its direction becomes an arc.
bool RoundSlant(const TrackEnds& ends, Track* slant) {
  const RouterSettings& settings = GetRouterSettings();
  const auto first = ends.Partner({slant, true}), second = ends.Partner({slant, false});
  if (!first || !second || first->IsLevel() == second->IsLevel()) return false;
  const TrackEnd &level = first->IsLevel() ? *first : *second, &upright = first->IsLevel() ? *second : *first;
  if (!level.IsLevel() || !upright.IsUpright()) return false;
  const WorldPoint from = level.Here(), to = upright.Here();
  const Length radius = std::abs(to.X - from.X);
  if (radius < std::max(settings.ArcRadius, smallestMitre) || (settings.FixedRadius && radius != settings.ArcRadius))
    return false;
  // The slant must carry on the way its neighbours run. A level track from X 0 to 10 with a slant
  // on to 20 passes; one that comes from 30 to 10 doubles back, and an arc could not continue it
  // smoothly.
  const auto turnsBack = [](Length before, Length at, Length after) { return (before < at) != (at < after); };
  if (turnsBack(level.Other().X, from.X, to.X) || turnsBack(upright.Other().Y, to.Y, from.Y)) return false;
  // The way is checked from both ends, because the test against the box of a pad looks only at the
  // first point. The arc ends where the slant did, so the neighbours stay as they are, and the
  // slant goes only once the arc is in.
  if (IsWayNeeded(from, to) || IsWayNeeded(to, from) || !AddArc(from, to, slant->Layer)) return false;
  RemoveRouterCopper(slant);
  return true;
}

// Whether anything was changed. Each track is changed once a sweep: the table holds its old ends.
bool SweepConnection(Connection* connection, bool shrink) {
  SetCurrentConnection(connection);
  const TrackEnds ends(connection);
  std::vector<const Track*> changed;
  const auto isOpen = [&](const Track* track) {
    // The search comes first, so a slant that this sweep has removed is not looked at again.
    return std::find(changed.begin(), changed.end(), track) == changed.end() && MayChange(track);
  };
  for (Track* track : ends.Tracks())
    for (const bool isFirst : {true, false}) {
      const TrackEnd end{track, isFirst};
      if (OperationAborted || !isOpen(track)) break;
      const auto partner = ends.Partner(end);
      if (!partner || !isOpen(partner->Track)) continue;
      // A corner is taken from its level track and passed over from the upright one, so it is not
      // tried twice in a sweep.
      if (!end.IsLevel() || !partner->IsUpright()) continue;
      if (!MitreWithSizes(end, *partner, shrink)) continue;
      changed.push_back(track);
      changed.push_back(partner->Track);
    }
  if (UsesArcs())
    for (Track* track : ends.Tracks()) {
      if (OperationAborted || !isOpen(track) || !TrackEnd{track, true}.IsSlanting()) continue;
      const auto first = ends.Partner({track, true}), second = ends.Partner({track, false});
      // A neighbour that was shortened above may no longer match the table; such a slant waits for
      // the next sweep.
      if (!first || !second || !isOpen(first->Track) || !isOpen(second->Track)) continue;
      if (RoundSlant(ends, track)) changed.push_back(track);
    }
  return !changed.empty();
}

// Each mitre uses up a right-angle corner and each rounding a slant, so the sweeps of a connection
// come to an end.
void SweepUntilDone(bool shrink) {
  for (Connection* connection = GetParkedConnections(); connection; AdvanceConnection(connection)) {
    if (!ConnectionPassesRouteFilter(connection)) continue;
    while (!OperationAborted && SweepConnection(connection, shrink)) {
    }
    if (OperationAborted) return;
  }
}

}  // namespace

void RunMitrePass() {
  // Corners are first tried at their starting size alone, and smaller ones follow where that
  // failed. A fixed radius allows a single size, so the second round is left out.
  SweepUntilDone(false);
  if (!GetRouterSettings().FixedRadius) SweepUntilDone(true);
  SetCurrentNet(nullptr);
}

}  // namespace kdx
