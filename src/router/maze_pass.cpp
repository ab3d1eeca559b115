// maze_pass.cpp: routes what is open, and rips up what stands in the way.
#include "router/maze_pass.h"

#include <deque>
#include <optional>
#include <utility>

#include "boarddb/board.h"
#include "boarddb/connection.h"
#include "boarddb/lists.h"
#include "boarddb/pad.h"
#include "common/progress.h"
#include "router/grid_connection.h"
#include "router/grid_run.h"
#include "router/route_grid.h"
#include "router/route_run.h"
#include "router/router_copper.h"

namespace kdx {

namespace {

constexpr std::size_t longestChain = 80, longestOnOneLayer = 40;  // there, longer ones leave more open
constexpr std::size_t mostWaiting = 15;                           // a chain with more of them grows and grows
constexpr int mostCandidates = 12;

bool RouteByDisplacing(Connection* first) {
  RouteTrial trial;
  // One may stay open in place of another.
  RouteInTurn({first}, trial, MayChangeLayers() ? longestChain : longestOnOneLayer);
  return trial.AcceptWithoutLoss();
}

// Rips up whatever keeps a track from passing a cell. False when something there has to stay, or did make room in this
// run already.
bool RipUpAtPoint(const RipUpCell& cell, RouteTrial& trial, std::vector<Connection*>& displaced) {
  const Length x = CellToBoard(cell.X), y = CellToBoard(cell.Y);
  std::vector<Connection*> inTheWay;
  if (!FindDisplaced({{x, y, x, y, cell.Layer}}, inTheWay) || inTheWay.empty()) return false;
  for (Connection* connection : inTheWay)
    if (std::exchange(MemoryOf(connection).ChosenInRun, routeRun.PassRun) == routeRun.PassRun) return false;
  for (Connection* connection : inTheWay) {
    trial.RipUp(connection);
    displaced.push_back(connection);
  }
  return true;
}

// Searches from both ends, and rips up where the two searches come nearest to each other.
bool RouteByCandidates(Connection* connection) {
  RouteTrial trial;
  std::vector<Connection*> displaced;
  for (int attempt = 0; !IsConnectionRouted(connection); ++attempt) {
    gridRun.Candidates.Reset();
    if (RouteConnectionOnGrid(connection, trial, GetMostVias(), RipUpMode::Collect)) break;
    if (attempt == mostCandidates || OperationAborted) return false;
    const std::optional<RipUpCell> cell = ChooseCandidate(connection);
    if (!cell || !RipUpAtPoint(*cell, trial, displaced)) return false;
  }
  for (Connection* other : displaced) RouteConnectionOnGrid(other, trial, GetMostVias());
  return trial.AcceptWithoutLoss();
}

}  // namespace

bool RouteInTurn(std::deque<Connection*> waiting, RouteTrial& trial, std::size_t mostSteps) {
  for (std::size_t steps = 0; !waiting.empty(); ++steps) {
    if (steps == mostSteps || waiting.size() > mostWaiting || OperationAborted) return false;
    Connection* const connection = waiting.front();
    waiting.pop_front();
    if (RouteConnectionOnGrid(connection, trial, GetMostVias())) continue;
    std::vector<Connection*> displaced;
    if (!RouteThroughOthers(connection, trial, displaced)) return false;
    waiting.insert(waiting.end(), displaced.begin(), displaced.end());
  }
  return true;
}

bool RouteWithRipUp(Connection* connection) {
  return (RouteByDisplacing(connection) || RouteByCandidates(connection)) && IsConnectionRouted(connection);
}

void RunMazePass() {
  for (Connection* connection = GetParkedConnections(); connection; AdvanceConnection(connection)) {
    if (OperationAborted) return;
    if (IsConnectionRouted(connection) || !ConnectionPassesRouteFilter(connection)) continue;
    const int before = routeRun.RoutedConnections;
    routeRun.FailedInPass += !RouteWithRipUp(connection);
    routeRun.RoutedInPass += routeRun.RoutedConnections - before;  // others may have given way
    RefreshRouteStatus();
  }
}

}  // namespace kdx
