// unroute_commands.cpp: the commands that turn routed copper back into connections.
#include "netlist/commands/unroute_commands.h"

#include <vector>

#include "boarddb/flags.h"
#include "boarddb/lookups.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "clearance/sweeps.h"
#include "common/cursor.h"
#include "common/messages.h"
#include "edit/changed_objects.h"
#include "edit/component_choice.h"
#include "edit/net_choice.h"
#include "edit/picking.h"
#include "edit/prompts.h"
#include "netlist/unrouting.h"
#include "platform/input.h"

namespace kdx {

namespace {

template <typename Work>
void Unroute(Work work) {
  const BusyCursor busy;
  work();
  if (TakeBackStoppedWork()) return;
  if (HasStepChanges()) MarkBoardModified();
}

}  // namespace

void UnrouteAllCommand() {
  BeginUndoGroup("Unroute All");
  Unroute(UnrouteAllCopper);
}

void UnrouteNetCommand() {
  for (Net* net = nullptr; PromptSelectConnectionLoop(net);) Unroute([&] { UnrouteNet(net); });
}

void UnrouteConnectionCommand() {
  for (Track* track = nullptr; PromptSelectTrack(track);) {
    if (!track) continue;
    Connection* const connection = track->Connection;
    if (!IsLinked(connection)) {
      Beep();
      continue;
    }
    FollowPicked(track);
    BeginUndoGroup("Unroute " + FormatNodeName(connection->NodeA) + " to " + FormatNodeName(connection->NodeB));
    Unroute([&] { UnrouteConnections({&connection, 1}); });
  }
}

void UnrouteComponentCommand() {
  for (Component* component = nullptr; PromptSelectComponent(component);)
    if (component) Unroute([=] { UnrouteComponentConnections(component); });
}

void UnrouteSelectedComponentsCommand() {
  BeginUndoGroup("Unroute Selected Components");
  if (const std::vector<Component*> selected = TakeSelectedComponents(); !selected.empty())
    Unroute([&] { UnrouteComponents(selected); });
}

}  // namespace kdx
