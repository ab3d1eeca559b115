// shared_copper.cpp: gives routes of one net copper of their own, and takes away again what lies on each other.
#include "router/shared_copper.h"

#include <algorithm>
#include <array>
#include <deque>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <tuple>
#include <unordered_map>
#include <utility>
#include <vector>

#include "boarddb/connection.h"
#include "boarddb/pad.h"
#include "boarddb/polygon.h"
#include "boarddb/recorders.h"
#include "boarddb/walks.h"
#include "clearance/current_net.h"
#include "clearance/planes.h"
#include "clearance/record_shapes.h"
#include "clearance/spatial_index.h"
#include "common/function_ref.h"
#include "common/progress.h"
#include "geometry/distances.h"
#include "netlist/net_utilities.h"
#include "router/router_copper.h"
#include "router/track_lines.h"

namespace kdx {

namespace {

const Track* AsTrack(const PrimitiveHeader* piece) {
  return piece->Kind == RecordKind::Track ? static_cast<const Track*>(piece) : nullptr;
}

bool LiesOn(WorldPoint point, const PrimitiveHeader* piece, int layer) {
  if (const Track* track = AsTrack(piece))
    return track->Layer == layer && PointNearSegment(point.X, point.Y, track->X1, track->Y1, track->X2, track->Y2, 2);
  return PrimitiveTouchesShape(piece, CircleShape(point.X, point.Y, 1, layer));
}

// Where a track runs over a pad: near its centre, else wherever it does.
std::optional<WorldPoint> FindCrossing(const Track* track, const PrimitiveHeader* pad) {
  const WorldPoint nearest = NearestOnTrack(track, CentreOf(pad));
  if (LiesOn(nearest, pad, track->Layer)) return nearest;
  const WorldPoint found = NearestToShape(track, BuildShape(pad, track->Layer));
  return LiesOn(found, pad, track->Layer) ? std::optional(found) : std::nullopt;
}

// Where two pieces that touch are joined: in the middle of a hole, where a track passes the centre of a pad, else where
// one of them ends on the other. Nothing for tracks that merely cross, nor for what comes beside the middle of a via:
// it needs the track that leads there.
std::optional<WorldPoint> FindJoint(const PrimitiveHeader* a, const PrimitiveHeader* b) {
  for (const auto& [one, other] : {std::pair(a, b), std::pair(b, a)}) {
    const Track* const track = AsTrack(other);
    if (!track || AsTrack(one) || one->Kind == RecordKind::Arc) continue;
    const WorldPoint centre = CentreOf(one);
    if (LiesOn(centre, track, track->Layer)) return centre;
    if (one->Kind != RecordKind::Pad) continue;
    if (const std::optional<WorldPoint> crossing = FindCrossing(track, one)) return crossing;
  }
  for (const auto& [one, other] : {std::pair(a, b), std::pair(b, a)})
    if (const Track* track = AsTrack(one); track && other->Kind != RecordKind::Via)
      for (const WorldPoint end : EndsOf(track))
        if (LiesOn(end, other, track->Layer)) return end;
  return std::nullopt;
}

constexpr std::size_t mostPieces = 500;  // that a search looks at: large nets have thousands

struct SharedRun {
  const RoutedPrimitive* Copper;  // a track, or an arc, which is taken whole
  WorldPoint From, To;
};

// Poured copper and fills are nobody's route: they stay where they are, whatever the router rips up.
bool StaysAnyway(const PrimitiveHeader* copper) { return copper->Kind == RecordKind::Fill || IsPoured(copper); }

// Adds the runs along tracks and arcs of other routes by which a connection gets from one pad to the other; as few
// tracks as possible. Where they don't lead there, those to the first copper that stays anyway: true then, for the
// other pad has its own way to that.
bool AddRunsFrom(const Pad* from, const Pad* to, const Connection* connection, std::vector<SharedRun>& runs) {
  const Net* const net = GetConnectionNet(connection);
  struct Step {
    const PrimitiveHeader* Before = nullptr;
    WorldPoint Joint;
  };
  const auto isOthers = [&](const PrimitiveHeader* piece) {
    return (AsTrack(piece) || piece->Kind == RecordKind::Arc) &&
           static_cast<const RoutedPrimitive*>(piece)->Connection != connection;
  };
  std::unordered_map<const PrimitiveHeader*, Step> reached;
  std::deque<std::pair<const PrimitiveHeader*, Step>> waiting{{from, {}}};
  Step last;
  while (!waiting.empty() && !reached.contains(to) && reached.size() < mostPieces) {
    const auto [piece, step] = waiting.front();
    waiting.pop_front();
    if (!reached.try_emplace(piece, step).second) continue;
    const LayerSpan layers = GetShapeLayers(piece);
    for (int layer = layers.First; layer <= layers.Last; ++layer) {
      const ClearanceShape shape = BuildShape(piece, layer);
      for (const PrimitiveHeader* near : QueryIndexWithShape(shape, false)) {
        if (near->Net != net || near->Kind == RecordKind::String || reached.contains(near)) continue;
        if (StaysAnyway(near)) {
          if (last.Before || !PrimitiveTouchesShape(near, shape)) continue;
          last = {piece, AsTrack(piece) ? NearestToShape(AsTrack(piece), BuildShape(near, layer)) : WorldPoint{}};
        } else if (const std::optional<WorldPoint> joint = FindJoint(piece, near)) {
          isOthers(near) ? waiting.push_back({near, {piece, *joint}}) : waiting.push_front({near, {piece, *joint}});
        }
      }
    }
  }
  const auto end = reached.find(to);
  const bool endsBefore = end == reached.end() && last.Before;
  if (end != reached.end()) last = end->second;
  for (; last.Before; last = reached.at(last.Before))
    if (isOthers(last.Before))
      runs.push_back({static_cast<const RoutedPrimitive*>(last.Before), reached.at(last.Before).Joint, last.Joint});
  return endsBefore;
}

// What a connection needs of others to get from pad to pad.
std::vector<SharedRun> FindSharedRuns(const Connection* connection) {
  const Pad *const from = GetConnectionRealPadA(connection), *const to = GetConnectionRealPadB(connection);
  if (!from || !to || ArePadsJoinedByPlane(from, to)) return {};
  std::vector<SharedRun> runs;
  if (AddRunsFrom(from, to, connection, runs)) AddRunsFrom(to, from, connection, runs);
  return runs;
}

// What others cover already is cut off or goes.
void JoinLine(std::vector<Track*>& tracks) {
  std::stable_sort(tracks.begin(), tracks.end(), [](const Track* a, const Track* b) {
    const SpanOnLine one = GetSpanOnLine(a), other = GetSpanOnLine(b);
    return std::pair(one.Low, other.High) < std::pair(other.Low, one.High);
  });
  const Track* reach = tracks[0];  // the one that ends farthest
  for (std::size_t i = 1; i < tracks.size(); ++i) {
    Track* const track = tracks[i];
    const SpanOnLine span = GetSpanOnLine(track), before = GetSpanOnLine(reach);
    if (span.High <= before.High) {
      RemoveRouterCopper(track);
    } else {
      if (span.Low < before.High)
        MoveRouterTrackEnd(track, BeginsAtLowEnd(track), EndsOf(reach)[BeginsAtLowEnd(reach)]);
      reach = track;
    }
  }
}

void ForEachRoutedTrack(FunctionRef<void(Track*)> found) {
  ForEachSignalTrack([&](Track* track) {
    if (track->Connection && !track->UserPlaced && !track->Polygon && IsUnlocked(track)) found(track);
  });
}

// Of those that lie on each other one stays.
void JoinArcs() {
  std::map<std::tuple<const Net*, int, Length, Length, Length, Length, Real, Real>, Arc*> kept;
  std::vector<Arc*> needless;
  const auto mayGo = [](const Arc* arc) { return arc->Connection && IsUnlocked(arc); };
  ForEachArc([&](Arc* arc) {
    if (!arc->Net || arc->Polygon) return;
    Arc*& other = kept[{arc->Net, arc->Layer, arc->X, arc->Y, arc->Radius, arc->Width, arc->StartAngle, arc->EndAngle}];
    if (!other || !mayGo(arc)) std::swap(arc, other);
    if (arc && mayGo(arc)) needless.push_back(arc);
  });
  for (Arc* arc : needless) RemoveRouterCopper(arc);
}

}  // namespace

void GiveOwnCopper(Connection* connection) {
  if (!IsConnectionRouted(connection)) return;
  const std::vector<SharedRun> runs = FindSharedRuns(connection);
  if (runs.empty()) return;
  const CurrentNetScope net;
  SetCurrentConnection(connection);
  for (const SharedRun& run : runs)
    if (const Track* track = AsTrack(run.Copper)) {
      AddRouterTrack(run.From.X, run.From.Y, run.To.X, run.To.Y, track->Layer, track->Width);
    } else {
      const Arc& arc = *static_cast<const Arc*>(run.Copper);
      AddRouterArc(arc.X, arc.Y, arc.Radius, arc.StartAngle, arc.EndAngle, arc.Layer, arc.Width);
    }
}

void JoinCopper() {
  const AbortAside whole;
  JoinArcs();
  std::map<LineOfTracks, std::size_t> numbers;
  std::vector<std::vector<Track*>> lines;  // in the order of the board, so that the result is always the same
  std::set<PlaceOfTrack> others;           // that lie on no such line
  std::vector<Track*> doubles;
  ForEachRoutedTrack([&](Track* track) {
    const std::optional<LineOfTracks> line = LineOf(track);
    if (!line) {
      if (!others.insert(GetPlace(track)).second) doubles.push_back(track);
      return;
    }
    const std::size_t number = numbers.try_emplace(*line, lines.size()).first->second;
    if (number == lines.size()) lines.emplace_back();
    lines[number].push_back(track);
  });
  for (Track* track : doubles) RemoveRouterCopper(track);
  for (std::vector<Track*>& tracks : lines) JoinLine(tracks);
}

}  // namespace kdx
