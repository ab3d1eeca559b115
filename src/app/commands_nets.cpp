// commands_nets.cpp: the commands of nets, connections and the design-rule check, one a line. A line without a handler
// waits for it.
#include "app/command_lists.h"
#include "edit/net_choice.h"
#include "netlist/clearance_check.h"
#include "netlist/commands/plane_commands.h"
#include "netlist/commands/unroute_commands.h"
#include "router/commands/route_commands.h"

namespace kdx {

std::span<const Command> NetCommands() {
  static const Command commands[] = {
      {1, "AddConnectionsCommand"},
      {2, "AddNetsCommand"},
      {3, "AddNodesCommand"},
      {5, "RouteAllByMazeCommand", 0, RouteAllByMazeCommand},
      {66, "RunClearanceCheck", 0, RunClearanceCheck},
      {72, "DeleteConnectionsCommand"},
      {81, "DeleteNodesCommand"},
      {91, "ConnectNetToPlane1Direct", 0, ConnectNetToPlane1Direct},
      {92, "ConnectNetToPlane2Direct", 0, ConnectNetToPlane2Direct},
      {93, "ConnectNetToPlane3Direct", 0, ConnectNetToPlane3Direct},
      {94, "ConnectNetToPlane4Direct", 0, ConnectNetToPlane4Direct},
      {95, "DisconnectNetFromPlaneCommand", 0, DisconnectNetFromPlaneCommand},
      {106, "ExportNetlistCommand", NeedsNet},
      {130, "HideAllNetConnections", Interactive | NeedsNet},
      {131, "HideConnectionCommand", Interactive | NeedsNet},
      {132, "HideAllConnectionsCommand", Interactive | NeedsNet},
      {133, "HideSelectedComponentsConnections", Interactive | NeedsNet},
      {134, "HideComponentNetsCommand", Interactive | NeedsNet},
      {135, "HideNetConnectionsCommand", Interactive | NeedsNet},
      {136, "HideComponentPadNetsCommand", Interactive | NeedsNet},
      {137, "HideNetConnectionsCommand", Interactive | NeedsNet},
      {138, "HighlightConnectionCommand", Interactive},
      {139, "SelectPhysicalNetCommand", Interactive},
      {177, "RunEcoFileCommand"},
      {178, "GenerateNetlistCommand", Interactive},
      {201, "ClearNetlistCommand", Interactive | NeedsNet},
      {202, "CompareNetlistsCommand"},
      {203, "RunDesignRuleCheck", Interactive},
      {204, "ChangeNetCommand", Interactive | NeedsNet},
      {205, "IdentifyCommand", Interactive | NeedsNet, IdentifyCommand},
      {206, "ShowConnectionLengthCommand", Interactive | NeedsNet},
      {207, "LoadNetlistCommand", Interactive},
      {211, "OptimizeAllNetsCommand", Interactive | NeedsNet},
      {212, "OptimizeComponentNetsCommand", Interactive | NeedsNet},
      {213, "OptimizeNetCommand", Interactive | NeedsNet},
      {257, "ConnectNetToPlane1Relief", 0, ConnectNetToPlane1Relief},
      {258, "ConnectNetToPlane2Relief", 0, ConnectNetToPlane2Relief},
      {259, "ConnectNetToPlane3Relief", 0, ConnectNetToPlane3Relief},
      {260, "ConnectNetToPlane4Relief", 0, ConnectNetToPlane4Relief},
      {271, "ClearDrcErrorMarks", 0, ClearDrcErrorMarks},
      {276, "RouteSelectedComponentsCommand", Interactive | NeedsNet | NeedsComponent, RouteSelectedComponentsCommand},
      {277, "RouteAllCommand", Interactive | NeedsNet, RouteAllCommand},
      {278, "RouteComponentCommand", Interactive | NeedsNet | NeedsComponent, RouteComponentCommand},
      {279, "RouteConnectionCommand", Interactive | NeedsNet},
      {280, "RouteManualCommand", Interactive | NeedsNet},
      {281, "RouteNetCommand", Interactive | NeedsNet, RouteNetCommand},
      {282, "RoutePadToPadCommand", Interactive},
      {310, "SelectLockedCommand"},
      {312, "SelectOffGridPadsCommand"},
      {508, "ShowAllNetConnections", Interactive | NeedsNet},
      {509, "DoNothing", Interactive | NeedsNet, DoNothing},
      {510, "ShowAllConnectionsCommand", Interactive | NeedsNet},
      {511, "ShowSelectedComponentsConnections", Interactive | NeedsNet},
      {512, "ShowComponentNetsCommand", Interactive | NeedsNet},
      {513, "ShowNetConnectionsCommand", Interactive | NeedsNet},
      {514, "ShowComponentPadNetsCommand", Interactive | NeedsNet},
      {515, "ShowNetConnectionsCommand", Interactive | NeedsNet},
      {516, "SwapPinsCommand"},
      {518, "ToggleNetSelectionCommand"},
      {531, "UnrouteAllCommand", Interactive | NeedsNet, UnrouteAllCommand},
      {532, "UnrouteSelectedComponentsCommand", Interactive | NeedsNet, UnrouteSelectedComponentsCommand},
      {533, "UnrouteComponentCommand", Interactive | NeedsNet, UnrouteComponentCommand},
      {534, "UnrouteConnectionCommand", Interactive | NeedsNet, UnrouteConnectionCommand},
      {535, "UnrouteNetCommand", Interactive | NeedsNet, UnrouteNetCommand},
  };
  return commands;
}

}  // namespace kdx
