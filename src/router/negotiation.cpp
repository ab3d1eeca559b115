// negotiation.cpp: the rounds in which connections that lie across each other look for other ways.
#include "router/negotiation.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <optional>
#include <set>
#include <utility>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/connection.h"
#include "boarddb/lists.h"
#include "boarddb/settings.h"
#include "boarddb/via.h"
#include "boarddb/walks.h"
#include "clearance/current_net.h"
#include "common/progress.h"
#include "common/value_scope.h"
#include "platform/clock.h"
#include "router/grid_connection.h"
#include "router/grid_run.h"
#include "router/route_grid.h"
#include "router/route_run.h"
#include "router/router_copper.h"

namespace kdx {

namespace {

constexpr int rounds = 15;
constexpr double firstPrice = 50, growth = 1.7, mostPrice = 4000;  // of the place of another connection
constexpr double laterPrice = 1000;  // the first one where most have found their way already
constexpr int dearer = 150;          // a place that was wanted by several, after each round

void MakeDearer(int plane, Length x, Length y) {
  const int cellX = BoardToCell(x), cellY = BoardToCell(y);
  if (!gridRun.Cells.HasPlane(plane) || !gridRun.Cells.Has(cellX, cellY)) return;
  std::uint16_t& price = gridRun.Cells.Contested(plane)[gridRun.Cells.IndexOf(cellX, cellY)];
  price = static_cast<std::uint16_t>(std::min(price + dearer, 20'000));
}

// Grid step by grid step: how many of them lie too near to others.
int CountConflicts(const Track& track) {
  if (IsRunClear({track.X1, track.Y1, track.X2, track.Y2, track.Layer})) return 0;
  const double x = double(track.X2) - track.X1, y = double(track.Y2) - track.Y1;
  const int steps =
      std::max(1, static_cast<int>(std::max(std::abs(x), std::abs(y)) / GetRouterSettings().RouteGrid + 0.5));
  const auto at = [&](int step) {
    return WorldPoint{ToLength(track.X1 + x * step / steps), ToLength(track.Y1 + y * step / steps)};
  };
  int conflicts = 0;
  for (int step = 0; step < steps; ++step) {
    const WorldPoint from = at(step), to = at(step + 1);
    if (IsRunClear({from.X, from.Y, to.X, to.Y, track.Layer})) continue;
    ++conflicts;
    MakeDearer(track.Layer, to.X, to.Y);
  }
  return conflicts;
}

int CountConflicts(const Via& via) {
  for (int layer = GetViaFirstLayer(&via); layer <= GetViaLastLayer(&via); ++layer)
    if (!IsViaClear(via.X, via.Y, layer)) return MakeDearer(viaPlane, via.X, via.Y), 1;
  return 0;
}

// The places where its copper and that of others are too near to each other. They get dearer.
int CountConflicts(Connection* connection) {
  SetCurrentConnection(connection);
  int conflicts = 0;
  ForEachPrimitiveOfConnection(connection, [&](const RoutedPrimitive* copper) {
    if (copper->Kind == RecordKind::Track) conflicts += CountConflicts(*static_cast<const Track*>(copper));
    if (copper->Kind == RecordKind::Via) conflicts += CountConflicts(*static_cast<const Via*>(copper));
  });
  return conflicts;
}

void SetCrossingCosts(int cost) {
  for (RouteMemory& memory : gridRun.Memory) memory.CrossingCost = cost;
}

using Ways = std::vector<std::optional<Path>>;  // by the numbers of the connections

// Whether any was in conflict.
bool RunRound(Ways& ways, RouteTrial& trial) {
  bool anyMoved = false;
  int laid = 0;
  for (Connection* connection = GetParkedConnections(); connection; AdvanceConnection(connection)) {
    StepProgress();
    if (OperationAborted) return false;
    if (!ConnectionPassesRouteFilter(connection)) continue;
    if (IsConnectionRouted(connection)) {
      if (!MemoryOf(connection).Removable || CountConflicts(connection) == 0) continue;
      trial.RipUp(connection);
    }
    anyMoved = true;
    Path way;
    if (!RouteAcrossOthers(connection, trial, way)) continue;
    ways[connection->Number] = std::move(way);
    routeRun.Contested = std::max(routeRun.Contested, ++laid);
  }
  routeRun.Contested = laid;  // at most so many still are
  return anyMoved;
}

// Whose copper its own comes too near to.
std::vector<Connection*> FindRivals(Connection* connection) {
  SetCurrentConnection(connection);
  std::vector<Connection*> rivals;
  ForEachPrimitiveOfConnection(connection, [&](const RoutedPrimitive* copper) {
    if (copper->Kind == RecordKind::Track) {
      const Track& track = *static_cast<const Track*>(copper);
      FindDisplaced({{track.X1, track.Y1, track.X2, track.Y2, track.Layer}}, rivals);
    } else if (copper->Kind == RecordKind::Via) {
      const Via& via = *static_cast<const Via*>(copper);
      for (int layer = GetViaFirstLayer(&via); layer <= GetViaLastLayer(&via); ++layer)
        gridRun.Obstacles.ForEachObstacle(ViaTestShape(via.X, via.Y, layer), true, [&](const PrimitiveHeader* other) {
          if (Connection* const rival = RemovableOwner(other)) rivals.push_back(rival);
          return true;
        });
    }
  });
  return rivals;
}

// Who stands in the way of most others comes last, then who does so among the rest.
std::vector<Connection*> OrderByRivals(const Ways& ways) {
  std::vector<std::set<int>> rivals(ways.size());  // by the numbers of the connections
  std::vector<int> numbers;
  for (Connection* connection = GetParkedConnections(); connection; AdvanceConnection(connection)) {
    const int number = connection->Number;
    if (!IsConnectionRouted(connection) || !ways[number]) continue;
    numbers.push_back(number);
    for (const Connection* rival : FindRivals(connection)) {
      rivals[number].insert(rival->Number);
      rivals[rival->Number].insert(number);
    }
  }
  const auto rank = [&](int number) { return std::pair(-static_cast<int>(rivals[number].size()), number); };
  std::set<std::pair<int, int>> ranks;  // most rivals first
  for (int number : numbers) ranks.insert(rank(number));
  std::vector<Connection*> order;
  while (!ranks.empty() && ranks.begin()->first < 0) {
    const int worst = ranks.begin()->second;
    order.push_back(gridRun.Memory[worst].Connection);
    ranks.erase(ranks.begin());
    for (int rival : std::exchange(rivals[worst], {})) {
      const bool isRanked = ranks.erase(rank(rival));
      rivals[rival].erase(worst);
      if (isRanked) ranks.insert(rank(rival));
    }
  }
  for (auto rest = ranks.rbegin(); rest != ranks.rend(); ++rest)
    order.push_back(gridRun.Memory[rest->second].Connection);
  std::reverse(order.begin(), order.end());
  return order;
}

// Each way is laid again where there is room.
void KeepWhatFits(const Ways& ways, RouteTrial& trial) {
  const std::vector<Connection*> order = OrderByRivals(ways);
  for (Connection* connection : order) trial.RipUp(connection);
  for (Connection* connection : order) RouteAlong(connection, trial, *ways[connection->Number]);
}

// In the room that is left, with all others in place; but whoever has stopped the run does not want to wait.
void RouteWhatIsEasy() {
  constexpr std::int64_t longest = 500;  // milliseconds
  const std::int64_t end = SteadyMilliseconds() + longest;
  for (Connection* connection = GetParkedConnections(); connection && !OperationAborted && SteadyMilliseconds() < end;
       AdvanceConnection(connection)) {
    if (IsConnectionRouted(connection) || !ConnectionPassesRouteFilter(connection)) continue;
    RouteTrial trial;
    if (RouteConnectionOnGrid(connection, trial, GetMostVias())) trial.Accept();
  }
}

}  // namespace

void NegotiateRoutes() {
  const ValueScope<RouteCostBlock> costs(gridRun.Costs);
  const ValueScope<RouteHabits> habits(gridRun.Habits);
  const ValueScope<MoveCostTables> tables(gridRun.Tables);
  const ValueScope<int> contested(routeRun.Contested);
  SetSharingCosts();
  BuildMoveCostTables(AreViasAllowed());
  const ProgressPhase phase("Sharing Out Room", rounds * static_cast<int>(gridRun.Memory.size()));
  RouteTrial trial;
  const int before = routeRun.RoutedConnections;
  Ways ways(gridRun.Memory.size());
  int round = 0;
  const double lowest = routeRun.PassRun > 1 ? laterPrice : firstPrice;
  for (double price = lowest; round < rounds; ++round, price = std::min(price * growth, mostPrice)) {
    SetCrossingCosts(static_cast<int>(price));
    if (!RunRound(ways, trial)) break;
  }
  SetCrossingCosts(leastCrossingCost);
  // Where nobody was in the way of others, the routes of the maze have more in common.
  if (OperationAborted ? HasRunOutOfMemory() : round < 2) return;
  std::optional<AbortAside> aside;
  if (OperationAborted) aside.emplace();  // who stops the run keeps what there is room for by then
  KeepWhatFits(ways, trial);
  if (!trial.AcceptWithoutLoss()) return;
  if (aside) RouteWhatIsEasy();  // no maze run comes to it
  routeRun.RoutedInPass += routeRun.RoutedConnections - before;
}

}  // namespace kdx
