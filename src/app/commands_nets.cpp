// commands_nets.cpp: the commands of nets, connections and the design-rule check, one a line.
#include "app/command_lists.h"
#include "edit/net_choice.h"
#include "netlist/clearance_check.h"
#include "netlist/commands/drc_command.h"
#include "netlist/commands/manual_routing.h"
#include "netlist/commands/net_editing_commands.h"
#include "netlist/commands/net_selection.h"
#include "netlist/commands/netlist_commands.h"
#include "netlist/commands/optimize_commands.h"
#include "netlist/commands/plane_commands.h"
#include "netlist/commands/show_commands.h"
#include "netlist/commands/unroute_commands.h"
#include "router/commands/route_commands.h"

namespace kdx {

// Binds the numbers for net work to their procedures and states, mostly through NeedsNet, when
// they make sense. Whoever looks up 280 gets a copy of its row from the index, and calling the
// handler in it runs RouteManualCommand. The flags are plain data at this point: nothing in the
// table tests for a net. Commands that can bring in the first nets, such as 2 and 207, leave
// NeedsNet out, since with it they would be greyed on exactly the boards that need them.
std::span<const Command> NetCommands() {
  // Rows 276 and 278 combine three conditions, 1 | 4 | 8 = 13, so a board with nets but no
  // component still greys them, while 277 and 279 to 281 with 1 | 4 = 5 stay available there.
  // Numbers 135 and 137 share one procedure, as do 513 and 515; both numbers of a pair must stay
  // if something refers to them. The plane commands 91 to 94 and 257 to 260 have a procedure for
  // each plane and way of connecting, so they do not depend on being told their number. Row 509
  // does nothing but is still greyed without a net.
  static const Command commands[] = {
      {1, "AddConnectionsCommand", 0, AddConnectionsCommand},
      {2, "AddNetsCommand", 0, AddNetsCommand},
      {3, "AddNodesCommand", 0, AddNodesCommand},
      {5, "RouteAllByMazeCommand", 0, RouteAllByMazeCommand},
      {66, "RunClearanceCheck", 0, RunClearanceCheck},
      {72, "DeleteConnectionsCommand", 0, DeleteConnectionsCommand},
      {81, "DeleteNodesCommand", 0, DeleteNodesCommand},
      {91, "ConnectNetToPlane1Direct", 0, ConnectNetToPlane1Direct},
      {92, "ConnectNetToPlane2Direct", 0, ConnectNetToPlane2Direct},
      {93, "ConnectNetToPlane3Direct", 0, ConnectNetToPlane3Direct},
      {94, "ConnectNetToPlane4Direct", 0, ConnectNetToPlane4Direct},
      {95, "DisconnectNetFromPlaneCommand", 0, DisconnectNetFromPlaneCommand},
      {106, "ExportNetlistCommand", NeedsNet, ExportNetlistCommand},
      {130, "HideAllNetConnections", Interactive | NeedsNet, HideAllNetConnections},
      {131, "HideConnectionCommand", Interactive | NeedsNet, HideConnectionCommand},
      {132, "HideAllConnectionsCommand", Interactive | NeedsNet, HideAllConnectionsCommand},
      {133, "HideSelectedComponentsConnections", Interactive | NeedsNet, HideSelectedComponentsConnections},
      {134, "HideComponentNetsCommand", Interactive | NeedsNet, HideComponentNetsCommand},
      {135, "HideNetConnectionsCommand", Interactive | NeedsNet, HideNetConnectionsCommand},
      {136, "HideComponentPadNetsCommand", Interactive | NeedsNet, HideComponentPadNetsCommand},
      {137, "HideNetConnectionsCommand", Interactive | NeedsNet, HideNetConnectionsCommand},
      {138, "HighlightConnectionCommand", Interactive, HighlightConnectionCommand},
      {139, "SelectPhysicalNetCommand", Interactive, SelectPhysicalNetCommand},
      {177, "RunEcoFileCommand", 0, RunEcoFileCommand},
      {178, "GenerateNetlistCommand", Interactive, GenerateNetlistCommand},
      {201, "ClearNetlistCommand", Interactive | NeedsNet, ClearNetlistCommand},
      {202, "CompareNetlistsCommand", 0, CompareNetlistsCommand},
      {203, "RunDesignRuleCheck", Interactive, RunDesignRuleCheck},
      {204, "ChangeNetCommand", Interactive | NeedsNet, ChangeNetCommand},
      {205, "IdentifyCommand", Interactive | NeedsNet, IdentifyCommand},
      {206, "ShowConnectionLengthCommand", Interactive | NeedsNet, ShowConnectionLengthCommand},
      {207, "LoadNetlistCommand", Interactive, LoadNetlistCommand},
      {211, "OptimizeAllNetsCommand", Interactive | NeedsNet, OptimizeAllNetsCommand},
      {212, "OptimizeComponentNetsCommand", Interactive | NeedsNet, OptimizeComponentNetsCommand},
      {213, "OptimizeNetCommand", Interactive | NeedsNet, OptimizeNetCommand},
      {257, "ConnectNetToPlane1Relief", 0, ConnectNetToPlane1Relief},
      {258, "ConnectNetToPlane2Relief", 0, ConnectNetToPlane2Relief},
      {259, "ConnectNetToPlane3Relief", 0, ConnectNetToPlane3Relief},
      {260, "ConnectNetToPlane4Relief", 0, ConnectNetToPlane4Relief},
      {271, "ClearDrcErrorMarks", 0, ClearDrcErrorMarks},
      {276, "RouteSelectedComponentsCommand", Interactive | NeedsNet | NeedsComponent, RouteSelectedComponentsCommand},
      {277, "RouteAllCommand", Interactive | NeedsNet, RouteAllCommand},
      {278, "RouteComponentCommand", Interactive | NeedsNet | NeedsComponent, RouteComponentCommand},
      {279, "RouteConnectionCommand", Interactive | NeedsNet, RouteConnectionCommand},
      {280, "RouteManualCommand", Interactive | NeedsNet, RouteManualCommand},
      {281, "RouteNetCommand", Interactive | NeedsNet, RouteNetCommand},
      {282, "RoutePadToPadCommand", Interactive, RoutePadToPadCommand},
      {310, "SelectLockedCommand", 0, SelectLockedCommand},
      {312, "SelectOffGridPadsCommand", 0, SelectOffGridPadsCommand},
      {508, "ShowAllNetConnections", Interactive | NeedsNet, ShowAllNetConnections},
      {509, "DoNothing", Interactive | NeedsNet, DoNothing},
      {510, "ShowAllConnectionsCommand", Interactive | NeedsNet, ShowAllConnectionsCommand},
      {511, "ShowSelectedComponentsConnections", Interactive | NeedsNet, ShowSelectedComponentsConnections},
      {512, "ShowComponentNetsCommand", Interactive | NeedsNet, ShowComponentNetsCommand},
      {513, "ShowNetConnectionsCommand", Interactive | NeedsNet, ShowNetConnectionsCommand},
      {514, "ShowComponentPadNetsCommand", Interactive | NeedsNet, ShowComponentPadNetsCommand},
      {515, "ShowNetConnectionsCommand", Interactive | NeedsNet, ShowNetConnectionsCommand},
      {516, "SwapPinsCommand", 0, SwapPinsCommand},
      {518, "ToggleNetSelectionCommand", 0, ToggleNetSelectionCommand},
      {531, "UnrouteAllCommand", Interactive | NeedsNet, UnrouteAllCommand},
      {532, "UnrouteSelectedComponentsCommand", Interactive | NeedsNet, UnrouteSelectedComponentsCommand},
      {533, "UnrouteComponentCommand", Interactive | NeedsNet, UnrouteComponentCommand},
      {534, "UnrouteConnectionCommand", Interactive | NeedsNet, UnrouteConnectionCommand},
      {535, "UnrouteNetCommand", Interactive | NeedsNet, UnrouteNetCommand},
  };
  // Numbers must be unique across the lists, not just in this one. This list is the fifth in
  // commandLists, so on a collision its row would replace one from the four lists before it, and
  // would itself be replaced by one from the five lists after it or by a preset. No message would
  // tell of it; the command would simply run something else.
  return commands;
}

}  // namespace kdx
