// grid_connection.cpp: one connection on the cell map.
#include "router/grid_connection.h"

#include <algorithm>
#include <limits>

#include "boarddb/connection.h"
#include "boarddb/settings.h"
#include "boarddb/walks.h"
#include "clearance/current_net.h"
#include "common/progress.h"
#include "router/back_trace.h"
#include "router/grid_run.h"
#include "router/route_grid.h"
#include "router/route_run.h"
#include "router/router_copper.h"

namespace kdx {

namespace {

constexpr int mostBlockers = 5;
constexpr int crowdReach = 15;      // cells
constexpr int crossingFactor = 16;  // how much farther a search through others may go

// How many cells around a pad are taken.
int CountCrowd(const Pad* pad) {
  const int x = BoardToCell(pad->X), y = BoardToCell(pad->Y);
  int taken = 0;
  for (int layer = TopLayer; layer <= BottomLayer; ++layer) {
    if (!gridRun.Cells.HasPlane(layer) || (pad->Layer != MultiLayer && pad->Layer != layer)) continue;
    for (int cellY = y - crowdReach; cellY <= y + crowdReach; ++cellY)
      for (int cellX = x - crowdReach; cellX <= x + crowdReach; ++cellX)
        taken += gridRun.Cells.Read(layer, cellX, cellY) != FreeCell;
  }
  return taken;
}

// A search leaves the crowd behind first: the other way round it would look at the whole board before it met the crowd.
// `fromTarget`: the other way round all the same.
bool FindPath(Connection* connection, PathSearch& search, Path& path, bool fromTarget = false) {
  PumpMessages();  // the search itself does so only where it gets far
  search.StartPad = GetConnectionPadA(connection);
  search.TargetPad = GetConnectionPadB(connection);
  if (!search.StartPad || !search.TargetPad) return false;
  SetCurrentConnection(connection);
  OpenNet(GetConnectionNet(connection));
  if ((CountCrowd(search.StartPad) < CountCrowd(search.TargetPad)) != fromTarget)
    std::swap(search.StartPad, search.TargetPad);
  if (IsJoinedAnyway(search.StartPad, search.TargetPad)) return path.clear(), true;
  const WorldPoint start{search.StartPad->X, search.StartPad->Y}, target{search.TargetPad->X, search.TargetPad->Y};
  search.TargetPlace = FindNearestJoined(search.TargetPad, start);
  search.StartPlace = FindNearestJoined(search.StartPad, search.TargetPlace);
  search.StartExits = FindPadExits(search.StartPad, target);
  search.TargetExits = FindPadExits(search.TargetPad, search.StartPlace);
  if (routeRunSlots.ShowCells) routeRunSlots.ShowCells();
  SearchConnection(search);
  const bool isFound = search.End == SearchEnd::Found && !OperationAborted && TraceBack(search, path);
  CleanTouchedCells();
  ClaimSharedCells();
  return isFound;
}

// What bends and crossings may add to the cost of a way that is not too long.
constexpr int mostForBends = 50, mostForCrossings = 2000;

int GetMostCost(const Connection* connection, const RouteTrial& trial, int mostBesideLength) {
  const std::optional<double> room = gridRun.Costs.CountsLength ? trial.GetRoomFor(connection) : std::nullopt;
  if (!room) return std::numeric_limits<int>::max();
  const double cost = *room / GetRouterSettings().RouteGrid * LengthCost(1, 0) + mostBesideLength;
  return static_cast<int>(std::clamp(cost, -1e9, 1e9));
}

// New copper is drawn as what it will be: removable, unless the connection has some that must stay.
bool Commit(Connection* connection, const Path& path, RouteTrial& trial, bool across = false) {
  trial.Include(connection);
  SetConnectionRemovable(connection, !HasFixedCopper(connection));
  SetCurrentConnection(connection);
  if (!path.empty()) {  // else the pads lie on each other
    const std::optional<std::vector<RoutedPrimitive*>> added = CommitPath(path, across);
    if (!added) return false;
    for (const RoutedPrimitive* piece : *added) DrawCopper(piece);
    if (OperationAborted) return false;
  }
  trial.MarkRouted(connection, routeRun.Pass);
  return true;
}

// What was in the way of a path is drawn larger for the next attempts, the more the oftener it was.
class Blockers {
 public:
  ~Blockers() {
    for (const Blocker& blocker : blockers_) DrawBlockerBack(blocker.primitive, blocker.growth, blocker.isOwn);
  }
  bool Add(PrimitiveHeader* primitive) {
    if (!primitive || blockers_.size() == mostBlockers) return false;
    const auto times = std::count_if(blockers_.begin(), blockers_.end(),
                                     [&](const Blocker& blocker) { return blocker.primitive == primitive; });
    const Length growth = ToLength(GetRouterSettings().RouteGrid * (times + 1) / 4);
    const bool isOwn = GetNetOnBoard(primitive) == GetCurrentNet();
    DrawBlockerLarger(primitive, growth, isOwn);
    blockers_.push_back({primitive, growth, isOwn});
    return true;
  }

