// regrouping.cpp: what still finds no way is routed together with what lies around it.
#include "router/regrouping.h"

#include <algorithm>
#include <cstdint>
#include <deque>
#include <random>
#include <utility>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/connection.h"
#include "boarddb/lists.h"
#include "boarddb/settings.h"
#include "common/progress.h"
#include "geometry/distances.h"
#include "router/grid_connection.h"
#include "router/grid_run.h"
#include "router/maze_pass.h"
#include "router/route_run.h"

namespace kdx {

namespace {

constexpr int rounds = 20;
constexpr unsigned mostNeighbours = 4;  // of each end
constexpr std::size_t longestChain = 20;
constexpr int viaCost = 140;  // many have no way but one with vias; smoothing takes back what it can
// Of searches, and connections looked at. The last run has the most: nothing changes its outcome any more. On the finer
// grid most of what there is has been found by then.
constexpr std::int64_t workForConnection = 20'000, lastWorkForConnection = 80'000, lastWorkOnFineGrid = 40'000;
constexpr std::int64_t leastWork = 1'000'000;  // for all of them together: a small board is soon tried through

// The routes that end nearest to a pad.
void AddNeighbours(const Pad* pad, std::size_t count, std::vector<Connection*>& group) {
  std::vector<std::pair<double, Connection*>> near;
  for (Connection* other = GetParkedConnections(); other; AdvanceConnection(other)) {
    if (!IsConnectionRouted(other) || !MemoryOf(other).Removable) continue;
    const auto distance = [&](const Pad* end) { return Distance(end->X, end->Y, pad->X, pad->Y); };
    near.push_back({std::min(distance(GetConnectionPadA(other)), distance(GetConnectionPadB(other))), other});
  }
  std::stable_sort(near.begin(), near.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
  near.resize(std::min(near.size(), count));
  for (const auto& [distance, other] : near)
    if (std::find(group.begin(), group.end(), other) == group.end()) group.push_back(other);
}

// Another one may stay open in its place: that leads on to other groups.
bool Regroup(Connection* open, std::mt19937& random) {
  RouteTrial trial;
  std::vector<Connection*> group;
  if (!RouteThroughOthers(open, trial, group)) return false;
  std::vector<Connection*> neighbours;
  for (const Pad* pad : {GetConnectionPadA(open), GetConnectionPadB(open)})
    AddNeighbours(pad, random() % (mostNeighbours + 1), neighbours);
  std::erase(neighbours, open);
  for (Connection* other : neighbours) trial.RipUp(other);
  group.insert(group.end(), neighbours.begin(), neighbours.end());
  std::shuffle(group.begin(), group.end(), random);
  std::deque<Connection*> waiting;
  for (Connection* other : group)
    if (!RouteConnectionOnGrid(other, trial, GetMostVias())) waiting.push_back(other);
  RouteInTurn(std::move(waiting), trial, longestChain);
  return trial.AcceptWithoutLoss();
}

void TryGroups(bool isGridFine) {
  std::mt19937 random(routeRun.PassRun);
  const bool isLast = routeRun.PassRun >= GetRouterSettings().SmoothingPasses;
  const std::int64_t each = !isLast ? workForConnection : isGridFine ? lastWorkOnFineGrid : lastWorkForConnection;
  std::int64_t limit = gridRun.Work + std::max(leastWork, each * std::ssize(gridRun.Memory));
  for (int round = 0; round < rounds; ++round)
    for (Connection* connection = GetParkedConnections(); connection; AdvanceConnection(connection)) {
      if (OperationAborted || gridRun.Work > limit) return;
      if (IsConnectionRouted(connection) || !ConnectionPassesRouteFilter(connection)) continue;
      Regroup(connection, random);
      limit -= std::ssize(gridRun.Memory);  // its neighbours were looked for among all
      RefreshRouteStatus();
    }
}

}  // namespace

void RegroupOpenConnections(bool isGridFine) {
  const int before = routeRun.RoutedConnections;
  gridRun.Costs.SetViaCost(viaCost);
  TryGroups(isGridFine);
  gridRun.Costs.SetViaCost(gridRun.Costs.PassViaCost);
  const int gained = routeRun.RoutedConnections - before;
  routeRun.RoutedInPass += gained;
  routeRun.FailedInPass -= gained;
}

}  // namespace kdx
