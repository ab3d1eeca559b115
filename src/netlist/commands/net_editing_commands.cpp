// net_editing_commands.cpp: the commands that edit the netlist on the board.
#include "netlist/commands/net_editing_commands.h"

#include <string>
#include <unordered_set>

#include "boarddb/connection.h"
#include "boarddb/flags.h"
#include "boarddb/lookups.h"
#include "boarddb/slots.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "clearance/sweeps.h"
#include "common/kept_names.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/value_prompts.h"
#include "edit/change_net.h"
#include "edit/net_choice.h"
#include "edit/prompts.h"
#include "geometry/distances.h"
#include "netlist/connection_display.h"
#include "netlist/net_editing.h"
#include "netlist/net_topology.h"
#include "platform/input.h"
#include "view/point_input.h"

namespace kdx {

namespace {

std::string Quoted(const std::string& name) { return "\"" + name + "\""; }

// Whether the pad can be connected; else says why not.
bool IsPinOfNet(const Pad* pad, const Net* net) {
  if (!pad->Owner) {
    ShowFreePadsNetlistMessage();
    return false;
  }
  if (pad->Net == net) return true;
  Beep();
  ShowStopMessage("That pad is not on net " + Quoted(net->Name));
  return false;
}

// A connection that the user has taken up at one end. It is out of sight until it is replaced or comes back.
class TakenConnection {
 public:
  explicit TakenConnection(Connection* connection) : connection_(connection) { HideConnectionIfShown(connection); }
  ~TakenConnection() { ShowConnectionIfHidden(connection_); }

  // The pad of the end that stays: the one farther from the click.
  Pad* GetFixedPad() const {
    Pad *const a = GetConnectionRealPadA(connection_), *const b = GetConnectionRealPadB(connection_);
    const auto distance = [](const Pad* pad) { return Distance(pad->X, pad->Y, LastClick.X, LastClick.Y); };
    return a && b && distance(b) > distance(a) ? b : a;
  }
  void Replace() {
    if (!connection_) return;
    ShowConnection(connection_);
    DropConnection(connection_);
    connection_ = nullptr;
  }

 private:
  Connection* connection_;
};

// While it lives, other lines may be shown or hidden for the user to work on: afterwards all are as he left them.
class ShownLinesScope {
 public:
  ShownLinesScope() {
    ForEachConnection([this](Connection* connection) {
      if (!IsConnectionShown(connection)) hidden_.insert(connection);
    });
  }
  ~ShownLinesScope() {
    const AbortAside whole;
    ForEachConnection([this](Connection* connection) {
      (hidden_.contains(connection) ? HideConnectionIfShown : ShowConnectionIfHidden)(connection);
    });
  }
  ShownLinesScope(const ShownLinesScope&) = delete;
  ShownLinesScope& operator=(const ShownLinesScope&) = delete;

 private:
  std::unordered_set<const Connection*> hidden_;
};

// Joins two pads of the net unless they are joined already.
void AddConnectionBetween(Net* net, Pad* first, Pad* second, TakenConnection& taken) {
  if (FindParallelConnection(net->Connections, first, second))
    return ShowStopMessage("That connection is already in the netlist");
  BeginUndoGroup("Add Connection " + FormatPinName(first) + " to " + FormatPinName(second));
  taken.Replace();
  RedrawRecord(ConnectNodes(FindOrAddNode(net, first), FindOrAddNode(net, second)));
  MakeNetManual(net);
}

void AddConnectionsToNet(Net* net) {
  BeginUndoGroup("Add Connections");
  DeselectAllAndRedraw();
  for (Pad* first = nullptr; PromptSelectPad(first);) {
    const PickedLine line = first ? PickedLine() : FindConnectionAt();
    TakenConnection taken(line.Net == net ? line.Connection : nullptr);
    if (!first) first = taken.GetFixedPad();
    if (!first) {
      Beep();
      continue;
    }
    Pad* second = nullptr;
    if (!IsPinOfNet(first, net) || !PromptSelectPadFrom(first->X, first->Y, second)) continue;
    if (!second || second == first)
      Beep();
    else if (IsPinOfNet(second, net))
      AddConnectionBetween(net, first, second, taken);
  }
  BeginUndoGroup("Add Connections");
  RejoinBrokenNet(net);
  DeselectAllAndRedraw();
}

// Asks for a pad until there is one; false on Escape.
bool PickPad(Pad*& pad, const std::string& prompt) {
  while (PromptSelectPad(pad, prompt)) {
    if (pad) return true;
    Beep();
  }
  return false;
}

}  // namespace

void AddNetsCommand() {
  BeginUndoGroup("Add Nets");
  for (std::string name; EnterNameById(name, 239, longestTypedName, 1); name.clear()) {
    if (name.empty()) {
      Beep();
    } else if (FindTypedNet(name, true)) {
      ShowNetExistsMessage(name);
    } else {
      CreateNet(name);
    }
  }
}

void AddNodesCommand() {
  BeginUndoGroup("Add Nets");  // for a new one
  for (Net* net = nullptr; PromptForNetOrCreate(net); BeginUndoGroup("Add Nets")) {
    BeginUndoGroup("Add Nodes to " + net->Name);
    for (Pad* pad = nullptr; PickPad(pad, "Select Pad to be added to net " + Quoted(net->Name));)
      AddPadToNet(net, pad, pad->Owner);
  }
}

void DeleteNodesCommand() {
  BeginUndoGroup("Delete Nodes");
  for (Pad* pad = nullptr; PickPad(pad, "Select Pad to be removed from netlist");) {
    if (NetNode* node = FindNodeOfPad(pad))
      RemovePadFromNet(node);
    else
      Beep();
  }
}

void AddConnectionsCommand() {
  const ShownLinesScope lines;
  ForEachConnection(HideConnectionIfShown);
  BeginUndoGroup("Add Nets");  // for a new one
  for (Net *net = nullptr, *previous = nullptr; PromptForNetOrCreate(net); previous = net) {
    if (previous) HideNetConnections(previous);
    ShowNetConnections(net);
    AddConnectionsToNet(net);
    BeginUndoGroup("Add Nets");
  }
}

void DeleteConnectionsCommand() {
  const ShownLinesScope lines;
  ForEachNet(ShowNetConnections);
  for (PickedLine line; PromptSelectConnection(line);) {
    if (line.Connection)
      DeleteConnection(line.Net, line.Connection);
    else
      Beep();
  }
}

void SwapPinsCommand() {
  for (Pad *first = nullptr, *second = nullptr; PickPad(first, "Select a Pad to Swap"); DeselectAllAndRedraw()) {
    DeselectAllAndRedraw();
    SelectPrimitive(first);
    RedrawRecord(first);
    if (!PickPad(second, "Select Pad To Be Swapped With " + FormatPinName(first))) continue;
    DeselectPrimitive(first);
    RedrawRecord(first);  // it may stay where it is
    BeginUndoGroup("Swap Pins " + FormatPinName(first) + " and " + FormatPinName(second));
    if (!SwapPins(first, second)) Beep();
  }
}

void ChangeNetCommand() {
  for (Net* net = nullptr; PromptSelectConnectionLoop(net);) {
    BeginUndoGroup("Change " + net->Name);
    ChangeNet(net);
  }
}

}  // namespace kdx