 private:
  struct Blocker {
    PrimitiveHeader* primitive;
    Length growth;
    bool isOwn;
  };
  std::vector<Blocker> blockers_;
};

}  // namespace

int GetMostVias() { return AreViasAllowed() ? gridRun.Costs.PassMaxVias : 0; }

bool RouteConnectionOnGrid(Connection* connection, RouteTrial& trial, int maxVias, RipUpMode mode) {
  Blockers blockers;
  while (!OperationAborted) {
    PathSearch search;
    search.Mode = mode;
    search.LimitFactor = 2;
    search.MaxVias = maxVias;
    search.MostCost = GetMostCost(connection, trial, mostForBends);
    Path path;
    if (!FindPath(connection, search, path)) return false;
    if (Commit(connection, path, trial)) return true;
    if (!blockers.Add(HitPrimitive)) return false;
  }
  return false;
}

std::optional<RipUpCell> ChooseCandidate(Connection* connection) {
  PathSearch search;
  search.Mode = RipUpMode::Choose;
  search.LimitFactor = 2;
  search.MaxVias = GetMostVias();
  Path path;
  FindPath(connection, search, path, true);
  if (const std::optional<RipUpCell> best = gridRun.Candidates.TakeBestAccepted()) return best;
  if (!search.StartPad) return std::nullopt;
  return gridRun.Candidates.NearestCandidate(BoardToCell(search.StartPad->X), BoardToCell(search.StartPad->Y));
}

bool RouteAcrossOthers(Connection* connection, RouteTrial& trial, Path& way) {
  PathSearch search;
  search.Mode = RipUpMode::Share;
  search.LimitFactor = crossingFactor;
  search.MaxVias = GetMostVias();
  return FindPath(connection, search, way) && Commit(connection, way, trial, true);
}

bool RouteAlong(Connection* connection, RouteTrial& trial, const Path& way) { return Commit(connection, way, trial); }

bool RouteThroughOthers(Connection* connection, RouteTrial& trial, std::vector<Connection*>& displaced) {
  PathSearch search;
  search.Mode = RipUpMode::Cross;
  search.LimitFactor = crossingFactor;
  search.MaxVias = GetMostVias();
  search.MostCost = GetMostCost(connection, trial, mostForCrossings);
  Path path;
  if (!FindPath(connection, search, path)) return false;
  // A via that another connection of a displaced net needs stays, and shows up in the next round.
  for (std::vector<Connection*> inTheWay; FindDisplaced(path, inTheWay); inTheWay.clear()) {
    if (inTheWay.empty()) return Commit(connection, path, trial);
    for (Connection* other : inTheWay) {
      if (!IsConnectionRouted(other)) return false;  // what it still has stays
      trial.RipUp(other);
      MemoryOf(other).CrossingCost += dearerCrossing;
      displaced.push_back(other);
    }
    SetCurrentConnection(connection);
  }
  return false;
}

}  // namespace kdx
