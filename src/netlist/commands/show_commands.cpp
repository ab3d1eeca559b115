// show_commands.cpp: the commands that show and hide connections.
#include "netlist/commands/show_commands.h"

#include <unordered_set>

#include "boarddb/walks.h"
#include "clearance/sweeps.h"
#include "edit/component_choice.h"
#include "edit/net_choice.h"
#include "netlist/connection_display.h"

namespace kdx {

namespace {

void ForEachSelectedComponent(Procedure<Component> act) {
  for (Component* component : TakeSelectedComponents()) act(component);
}

void ForEachPickedComponent(Procedure<Component> act) {
  for (Component* component = nullptr; PromptSelectComponent(component);)
    if (component) act(component);
}

void ForEachNetOfPickedComponents(Procedure<Net> act) {
  ForEachPickedComponent([&](Component* component) {
    std::unordered_set<Net*> done;  // many pads may be on one
    ForEachPadInList(
        [&](Pad* pad) {
          if (Net* net = GetNetOnBoard(pad); net && done.insert(net).second) act(net);
        },
        component->Pads);
  });
}

void ForEachNamedNet(Procedure<Net> act) {
  for (Net* net = nullptr; PromptForNet(net);) act(net);
}

}  // namespace

void ShowSelectedComponentsConnections() { ForEachSelectedComponent(ShowComponentConnections); }
void HideSelectedComponentsConnections() { ForEachSelectedComponent(HideComponentConnections); }
void ShowComponentNetsCommand() { ForEachPickedComponent(ShowComponentConnections); }
void HideComponentNetsCommand() { ForEachPickedComponent(HideComponentConnections); }
void ShowComponentPadNetsCommand() { ForEachNetOfPickedComponents(ShowNetConnections); }
void HideComponentPadNetsCommand() { ForEachNetOfPickedComponents(HideNetConnections); }
void ShowNetConnectionsCommand() { ForEachNamedNet(ShowNetConnections); }
void HideNetConnectionsCommand() { ForEachNamedNet(HideNetConnections); }
void ShowAllNetConnections() { ForEachNet(ShowNetConnections); }
void HideAllNetConnections() { ForEachNet(HideNetConnections); }
void ShowAllConnectionsCommand() { ForEachConnection(ShowConnectionIfHidden); }
void HideAllConnectionsCommand() { ForEachConnection(HideConnectionIfShown); }

void HideConnectionCommand() {
  for (PickedLine line; PromptSelectConnection(line);) HideConnectionIfShown(line.Connection);
}

}  // namespace kdx
