// auto_route.cpp: the order of the passes, and what stands around them.
#include "router/auto_route.h"

#include <algorithm>
#include <optional>

#include "boarddb/board.h"
#include "boarddb/connection.h"
#include "boarddb/extents.h"
#include "boarddb/settings.h"
#include "boarddb/transform.h"
#include "boarddb/walks.h"
#include "clearance/current_net.h"
#include "clearance/sweeps.h"
#include "common/cursor.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/slots.h"
#include "files/board_files.h"
#include "netlist/net_utilities.h"
#include "placer/connection_order.h"
#include "router/grid_router.h"
#include "router/route_grid.h"
#include "router/route_log.h"
#include "router/route_origin.h"
#include "router/route_run.h"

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
  ForEachConnection([](Connection* connection) {
    ++routeRun.Connections;
    routeRun.RoutedConnections += IsConnectionRouted(connection);
  });
  routeRun.RunStart = routeRun.PassStart = GetRouteMoment();
  if (openStatus && routeRunSlots.Open) routeRunSlots.Open();
  for (int layer = TopLayer; layer <= BottomLayer; ++layer)
    if (IsRoutingLayer(layer)) SetLayerVisible(layer, true);
}

void EndRouting(bool closeStatus) {
  const AbortAside whole;
  DeselectAllAndRedraw();
  if (closeStatus && routeRunSlots.Close) routeRunSlots.Close();
  UpdateStatusLine();
}

namespace {

void RunPasses() {
  const RouterSettings& settings = GetRouterSettings();
  const RouteOriginScope origin;
  std::optional<BoardSnapScope> snapped;
  const ParkedConnectionsScope parked;
  if ((settings.PassMaze || settings.PassSmoothing) && !OperationAborted) {
    RateConnectionsByDensity();
    snapped.emplace(settings.RouteGrid);
    RunGridRouter();
  } else {
    WritePassNotUsedLine(MazePass);
  }
}

// Under the results name, which the board then bears.
void SaveRoutedBoard() {
  const std::string name = GetRouterSettings().ResultsFileName;
  if (name.empty() || !SaveBoardFile(name, SaveBinary)) return;
  SetBoardFileName(name);
  MarkBoardNamed();
  ClearBoardModified();
}

}  // namespace

void AutoRouteAll() {
  if (OperationAborted) return;
  const BusyCursor busy;
  const CurrentNetScope net;
  BeginRouting(true);
  CreateRouteLog();
  RunPasses();
  {
    const AbortAside whole;
    WriteRouteTotals();
  }
  EndRouting(true);
  MarkBoardModified();
  if (!OperationAborted && !RunIsFiltered()) SaveRoutedBoard();
  routeRun.Pass = NoRoutePass;
  UpdateStatusLine();
}

}  // namespace kdx
