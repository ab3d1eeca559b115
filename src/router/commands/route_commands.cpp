// route_commands.cpp: the commands that choose what the autorouter works on.
#include "router/commands/route_commands.h"

#include <algorithm>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/connection.h"
#include "boarddb/connection_ends.h"
#include "boarddb/flags.h"
#include "boarddb/lookups.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/settings.h"
#include "boarddb/slots.h"
#include "boarddb/transform.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "clearance/current_net.h"
#include "clearance/sweeps.h"
#include "clearance/touch_search.h"
#include "common/cursor.h"
#include "common/file_dialogs.h"
#include "common/messages.h"
#include "common/names.h"
#include "common/progress.h"
#include "common/texts.h"
#include "edit/component_choice.h"
#include "edit/net_choice.h"
#include "edit/prompts.h"
#include "files/board_files.h"
#include "netlist/net_utilities.h"
#include "platform/input.h"
#include "router/auto_route.h"
#include "router/grid_router.h"
#include "router/pattern_route.h"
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
  // A filter left behind would narrow the next run too.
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

// Nothing takes the run back, and the next save would put it over the board as it was.
void TellWhereStoppedRunStands() {
  if (HasRunOutOfMemory()) return;  // that was said
  const SplitPath name = SplitFileName(GetBoardFileName());
  ShowStopMessage("The run was stopped, and the output file not written\r" +
                  std::to_string(routeRun.RoutedConnections) + " of " + std::to_string(routeRun.Connections) +
                  " connections are routed on " + name.baseName + name.extension +
                  (IsBoardModified() ? ", not saved yet" : ""));
}

}  // namespace

void RouteAllCommand() {
  if (!CanRoute()) return;
  const SplitPath source = SplitFileName(SavedBoardFileName(GetBoardFileName()));
  // A board with the base name DEMO gets DEMOR proposed, with its extension kept, so the proposal
  // isn't the board file itself.
  std::string results = source.directory + source.baseName + "R" + source.extension;
  if (!AskRouterResultsFileName(results)) return;
  if (!(IsUndoStackEmpty() && IsRedoStackEmpty()) && !ConfirmClearUndoForRouter()) return;
  RouterSettings& settings = GetRouterSettings();
  std::string log = ChangeFileExtension(results, "LOG");
  if (!AskLogFileName(log)) return;
  // Nothing has been changed up to here: leaving any of the three questions above keeps the
  // settings and the history as they were.
  settings.ResultsFileName = results;
  settings.LogFileName = log;
  ClearHistory();
  const BusyBoardScope busy;
  routeRun.Filter = {};
  AutoRouteAll();
  if (OperationAborted) return TellWhereStoppedRunStands();
  const int open = routeRun.Connections - routeRun.RoutedConnections;
  if (open == 0) return;
  const SplitPath name = SplitFileName(log);
  Beep();
  ShowInfoMessage(std::to_string(open) + " of " + std::to_string(routeRun.Connections) +
                  " Connections Are Still Open\rSee " + name.baseName + name.extension);
}

void RouteNetCommand() {
  if (!CanRoute()) return;
  BeginUndoGroup("Route Nets");
  for (Net* net = nullptr; !OperationAborted && PromptSelectConnectionLoop(net);)
    RouteRecorded("Route " + GetNetName(net), {.Net = net});
}

void RouteComponentCommand() {
  if (!CanRoute()) return;
  BeginUndoGroup("Route Components");
  for (Component* component = nullptr; !OperationAborted && PromptSelectComponent(component);)
    if (component)
      RouteRecorded("Route Connections on " + GetComponentDesignatorText(component), {.Component = component});
}

void RouteSelectedComponentsCommand() {
  if (!CanRoute()) return;
  const std::vector<Component*> selected = TakeSelectedComponents();
  if (selected.empty()) return;
  // The marks last for this one run. The loop below takes them off again and selects the
  // components anew, after an aborted run too, since RouteRecorded comes back here in that case as
  // well.
  for (Component* component : selected) SetFlag(component, TraceMarkFlag);
  RouteRecorded("Route Selected", {.SelectedComponents = true});
  for (Component* component : selected) {
    ClearFlag(component, TraceMarkFlag);
    SelectComponentWithMembers(component);
    RedrawRecord(component);
  }
}

