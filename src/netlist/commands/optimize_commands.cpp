// optimize_commands.cpp: the commands that join the pads of nets anew.
#include "netlist/commands/optimize_commands.h"

#include <set>

#include "boarddb/component.h"
#include "boarddb/connection.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "common/cursor.h"
#include "common/slots.h"
#include "common/status_line.h"
#include "common/texts.h"
#include "edit/component_choice.h"
#include "edit/net_choice.h"
#include "netlist/net_topology.h"

namespace kdx {

namespace {

// The hourglass, and the work on the status line.
class Optimizing {
 public:
  // The old texts are cleared first, or they would stand beside the new one.
  explicit Optimizing(const std::string& netName) {
    ClearStatusTexts();
    ShowStatusText1(GetMessageText(328) + netName);
  }
  // Runs on each way out of the scope, so the commands need no cleanup of their own.
  ~Optimizing() {
    ClearStatusTexts();
    UpdateStatusLine();
  }

 private:
  BusyCursor busy_;
};

// Goes from the pads to their nets and orders each net once. If five pads of a component are on
// one net, the set lets only the first through; pads without a net are skipped.
void OptimizeComponentNets(Component* component) {
  std::set<Net*> done;
  ForEachPadInList(
      [&](Pad* pad) {
        Net* const net = GetNetOnBoard(pad);
        if (!net || !done.insert(net).second) return;
        ShowStatusText3(net->Name);
        OrderNetConnectionsRedrawn(net);
      },
      component->Pads);
}

}  // namespace

void OptimizeNetCommand() {
  Net* net = nullptr;
  if (!PromptForNet(net)) return;
  BeginUndoGroup("Optimize " + net->Name);
  const Optimizing optimizing(net->Name);
  OrderNetConnectionsRedrawn(net);
}

void OptimizeComponentNetsCommand() {
  for (Component* component = nullptr; PromptSelectComponent(component);) {
    // The prompt can succeed without a component, and then the user is asked again.
    if (!component) continue;
    BeginUndoGroup("Optimize Nets on " + GetComponentDesignatorText(component));
    // Lives for one round only, so the status line is restored before the next prompt.
    const Optimizing optimizing("");
    OptimizeComponentNets(component);
  }
}

void OptimizeAllNetsCommand() {
  BeginUndoGroup("Optimize All Nets");
  const Optimizing optimizing("");
  ForEachNet([](Net* net) {
    // Nets whose connections aren't shown keep the order they have.
    if (AreNetConnectionsShown(net)) OrderNetConnectionsRedrawn(net);
  });
}

}  // namespace kdx
