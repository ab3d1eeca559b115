// grid_router.cpp: prepares the cell map and runs the maze and smoothing passes.
#include "router/grid_router.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <optional>

#include "boarddb/board.h"
#include "boarddb/connection.h"
#include "boarddb/extents.h"
#include "boarddb/lists.h"
#include "boarddb/settings.h"
#include "boarddb/walks.h"
#include "clearance/current_net.h"
#include "common/progress.h"
#include "common/units.h"
#include "common/value_scope.h"
#include "router/fixed_copper.h"
#include "router/grid_run.h"
#include "router/maze_pass.h"
#include "router/negotiation.h"
#include "router/preferred_layers.h"
#include "router/route_changes.h"
#include "router/route_log.h"
#include "router/route_run.h"
#include "router/router_copper.h"
#include "router/shared_copper.h"
#include "router/smoothing_pass.h"
#include "router/tidy_tracks.h"

namespace kdx {

GridRun gridRun;

namespace {

// Vias are what a maze makes too many of. The first run avoids them most; later ones have less to choose from.
constexpr int dearestMazeVia = 500, mazeViaStep = 100, leastMazeViaCost = 100;

// The connections in their order, parked or on their nets.
void ForEachConnectionToRoute(FunctionRef<void(Connection*)> visit) {
  if (GetParkedConnections())
    ForEachConnectionInList(visit, GetParkedConnections());
  else
    ForEachConnection(visit);
}

void NumberConnections() {
  gridRun.Memory.assign(1, {});
  gridRun.Sizes = {GetRouterSettings().TrackWidth, GetRouterSettings().ViaSize};
  ForEachConnectionToRoute([](Connection* connection) {
    SetNumber(connection, static_cast<int>(gridRun.Memory.size()));
    gridRun.Memory.push_back({connection});
    SetCurrentConnection(connection);
    gridRun.Sizes.TrackWidth = std::min(gridRun.Sizes.TrackWidth, NetTrackWidth());
    gridRun.Sizes.ViaSize = std::min(gridRun.Sizes.ViaSize, NetViaSize());
  });
  SetCurrentNet(nullptr);
}

bool PrepareCellMap() {
  const double grid = GetRouterSettings().RouteGrid;
  const auto low = [&](Length edge) { return static_cast<int>(std::floor(edge / grid)) - mapMargin; };
  const auto high = [&](Length edge) { return static_cast<int>(std::ceil(edge / grid)) + mapMargin; };
  const WorldBox whole{GetBoardMinX(), GetBoardMinY(), GetBoardMaxX(), GetBoardMaxY()};
  const WorldBox part = gridRun.Part.value_or(whole);
  const CellBox area{low(std::max(part.X1, whole.X1)), low(std::max(part.Y1, whole.Y1)),
                     high(std::min(part.X2, whole.X2)), high(std::min(part.Y2, whole.Y2))};
  return gridRun.Cells.Choose(area, [](int plane) {
    const bool hugs = GetRouterSettings().HuggingBefore || GetRouterSettings().HuggingAfter;
    return plane == viaPlane || IsRoutingLayer(plane) || (hugs && IsRoutingLayer(plane - hugPlaneOf1 + TopLayer));
  });
}

// A run gets its line in the log when the next one begins, or when the copper has been joined: that takes some away.
void WriteGridPassLine() {
  if (routeRun.Pass == MazePass || routeRun.Pass == SmoothingPass) WriteRoutePassLine();
}

// For the present pass and its run, on the present grid: what may be ripped up depends on the run.
bool DrawBoard() {
  SetPassCosts(routeRun.Pass, routeRun.PassRun);
  if (routeRun.Pass == MazePass)
    gridRun.Costs.SetViaCost(std::max(leastMazeViaCost, dearestMazeVia - routeRun.PassRun * mazeViaStep));
  BuildMoveCostTables(AreViasAllowed());
  for (RouteMemory& memory : gridRun.Memory)
    if (memory.Connection) memory.Removable = MayRipUp(memory.Connection);
  return PrepareCellMap() && BuildCellMap();
}

bool PrepareGridPass(int pass, int run) {
  WriteGridPassLine();
  routeRun.Pass = pass;
  routeRun.PassRun = run;
  RefreshRouteStatus();
  return DrawBoard();
}

bool IsToBeRouted(const Connection* connection) {
  return !IsConnectionRouted(connection) && ConnectionPassesRouteFilter(connection);
}

bool AnyToRoute() {
  for (const Connection* connection = GetParkedConnections(); connection; connection = NextConnection(connection))
    if (IsToBeRouted(connection)) return true;
  return false;
}

// Far around the pads of some connections: most ways are found there, on a map that is quickly drawn however much is
// poured elsewhere.
std::optional<WorldBox> RoomAround(FunctionRef<bool(Connection*)> isMeant) {
  WorldBox box = noBox;
  ForEachConnectionToRoute([&](Connection* connection) {
    if (!isMeant(connection)) return;
    for (const Pad* pad : {GetConnectionPadA(connection), GetConnectionPadB(connection)})
      if (pad) box = UnionBox(box, {pad->X, pad->Y, pad->X, pad->Y});
  });
  if (IsNoBox(box)) return std::nullopt;
  return GrowBox(box, std::max({Mil(1000), box.X2 - box.X1, box.Y2 - box.Y1}));
}

bool MaySmooth(Connection* connection) { return ConnectionPassesRouteFilter(connection) && MayRipUp(connection); }

// For what has found no way near its pads. Whatever was to give way there, in vain, may do so again.
bool DrawWholeMap() {
  gridRun.Part.reset();
  for (RouteMemory& memory : gridRun.Memory) {
    memory.CrossingCost = leastCrossingCost;
    memory.ChosenInRun = 0;
  }
  return !OperationAborted && PrepareCellMap() && BuildCellMap();
}

// Where most are there already, the others fit in one by one.
bool IsMostOpen() {
  int open = 0, routed = 0;
  for (const RouteMemory& memory : gridRun.Memory) {
    if (!memory.Connection) continue;
    routed += memory.Removable;
    open += !IsConnectionRouted(memory.Connection) && ConnectionPassesRouteFilter(memory.Connection);
  }
  return open > routed;
}

// Lines that were probed lie anywhere. Before the maze they move as the hugging wants it.
void TidyProbedLines() {
  const RouterSettings& settings = GetRouterSettings();
  bool anyProbed = false;
  for (const Connection* connection = GetParkedConnections(); connection; connection = NextConnection(connection))
    anyProbed |= IsConnectionRouted(connection) && GetConnectionRoutedBy(connection) == LineProbePass;
  if (!(settings.HuggingBefore || settings.HuggingAfter) || !anyProbed || !PrepareGridPass(SmoothingPass, 0)) return;
  RunSmoothingPass();
}

// Of a layer. Before smoothing runs, which make room as well, a large board would take half as long again.
constexpr double mostFineCells = 7e6, mostFineCellsToSmooth = 3e5;

// Half of the route grid, where the map does not get too large for it.
double GetFineGrid(bool smooths) {
  const double grid = GetRouterSettings().RouteGrid, fine = grid / 2;
  const double width = double(GetBoardMaxX()) - GetBoardMinX(), height = double(GetBoardMaxY()) - GetBoardMinY();
  const double most = smooths ? mostFineCellsToSmooth : mostFineCells;
  return fine >= Mil(5) && width / fine * height / fine <= most ? fine : grid;
}

constexpr double mostWaste = 1.1;  // of the room that tracks need

// As close as most tracks may lie to each other, where they would take several steps of the route grid and waste room.
double GetCloseGrid() {
  const CurrentNetScope net;
  SetCurrentNet(routeRun.CommonNet);
  const double grid = GetRouterSettings().RouteGrid;
  const double close = NetTrackWidth() + 2.0 * GetDesignRuleSettings().TrackClearance;
  return close > grid && std::ceil(close / grid) * grid > mostWaste * close ? close : grid;
}

void RunPasses() {
  RouterSettings& settings = GetRouterSettings();
  if (settings.PassMaze && AnyToRoute()) TidyProbedLines();
  // What is still open then also finds ways in the middle between the lines of the route grid: there wide tracks have
  // room to lie closer, and more pins are reached.
  const bool smooths = settings.PassSmoothing && settings.SmoothingPasses > 0;
  const double closeGrid = GetCloseGrid(), fineGrid = GetFineGrid(smooths);
  const bool goesFiner = fineGrid != settings.RouteGrid;
  int runsOnGrid = std::max(1, settings.MazePasses / 2);
  if (smooths) runsOnGrid = goesFiner ? std::max(2, settings.MazePasses - 2) : settings.MazePasses;
  // All others after the first lay tracks as close as these may lie: what is in the way of an open one moves up.
  const bool wastesRoom = closeGrid != settings.RouteGrid;
  double mazeGrid = settings.RouteGrid;
  for (int run = 1; run <= settings.MazePasses && settings.PassMaze && AnyToRoute(); ++run) {
    if (run > 1) mazeGrid = run > runsOnGrid ? fineGrid : closeGrid;
    const ValueScope<double> grid(settings.RouteGrid, mazeGrid);
    const bool isNearby = run == 1 && RunIsFiltered();
    if (isNearby) gridRun.Part = RoomAround(IsToBeRouted);
    if (OperationAborted || !PrepareGridPass(MazePass, run)) return;
    if (run == 1) CompleteNeedlessConnections();
    const bool movesUp = run == 2 && wastesRoom && mazeGrid == closeGrid && !RunIsFiltered();
    // On one layer it is the order of the routes that counts.
    if (MayChangeLayers() && (run == 1 ? IsMostOpen() : movesUp)) NegotiateRoutes();
    RunMazePass();
    if (!isNearby || !AnyToRoute()) continue;
    routeRun.FailedInPass = 0;  // they are tried again
    if (!DrawWholeMap()) return;
    RunMazePass();
  }
  if (RunIsFiltered() && !AnyToRoute()) gridRun.Part = RoomAround(MaySmooth);
  for (int run = 1; run <= settings.SmoothingPasses && settings.PassSmoothing; ++run) {
    // The last two are back on the route grid: its lines reach other pins, and spare detours.
    const double ownGrid = run < settings.SmoothingPasses - 1 ? mazeGrid : settings.RouteGrid;
    // The run before has made room for what is still open.
    const bool isRoomMade = settings.PassMaze && run >= std::min<int>(settings.SmoothingPasses, 2) && AnyToRoute();
    const ValueScope<double> grid(settings.RouteGrid, isRoomMade && goesFiner ? fineGrid : ownGrid);
    if (OperationAborted || !PrepareGridPass(SmoothingPass, run)) return;
    if (isRoomMade) {
      RouteRemaining(goesFiner);
      settings.RouteGrid = ownGrid;
      if (OperationAborted || (goesFiner && !DrawBoard())) return;
    }
    RunSmoothingPass();
  }
}

class OwnCopperScope {
 public:
  explicit OwnCopperScope(const TrackTidier& tidier) : tidier_(tidier) {
    ForEachConnectionToRoute([](Connection* connection) {
      PumpMessages();
      if (!OperationAborted) GiveOwnCopper(connection);
    });
  }
  ~OwnCopperScope() {
    try {
      JoinCopper();
      tidier_.Tidy();
    } catch (const std::bad_alloc&) {  // it stays as it was laid
      ReportOutOfMemory();
    }
  }

 private:
  const HandLaidArcsScope arcs_;
  const TrackTidier& tidier_;
};

// What stands around every use of the cell map.
class GridRunScope {
 public:
  GridRunScope() {
    NumberConnections();
    ChoosePreferredLayers();
  }
  ~GridRunScope() {
    ForEachConnectionToRoute([](Connection* connection) { ClearConnectionRippedUp(connection); });
    gridRun = {};
  }

 private:
  const TrialRecordingScope recording_;
  const CurrentNetScope net_;
};

}  // namespace

void RunGridRouter(const TrackTidier& tidier) {
  {
    const OwnCopperScope copper(tidier);
    const GridRunScope run;
    RunPasses();
    PumpMessages();  // to clear up takes its time
  }
  PumpMessages();
  WriteGridPassLine();
}

void RouteConnectionByMaze(Connection* connection) {
  const TrackTidier tidier;
  const OwnCopperScope copper(tidier);
  const GridRunScope run;
  if (IsConnectionRouted(connection)) return;
  gridRun.Part = RoomAround([=](const Connection* other) { return other == connection; });
  if (PrepareGridPass(MazePass, 1) && !RouteWithRipUp(connection) && DrawWholeMap()) RouteWithRipUp(connection);
}

}  // namespace kdx