namespace {

// Runs one connection between BeginRouting and EndRouting. `route` gives no answer, so success is
// read from the connection afterwards.
void RouteOne(Connection* connection, void (*route)(Connection*)) {
  BeginRouting(false);
  {
    // Both scopes end with this block, so what they set is over before EndRouting runs.
    const RouteOriginScope origin;
    const ValueScope<bool> recording(UndoRecordingOn, true);
    route(connection);
  }
  if (!IsConnectionRouted(connection)) Beep();  // there is no way
  EndRouting(false);
}

// Shared by the pattern and the maze command, which differ only in the function passed. The filter
// is cleared first, so nothing left in it narrows the routing of a picked connection.
void RoutePickedConnections(void (*route)(Connection*)) {
  if (!CanRoute()) return;
  BeginUndoGroup("Route Connections");
  routeRun.Filter = {};
  for (PickedLine line; !OperationAborted && PromptSelectConnection(line);) {
    if (!line.Connection) {
      Beep();
      continue;
    }
    BeginUndoGroup("Route " + FormatNodeName(line.Connection->NodeA) + " to " + FormatNodeName(line.Connection->NodeB));
    const BusyCursor busy;
    RouteOne(line.Connection, route);
  }
}

// Runs the maze with the board snapped to the route grid and the filter set to the connection's
// net. Both scopes give the earlier state back on return, so the next pick in
// RoutePickedConnections starts with an empty filter again.
void RouteByMaze(Connection* connection) {
  const BoardSnapScope snapped(GetRouterSettings().RouteGrid);
  const ValueScope<RouteFilter> only(routeRun.Filter, {.Net = GetConnectionNet(connection)});
  RouteConnectionByMaze(connection);
}

}  // namespace

void RouteOneConnection(Connection* connection) { RouteOne(connection, RouteConnection); }
void RouteConnectionCommand() { RoutePickedConnections(RouteConnection); }
void RouteAllByMazeCommand() { RoutePickedConnections(RouteByMaze); }

namespace {

// A missing first pad or a pad without a net goes with any other; two pads with nets need the same
// one. So GND and no net pass, GND and VCC don't. A pad never joins itself, and `b` must be a pad.
bool MayJoin(const Pad* a, const Pad* b) {
  if (a == b) return false;
  return !a || !GetNetOnBoard(a) || !GetNetOnBoard(b) || GetNetOnBoard(a) == GetNetOnBoard(b);
}

// Asks until a pad is hit that may be joined to `first`; null on Escape.
Pad* PickPad(int prompt, const Pad* first = nullptr) {
  for (Pad* pad = nullptr; PromptSelectPad(pad, GetMessageText(prompt));) {
    if (pad && MayJoin(first, pad)) return pad;
    Beep();
  }
  return nullptr;
}

// The pad itself first, then those that copper joins to it.
std::vector<Pad> FindJoinedPads(Pad* pad) {
  // The search marks pads only for a moment, so it stays out of the history.
  const ValueScope<bool> recording(UndoRecordingOn, false);
  const HitList touched = TouchSearchFromPad(pad, {.FollowContacts = true});
  // Collected before DeselectTouched ends the search. The list holds copies of the pads, not
  // pointers to them.
  std::vector<Pad> pads = CollectTouchedPads();
  DeselectTouched(touched);
  // In front, so that RouteBetween tries the two picked pads before the others.
  pads.insert(pads.begin(), *pad);
  return pads;
}

// From any pad joined to the first one to any joined to the second.
void RouteBetween(Pad* first, Pad* second) {
  const std::vector<Pad> starts = FindJoinedPads(first), targets = FindJoinedPads(second);
  // The lists hold copies, so a pad is known by its place and layer, not by its address.
  const auto isSecond = [&](const Pad& pad) {
    return pad.X == second->X && pad.Y == second->Y && pad.Layer == second->Layer;
  };
  if (std::any_of(starts.begin(), starts.end(), isSecond)) return;  // copper joins them already
  const CurrentNetScope net;
  // PickPad let through only pads whose nets agree or of which one has none, so either net will
  // do; it is null when neither pad has one.
  SetCurrentNet(GetNetOnBoard(first) ? GetNetOnBoard(first) : GetNetOnBoard(second));
  SelectPrimitive(first);  // pads without a net are no obstacles either
  SelectPrimitive(second);
  // Each start is tried with all targets until one pair is routed. Three starts and two targets
  // give at most six tries.
  for (const Pad& start : starts)
    for (const Pad& target : targets) {
      if (OperationAborted) return;
      LoadRouteEnds(start, target);
      RouteConnectionOnLayerPairs();
      if (routeRun.Routed) return;
    }
}

}  // namespace

void RoutePadToPadCommand() {
  if (!AnyLayerHasDirection()) return ShowStopMessage("No Routing Layers");
  BeginUndoGroup("Route Pad to Pad");
  // An abort yields null without asking, which ends the loop just like Escape.
  while (Pad* const first = OperationAborted ? nullptr : PickPad(335)) {
    SelectPrimitive(first);
    RedrawRecord(first);
    Pad* const second = PickPad(334, first);
    // The first pad is still selected at this point, so Escape has to clear that.
    if (!second) return DeselectAllAndRedraw();
    BeginUndoGroup("Route " + FormatPinName(first) + " to " + FormatPinName(second));
    const BusyCursor busy;
    BeginRouting(false);
    {
      const RouteOriginScope origin;
      const ValueScope<bool> recording(UndoRecordingOn, true);
      RouteBetween(first, second);
    }
    EndRouting(false);
  }
}

}  // namespace kdx
