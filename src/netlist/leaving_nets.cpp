// leaving_nets.cpp: takes pads out of the netlist and keeps what remains of their nets in one piece.
#include "netlist/leaving_nets.h"

#include <unordered_set>
#include <vector>

#include "boarddb/component.h"
#include "boarddb/connection.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/recorders.h"
#include "boarddb/walks.h"
#include "clearance/sweeps.h"
#include "netlist/hidden_lines.h"
#include "netlist/net_parts.h"
#include "netlist/plane_connections.h"
#include "netlist/unrouting.h"

namespace kdx {

namespace {

// Takes given pads out of their nets: connections that end on them go first, then their nodes, and
// what is left is joined anew with its hidden lines hidden again. A net left with fewer than two
// nodes is removed altogether. RemoveComponentFromNets does the same for the pads of a component.
bool IsOnPlane(const Pad* pad) { return PlaneLayerOfCode(GetPadPlaneConnection(pad)) != 0; }

void TakeOff(Connection* connection, RoutedCopper copper) {
  const bool hasCopper = IsConnectionRouted(connection) || IsProxyPad(GetConnectionPadA(connection)) ||
                         IsProxyPad(GetConnectionPadB(connection));
  const bool onPlane = IsOnPlane(GetConnectionRealPadA(connection)) || IsOnPlane(GetConnectionRealPadB(connection));
  // Has to come before the connection is removed, since it is what leads to the copper. Copper
  // stays where either real pad is tied to a plane.
  if (copper == RoutedCopper::Goes && hasCopper && !onPlane) UnrouteConnection(connection);
  RestoreConnectionEnds(connection);
  RemoveRecorded(connection);
}

void TakeOff(Net* net, ChangedArea& changed) {
  // Noted while the net still has its nodes, which go next.
  changed.Add(net);
  while (net->Nodes) RemoveRecorded(net->Nodes);
  RemoveRecorded(net);
  ForEachPrimitiveOfNet(net, [net](PrimitiveHeader* primitive) {
    if (primitive->Kind == RecordKind::Pad) FollowPlaneOfNet(static_cast<Pad*>(primitive), net);
  });
}

}  // namespace

void RemovePadsFromNets(std::span<Pad* const> pads, RoutedCopper copper) {
  const std::unordered_set<const Pad*> leaving(pads.begin(), pads.end());
  std::vector<Net*> nets;
  // Lets each net in once, however many of its pads leave; the vector keeps them in the order of
  // the pads, not of addresses.
  std::unordered_set<const Net*> known;
  for (Pad* pad : pads)
    if (Net* net = GetNetOnBoard(pad); net && FindNodeOfPad(pad) && known.insert(net).second) nets.push_back(net);

  ChangedArea changed;
  for (Net* net : nets) {
    // Read before any connection is removed, or the lines hidden on them would be forgotten.
    const HiddenLines hidden(net);
    ForEachConnectionInList(
        [&](Connection* connection) {
          if (!leaving.contains(GetConnectionRealPadA(connection)) &&
              !leaving.contains(GetConnectionRealPadB(connection)))
            return;
          changed.Add(connection);
          TakeOff(connection, copper);
        },
        net->Connections);
    ForEachNodeInList(
        [&](NetNode* node) {
          if (leaving.contains(GetNodeRealPad(node))) RemoveRecorded(node);
        },
        net->Nodes);
    // One node has nothing to be connected to, so neither joining nor hidden lines matter any
    // more.
    if (CountList(net->Nodes) < 2) {
      TakeOff(net, changed);
      continue;
    }
    // Has to precede Restore, which sets the flags of the connections that it finds then.
    JoinNetParts(net);
    hidden.Restore();
  }
}

void RemoveComponentFromNets(Component* component, RoutedCopper copper) {
  std::vector<Pad*> pads;
  for (Pad* pad = FirstComponentPad(component); pad; AdvancePad(pad)) pads.push_back(pad);
  RemovePadsFromNets(pads, copper);
}

}  // namespace kdx
