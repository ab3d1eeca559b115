// route_commands.cpp: the commands that choose what the autorouter works on.
#include "router/commands/route_commands.h"

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/connection.h"
#include "boarddb/flags.h"
#include "boarddb/net.h"
#include "boarddb/settings.h"
#include "boarddb/slots.h"
#include "boarddb/transform.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "clearance/search_modes.h"
#include "common/file_dialogs.h"
#include "common/messages.h"
#include "common/names.h"
#include "common/options.h"
#include "common/progress.h"
#include "edit/component_choice.h"
#include "edit/net_choice.h"
#include "edit/picking.h"
#include "files/board_files.h"
#include "platform/input.h"
#include "router/auto_route.h"
#include "router/grid_router.h"
#include "router/route_log.h"
#include "router/route_origin.h"
#include "router/route_run.h"

namespace kdx {

namespace {

// A run over part of the board, as a step of the history.
void RouteRecorded(const std::string& name, const RouteFilter& filter) {
  BeginUndoGroup(name);
  const ValueScope<bool> recording(UndoRecordingOn, true);
  routeRun.Filter = filter;
  AutoRouteAll();
  routeRun.Filter = {};
}

void ClearHistory() {
  ClearUndoStack();
  ClearRedoStack();
}

// The board is busy with a long run: it isn't closed or backed up meanwhile.
struct BusyBoardScope {
  BusyBoardScope() { SetBoardBusy(); }
  ~BusyBoardScope() { ClearBoardBusy(); }
};

}  // namespace

void RouteAllCommand() {
  if (!CanRoute()) return;
  const SplitPath source = SplitFileName(SavedBoardFileName(GetBoardFileName()));
  std::string results = source.directory + source.baseName + "R" + source.extension;
  if (!AskRouterResultsFileName(results)) return;
  if (!(IsUndoStackEmpty() && IsRedoStackEmpty()) && !ConfirmClearUndoForRouter()) return;
  RouterSettings& settings = GetRouterSettings();
  std::string log = ReplaceExtension(results, "LOG");
  if (!AskLogFileName(log)) return;
  settings.ResultsFileName = results;
  settings.LogFileName = log;
  ClearHistory();
  const BusyBoardScope busy;
  routeRun.Filter = {};
  AutoRouteAll();
}

void RouteNetCommand() {
  if (!CanRoute()) return;
  BeginUndoGroup("Route Nets");
  for (Net* net = nullptr; PromptSelectConnectionLoop(net);) RouteRecorded("Route " + GetNetName(net), {.Net = net});
}

void RouteComponentCommand() {
  if (!CanRoute()) return;
  BeginUndoGroup("Route Components");
  while (PromptSelectComponent())
    if (Component* const component = PickedComponent)
      RouteRecorded("Route Connections on " + GetComponentDesignatorText(component), {.Component = component});
}

void RouteSelectedComponentsCommand() {
  if (!CanRoute()) return;
  std::vector<Component*> selected;
  ForEachComponent([&](Component* component) {
    if (!IsComponentSelected(component)) return;
    SetComponentTraceMark(component);
    selected.push_back(component);
  });
  if (selected.empty()) return ShowNothingSelectedMessage();
  RouteRecorded("Route Selected", {.SelectedComponents = true});
  for (Component* component : selected) {
    ClearComponentTraceMark(component);
    SelectComponentWithMembers(component);
    RedrawRecord(component);
  }
}

void RouteAllByMazeCommand() {
  if (!CanRoute()) return;
  ClearHistory();
  const BusyBoardScope busy;
  routeRun.Filter = {};
  BeginRouting(false);
  {
    const RouteOriginScope origin;
    const BoardSnapScope snapped(GetRouterSettings().RouteGrid);
    const ValueScope<bool> work(Options->WorkInProgress, true);
    RoutePickedConnections([]() -> Connection* {
      PickedLine line;
      while (PromptSelectConnection(line)) {
        if (line.Connection) return line.Connection;
        Beep();
      }
      return nullptr;
    });
  }
  EndRouting(false);
  MarkBoardModified();
}

}  // namespace kdx
