// smoothing_pass.cpp: routes what is routed once more, with dearer vias and bends.
#include "router/smoothing_pass.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <optional>
#include <set>
#include <utility>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/connection.h"
#include "boarddb/lists.h"
#include "boarddb/settings.h"
#include "boarddb/walks.h"
#include "common/progress.h"
#include "netlist/net_utilities.h"
#include "router/grid_connection.h"
#include "router/grid_run.h"
#include "router/maze_pass.h"
#include "router/move_costs.h"
#include "router/pad_exits.h"
#include "router/regrouping.h"
#include "router/route_run.h"
#include "router/track_lines.h"

namespace kdx {

namespace {

constexpr std::size_t longestChain = 10;
constexpr int sweeps = 2;

int CountVias(Connection* connection) {
  int vias = 0;
  ForEachPrimitiveOfConnection(connection, [&](RoutedPrimitive* copper) { vias += copper->Kind == RecordKind::Via; });
  return vias;
}

// With no more vias than before, and all others in place.
bool SmoothAlone(Connection* connection) {
  RouteTrial trial(true);
  const int vias = CountVias(connection);
  trial.RipUp(connection);
  const int mostVias = vias ? std::min(vias, GetMostVias()) : GetMostVias();
  if (!RouteConnectionOnGrid(connection, trial, mostVias) || trial.GetGain() <= 0) return false;
  trial.Accept();
  return true;
}

// Straight through others, which find themselves another way, when that is no worse for all of them together: another
// order of the same length may let the next one through.
bool SmoothThroughOthers(Connection* connection) {
  RouteTrial trial(true);
  trial.RipUp(connection);
  std::vector<Connection*> displaced;
  if (!RouteThroughOthers(connection, trial, displaced)) return false;
  if (!RouteInTurn({displaced.begin(), displaced.end()}, trial, longestChain) || trial.GetGain() < 0) return false;
  trial.Accept();
  return true;
}

// A connection and those of its net whose tracks lie on its own, the shortest first.
std::vector<Connection*> FindSharers(Connection* connection) {
  std::map<LineOfTracks, std::vector<SpanOnLine>> lines;
  ForEachPrimitiveOfConnection(connection, [&](RoutedPrimitive* copper) {
    if (copper->Kind != RecordKind::Track) return;
    const Track* const track = static_cast<Track*>(copper);
    if (const std::optional<LineOfTracks> line = LineOf(track)) lines[*line].push_back(GetSpanOnLine(track));
  });
  std::vector<Connection*> sharers{connection};
  ForEachPrimitiveOfNet(GetConnectionNet(connection), [&](PrimitiveHeader* copper) {
    if (copper->Kind != RecordKind::Track) return;
    const Track* const track = static_cast<Track*>(copper);
    Connection* const other = track->Connection;
    if (!other || !IsConnectionRouted(other) || !MemoryOf(other).Removable || std::ranges::count(sharers, other))
      return;
    const std::optional<LineOfTracks> line = LineOf(track);
    const auto found = line ? lines.find(*line) : lines.end();
    if (found == lines.end()) return;
    const SpanOnLine span = GetSpanOnLine(track);
    if (std::ranges::any_of(found->second,
                            [&](const SpanOnLine& own) { return own.Low < span.High && span.Low < own.High; }))
      sharers.push_back(other);
  });
  std::ranges::sort(sharers, {}, [](const Connection* sharer) {
    return std::pair(GetConnectionManhattanLength(sharer), sharer->Number);
  });
  return sharers;
}

// What several routes of a net have in common keeps each of them where it is, though all together may go a shorter way.
// `tried`: the groups that this sweep has had already.
bool SmoothWithSharers(Connection* connection, bool longestFirst, std::set<std::vector<Connection*>>& tried) {
  std::vector<Connection*> sharers = FindSharers(connection);
  if (sharers.size() < 2 || !tried.insert(sharers).second) return false;
  if (longestFirst) std::ranges::reverse(sharers);
  RouteTrial trial;
  for (Connection* sharer : sharers) trial.RipUp(sharer);
  const auto isRouted = [&](Connection* sharer) { return RouteConnectionOnGrid(sharer, trial, GetMostVias()); };
  if (!std::ranges::all_of(sharers, isRouted) || trial.GetGain() <= 0) return false;
  trial.Accept();
  return true;
}

// Nothing is gained where a route is hardly longer than the shortest that the grid allows.
bool CanGetShorter(Connection* connection) {
  Pad *const a = GetConnectionPadA(connection), *const b = GetConnectionPadB(connection);
  if (!a || !b) return false;
  if (CountVias(connection)) return true;
  double length = 0;
  ForEachPrimitiveOfConnection(connection, [&](RoutedPrimitive* copper) { length += GetCopperLength(copper); });
  const WorldPoint from = FindNearestJoined(a, {b->X, b->Y}), to = FindNearestJoined(b, from);
  const auto [less, more] = std::minmax({std::abs(double(from.X) - to.X), std::abs(double(from.Y) - to.Y)});
  return length > more + (std::numbers::sqrt2 - 1) * less + GetRouterSettings().RouteGrid / 2;
}

// The old route comes back when the new one is no better.
void SmoothRoutes(std::set<const Connection*>& smoothed, bool longestFirst) {
  std::set<std::vector<Connection*>> tried;
  for (Connection* connection = GetParkedConnections(); connection; AdvanceConnection(connection)) {
    if (OperationAborted) return;
    if (!ConnectionPassesRouteFilter(connection) || !MayRipUp(connection) || !CanGetShorter(connection)) continue;
    if ((gridRun.Costs.CountsLength && SmoothWithSharers(connection, longestFirst, tried)) || SmoothAlone(connection) ||
        SmoothThroughOthers(connection))
      routeRun.RoutedInPass += smoothed.insert(connection).second;
    RefreshRouteStatus();
  }
}

void ForgetRipUps() {
  for (RouteMemory& memory : gridRun.Memory) memory.CrossingCost = leastCrossingCost;
}

}  // namespace

void RouteRemaining(bool isGridFine) {
  RunMazePass();
  ForgetRipUps();
  RegroupOpenConnections(isGridFine);
}

void RunSmoothingPass() {
  ForgetRipUps();
  std::set<const Connection*> smoothed;
  for (int sweep = 0; sweep < sweeps; ++sweep) SmoothRoutes(smoothed, sweep % 2 == 1);
}

}  // namespace kdx
