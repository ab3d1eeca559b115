// auto_route.cpp: the order of the passes, and what stands around them.
#include "router/auto_route.h"

#include <algorithm>
#include <new>
#include <optional>

#include "boarddb/board.h"
#include "boarddb/connection.h"
#include "boarddb/extents.h"
#include "boarddb/settings.h"
#include "boarddb/transform.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "clearance/current_net.h"
#include "clearance/sweeps.h"
#include "common/cursor.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/slots.h"
#include "files/board_files.h"
#include "netlist/clearance_check.h"
#include "netlist/eco_log.h"
#include "netlist/follow_copper.h"
#include "netlist/net_utilities.h"
#include "placer/connection_order.h"
#include "router/fanout.h"
#include "router/grid_router.h"
#include "router/memory_pass.h"
#include "router/mitre_pass.h"
#include "router/pattern_route.h"
#include "router/pre_route.h"
#include "router/route_grid.h"
#include "router/route_log.h"
#include "router/route_origin.h"
#include "router/route_run.h"
#include "router/tidy_tracks.h"

namespace kdx {

bool CanRoute() {
  if (!RequireNetsLoaded()) return false;
  if (AnyLayerHasDirection()) return true;
  ShowStopMessage("No Routing Layers");
  return false;
}

namespace {

// They may come from a file.
void CheckRouterSettings() {
  RouterSettings& settings = GetRouterSettings();
  settings.RouteGrid = UsableRouteGrid(settings.RouteGrid);
  settings.TrackWidth = std::max(settings.TrackWidth, 10);
  settings.ViaSize = std::max(settings.ViaSize, 10);
  settings.ViaHole = std::max(settings.ViaHole, 0);
  settings.MazePasses = std::max<std::int16_t>(settings.MazePasses, 0);
  settings.SmoothingPasses = std::max<std::int16_t>(settings.SmoothingPasses, 0);
  DesignRuleSettings& rules = GetDesignRuleSettings();
  for (std::int32_t* clearance : {&rules.ArcClearance, &rules.FillClearance, &rules.PadClearance, &rules.TrackClearance,
                                  &rules.TextClearance, &rules.ViaClearance})
    *clearance = std::max(*clearance, 0);
}

}  // namespace

void BeginRouting(bool openStatus) {
  CheckRouterSettings();
  ComputeBoardExtents();
  routeRun = RouteRun{.Filter = routeRun.Filter};
  FillLayerPartners();
  DeselectAllAndRedraw();
  ClearPadAndViaMarks();
  CountConnections();
  routeRun.RunStart = routeRun.PassStart = GetRouteMoment();
  if (openStatus && routeRunSlots.Open) routeRunSlots.Open();
  for (int layer = TopLayer; layer <= BottomLayer; ++layer)
    if (IsRoutingLayer(layer)) SetLayerVisible(layer, true);
}

void EndRouting(bool closeStatus) {
  if (IsUndoStackEmpty()) {  // runs over the whole board leave no step, and have followed their copper
    if (routeRun.IsTakenBack) FollowAllCopper();
    CheckAllClearances(routeRun.IsTakenBack ? "The board is as it was" : "What was routed stands");
  } else {
    CompleteUndoGroup();
    if (HasStepChanges()) MarkBoardModified();
  }
  CountConnections();  // copper joins more than the passes know of, and sometimes less
  DeselectAllAndRedraw();
  if (closeStatus && routeRunSlots.Close) routeRunSlots.Close();
  // Copper was drawn as it came, on a board that lay on the grid of the router, and hidden layers were shown.
  CallRedrawViewHook();
  UpdateStatusLine();
}

namespace {

void RunPass(int pass, bool isWanted, void (*run)()) {
  if (!isWanted || OperationAborted) return WritePassNotUsedLine(pass);
  routeRun.Pass = pass;
  routeRun.PassRun = 0;
  RefreshRouteStatus();
  run();
  WriteRoutePassLine();
}

void RunLineProbePass() {
  for (Connection* connection = GetParkedConnections(); connection && !OperationAborted; AdvanceConnection(connection))
    RouteConnection(connection);
}

// The passes that look at the board piece by piece.
void RunPatternPasses(std::optional<ParkedConnectionsScope>& parked, std::optional<TrackTidier>& tidier) {
  const RouterSettings& s = GetRouterSettings();
  RunPass(PreRoutePass, s.PassPreRoute, RunPreRoutePass);
  RunPass(SmdStringerPass, s.PassSmd, RunSmdStringerPass);
  parked.emplace();
  RunPass(SmdFanoutPass, s.PassSmdFanout, RunSmdFanoutPass);
  RunPass(MemoryPass, s.PassMemory, RunMemoryPass);
  if (s.PassLineProbe || s.PassMaze || s.PassSmoothing) RateConnectionsByDensity();
  tidier.emplace();
  RunPass(LineProbePass, s.PassLineProbe, RunLineProbePass);
}

void RunPasses() {
  const RouterSettings& s = GetRouterSettings();
  const RouteOriginScope origin;
  std::optional<BoardSnapScope> snapped;
  std::optional<ParkedConnectionsScope> parked;
  std::optional<TrackTidier> tidier;
  RunPatternPasses(parked, tidier);
  if ((s.PassMaze || s.PassSmoothing) && !OperationAborted) {
    snapped.emplace(s.RouteGrid);
    RunGridRouter(*tidier);  // writes the lines of its runs
  } else {
    WritePassNotUsedLine(MazePass);
  }
  RunPass(MitrePass, s.PassMitre || s.AddArcs, RunMitrePass);
}

// Under the results name, which the board then bears.
void SaveRoutedBoard() {
  if (GetRouterSettings().ResultsFileName.empty()) return;
  SaveBoardWithLog(SavedBoardFileName(GetRouterSettings().ResultsFileName), FormOfBoardFile());
}

void RunPassesWithMemory() {
  try {
    RunPasses();
  } catch (const std::bad_alloc&) {  // as after an abort: what was routed stays
    ReportOutOfMemory();
  }
}

void CountByCopper() {
  {
    const StopAtEnd end;
    FollowAllCopper();
  }
  CountConnections();
}

int CountOpen() { return routeRun.Connections - routeRun.RoutedConnections; }

// Nobody can undo a run over the whole board. It takes itself back when less is joined after it than before. More open
// connections alone don't tell: the run adds those that a net lacks, and takes needless ones away.
void RunWithoutLoss() {
  BeginUndoGroup("Route All");
  CountByCopper();
  const int openBefore = CountOpen(), routedBefore = routeRun.RoutedConnections;
  AbandonUndoGroup();  // until its copper changes, a net stays as its file has it
  CountConnections();
  BeginUndoGroup("Route All");
  {
    const UndoRecordingScope recording;
    RunPassesWithMemory();
  }
  CountByCopper();
  if (HasStepChanges()) MarkBoardModified();
  if (CountOpen() > openBefore && routeRun.RoutedConnections < routedBefore) {
    AbandonUndoGroup();
    routeRun.InRun = {};
    routeRun.IsTakenBack = true;
  }
  ClearUndoStack();
}

}  // namespace

void AutoRouteAll() {
  if (OperationAborted) return;
  const BusyCursor busy;
  const CurrentNetScope net;
  BeginRouting(true);
  CreateRouteLog();
  IsUndoStackEmpty() ? RunWithoutLoss() : RunPassesWithMemory();
  EndRouting(true);
  WriteRouteTotals();
  if (!OperationAborted && !RunIsFiltered()) SaveRoutedBoard();
  routeRun.Pass = NoRoutePass;
  UpdateStatusLine();
}

}  // namespace kdx
