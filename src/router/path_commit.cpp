// path_commit.cpp: what a path comes too near to, and its way onto the board.
#include "router/path_commit.h"

#include <algorithm>

#include "boarddb/board.h"
#include "boarddb/connection.h"
#include "boarddb/pad.h"
#include "boarddb/via.h"
#include "clearance/current_net.h"
#include "clearance/record_shapes.h"
#include "clearance/spatial_index.h"
#include "geometry/distances.h"
#include "netlist/net_utilities.h"
#include "router/grid_run.h"
#include "router/router_copper.h"

namespace kdx {

namespace {

// A pad that has copper at the point on both layers, or a via that already joins them.
bool ChangesLayersHere(const PrimitiveHeader* copper, Length x, Length y, int first, int last) {
  if (copper->Kind == RecordKind::Via) {
    const Via* via = static_cast<const Via*>(copper);
    return IsSamePlace({via->X, via->Y}, {x, y}) && GetViaFirstLayer(via) <= first && GetViaLastLayer(via) >= last;
  }
  // Copper on a single layer can't join two, so only pads on MultiLayer go on to the test of both
  // layers.
  if (copper->Kind != RecordKind::Pad || copper->Layer != MultiLayer) return false;
  const Pad* pad = static_cast<const Pad*>(copper);
  const auto isOn = [&](int layer) { return PadTouchesShape(pad, CircleShape(x, y, 1, layer)); };
  return !IsProxyPad(pad) && isOn(first) && isOn(last);
}

struct LayerStep {
  Length x, y;
  int first, last;
};

// Where the path needs a new via.
std::vector<LayerStep> FindNewVias(const Path& path) {
  std::vector<LayerStep> steps;
  for (std::size_t i = 1; i < path.size(); ++i) {
    // Each run begins where the one before ends, so the layer changes at the start of run i.
    // Sorting makes a step from 5 to 2 the same as one from 2 to 5.
    const auto [first, last] = std::minmax({path[i - 1].Layer, path[i].Layer});
    if (first != last && !FindOwnHole(path[i].X1, path[i].Y1, first, last))
      steps.push_back({path[i].X1, path[i].Y1, first, last});
  }
  return steps;
}

// At both ends of a path a short run may stay within the pad where the layer changes: nobody needs it.
Path WithoutStubs(Path path) {
  const auto isStub = [](const PathSegment& run, const PathSegment& next) {
    if (run.Layer == next.Layer) return false;
    const auto [first, last] = std::minmax({run.Layer, next.Layer});
    // The same record has to answer at both ends; a run from one pad to another is no stub.
    const PrimitiveHeader* pad = FindOwnHole(run.X1, run.Y1, first, last);
    return pad && pad == FindOwnHole(run.X2, run.Y2, first, last);
  };
  if (path.size() > 1 && isStub(path[0], path[1])) path.erase(path.begin());
  // The size is asked again because a path of two runs may be down to one by now. The neighbour on
  // the inner side is passed as `next`.
  if (path.size() > 1 && isStub(path.back(), path[path.size() - 2])) path.pop_back();
  return path;
}

bool TurnsBack(const PathSegment& run, const PathSegment& next) {
  const double x = double(run.X2) - run.X1, y = double(run.Y2) - run.Y1;
  const double nextX = double(next.X2) - next.X1, nextY = double(next.Y2) - next.Y1;
  // Parallel and pointing the other way: (10, 0) followed by (-4, 0) has equal cross products and
  // a scalar product of -40. A run without length gives 0 and does not count.
  return run.Layer == next.Layer && x * nextY == y * nextX && x * nextX + y * nextY < 0;
}

// Where a path turns back on itself, it would leave an end in the air.
Path WithoutFolds(const Path& path) {
  Path straight;
  for (PathSegment run : path) {
    // The two runs become one from the start of the first to the end of the second: 0 to 10 and 10
    // to 6 give 0 to 6. The merged run may turn back on the one before it, so the test is
    // repeated.
    while (!straight.empty() && TurnsBack(straight.back(), run)) {
      run.X1 = straight.back().X1;
      run.Y1 = straight.back().Y1;
      straight.pop_back();
    }
    const bool isPoint = run.X1 == run.X2 && run.Y1 == run.Y2;
    // A point is kept only at the beginning or where it brings another layer, since it then tells
    // where a via belongs.
    if (!isPoint || straight.empty() || straight.back().Layer != run.Layer) straight.push_back(run);
  }
  return straight;
}

bool IsInReachOfBoards(const PathSegment& run) {
  const WorldPoint edge = CurrentBoard->SnapShift;
  // Both limits are included: from the edge itself up to maxCoordinate beyond it.
  const auto isInside = [](Length place, Length low) { return place >= low && place - low <= maxCoordinate; };
  return isInside(run.X1, edge.X) && isInside(run.X2, edge.X) && isInside(run.Y1, edge.Y) && isInside(run.Y2, edge.Y);
}

// The holes of one path need room between them, too.
bool AreApart(const std::vector<LayerStep>& vias) {
  // Measured from centre to centre: with a hole of 20 and a holeDistance of 10, vias 30 apart pass
  // and 29 apart do not.
  const Real reach = NetViaHole() + holeDistance;
  for (std::size_t i = 0; i < vias.size(); ++i)
    for (std::size_t k = 0; k < i; ++k)
      if (Distance(vias[i].x, vias[i].y, vias[k].x, vias[k].y) < reach) return false;
  return true;
}

}  // namespace

const PrimitiveHeader* FindOwnHole(Length x, Length y, int layerA, int layerB) {
  // Callers may give the layers in either order; the test of a via's span needs the lower one
  // first.
  const auto [first, last] = std::minmax({layerA, layerB});
  for (const PrimitiveHeader* copper : QueryIndexWithShape(CircleShape(x, y, 1, MultiLayer), false))
    if (copper->Net == GetCurrentNet() && ChangesLayersHere(copper, x, y, first, last)) return copper;
  return nullptr;
}

std::optional<std::vector<RoutedPrimitive*>> CommitPath(const Path& found, bool across) {
  // Folds go first, because merging them can leave a short run at an end that is then a stub.
  const Path path = WithoutStubs(WithoutFolds(found));
  const std::vector<LayerStep> vias = FindNewVias(path);
  // Cleared so that a refusal for another reason, such as two vias too close together, does not
  // point to an earlier obstacle.
  HitPrimitive = nullptr;
  const auto isFree = [&] {
    std::vector<Connection*> crossed;
    // Only the answer counts here; the list of crossed connections is dropped. FindDisplaced tests
    // the new vias as well.
    if (across) return FindDisplaced(path, crossed);
    return std::all_of(path.begin(), path.end(),
                       [](const PathSegment& s) { return IsTrackSegmentClear(s.X1, s.Y1, s.X2, s.Y2, s.Layer); }) &&
           std::all_of(vias.begin(), vias.end(),
                       [](const LayerStep& s) { return IsViaSiteClear(s.x, s.y, s.first, s.last); });
  };
  const bool mayLie =
      (vias.empty() || AreViasAllowed()) && AreApart(vias) && std::all_of(path.begin(), path.end(), IsInReachOfBoards);
  // Everything is tested before the first piece is added, so a refusal leaves the board as it was.
  if (!mayLie || !isFree()) return std::nullopt;
  std::vector<RoutedPrimitive*> added;
  for (const PathSegment& s : path) added.push_back(AddRouterTrack(s.X1, s.Y1, s.X2, s.Y2, s.Layer));
  for (const LayerStep& s : vias) added.push_back(AddRouterVia(s.x, s.y, s.first, s.last));
  // A run without length leaves a null here. The list may end up empty, which is still a success,
  // unlike nullopt.
  std::erase(added, nullptr);
  return added;
}

bool IsRunClear(const PathSegment& run) {
  bool isClear = true;
  gridRun.Obstacles.ForEachObstacle(TrackTestShape(run.X1, run.Y1, run.X2, run.Y2, run.Layer), false,
                                    [&](const PrimitiveHeader*) { return isClear = false; });
  return isClear;
}

RoomForRun FindRoom(const PathSegment& run, bool mayDisplace) {
  RoomForRun room = RoomForRun::Free;
  const ClearanceShape shape = TrackTestShape(run.X1, run.Y1, run.X2, run.Y2, run.Layer);
  gridRun.Obstacles.ForEachNear(shape, [&](const PrimitiveHeader* copper, const ClearanceShape& taken) {
    const bool mayStay = IsOwnCopper(copper, false) || (mayDisplace && RemovableOwner(copper));
    // Foreign copper that is near but does not overlap changes nothing. Own or removable copper
    // makes the room Shared even without overlap, and the walk goes on, as a later piece may still
    // make it Taken.
    if (!mayStay && !ShapesOverlap(taken, shape)) return true;
    room = mayStay ? RoomForRun::Shared : RoomForRun::Taken;
    return mayStay;
  });
  return room;
}

bool IsViaClear(Length x, Length y, int layer) {
  bool isClear = true;
  gridRun.Obstacles.ForEachObstacle(ViaTestShape(x, y, layer), true,
                                    [&](const PrimitiveHeader*) { return isClear = false; });
  return isClear;
}

namespace {

bool AddOwners(const ClearanceShape& shape, bool isVia, std::vector<Connection*>& displaced) {
  bool mayPass = true;
  gridRun.Obstacles.ForEachObstacle(shape, isVia, [&](const PrimitiveHeader* obstacle) {
    // One obstacle without a removable owner settles the answer. Owners are listed once, so that a
    // caller who adds up their crossing costs counts each connection a single time.
    Connection* const connection = RemovableOwner(obstacle);
    if (!connection)
      mayPass = false;
    else if (std::find(displaced.begin(), displaced.end(), connection) == displaced.end())
      displaced.push_back(connection);
    return mayPass;
  });
  return mayPass;
}

}  // namespace

// Adds to what the list already holds. After false it has just the owners met so far and is no
// full answer.
bool FindDisplaced(const Path& path, std::vector<Connection*>& displaced) {
  for (const PathSegment& s : path)
    if (!AddOwners(TrackTestShape(s.X1, s.Y1, s.X2, s.Y2, s.Layer), false, displaced)) return false;
  // A single run has no change of layers and so no via.
  if (path.size() < 2) return true;
  for (const LayerStep& s : FindNewVias(path)) {
    const ViaSpan span = GetViaSpan(s.first, s.last);
    // A new via needs room on each layer of its span, also on those between the two that it joins.
    for (int layer = span.First; layer <= span.Last; ++layer)
      if (!AddOwners(ViaTestShape(s.x, s.y, layer), true, displaced)) return false;
  }
  return true;
}

}  // namespace kdx
