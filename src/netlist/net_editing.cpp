// net_editing.cpp: pads that come to a net and leave it, and connections that are added and deleted by hand.
#include "netlist/net_editing.h"

#include <set>
#include <string>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/connection.h"
#include "boarddb/constructors.h"
#include "boarddb/lookups.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/recorders.h"
#include "boarddb/slots.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "clearance/sweeps.h"
#include "common/messages.h"
#include "netlist/hidden_lines.h"
#include "netlist/net_parts.h"
#include "netlist/net_topology.h"
#include "netlist/plane_connections.h"
#include "netlist/redundant_copper.h"
#include "netlist/unrouting.h"

namespace kdx {

namespace {

// Also those that end at an open end for now.
std::vector<Connection*> ConnectionsOf(NetNode* node) {
  std::vector<Connection*> found;
  const auto add = [&](Connection* connection) {
    if (GetConnectionRealPadA(connection) == node->Pad || GetConnectionRealPadB(connection) == node->Pad)
      found.push_back(connection);
  };
  // The list of the component holds the connections to its other pads too, hence the check in add.
  // A node without a component has its whole net searched instead.
  if (node->Component)
    ForEachConnectionOfComponent(node->Component, add);
  else
    ForEachConnectionInList(add, FirstNetConnection(GetNodeNet(node)));
  return found;
}

// Undrawn while it still bears the former net, and redrawn once the net and the plane connection
// are both new. The former net is read first because FollowPlaneOfNet needs it after the change.
void ChangeNetOfPad(Pad* pad, Net* net) {
  Net* const former = GetNet(pad);
  if (former == net) return;
  UndrawRecord(pad);
  RecordNetChange(RecordKind::Pad, pad, net, former);
  SetNet(pad, net);
  FollowPlaneOfNet(pad, former);
  RedrawRecord(pad);
}

// No net is handed over: each caller sees to it that the pad names its net before the node is
// added.
NetNode* NewNodeOn(Pad* pad) {
  NetNode* node = NewNode();
  if (!node) return nullptr;
  SetNodePad(node, pad);
  SetNodeComponent(node, pad->Owner);
  AddRecorded(node);
  return node;
}

// Each change is recorded while the node still has the old value, which is read from it as the
// former one.
void SetPadOfNode(NetNode* node, Pad* pad) {
  RecordNodePadChange(RecordKind::Node, node, pad, node->Pad);
  SetNodePad(node, pad);
  RecordNodeComponentChange(RecordKind::Node, node, pad->Owner, node->Component);
  SetNodeComponent(node, pad->Owner);
}

}  // namespace

Net* CreateNet(std::string_view wholeName) {
  Net* const net = NewNetAndAdd();
  if (!net) return nullptr;
  SetNetName(net, NameForNewNet(wholeName));
  RecordCreated(RecordKind::Net, net);
  MarkBoardModified();
  return net;
}

Net* BringNetBack(const std::string& name, int newPins) {
  Net* net = nullptr;
  std::vector<Pad*> pins;
  // The pool is searched because a net that left the board is in no list any more; the linked ones
  // are passed over.
  CurrentBoard->Pools.Of(RecordKind::Net).ForEachRecord([&](Record* record) {
    auto* const gone = static_cast<Net*>(record);
    if (IsLinked(gone) || gone->Name != name) return;
    std::vector<Pad*> left;
    ForEachPrimitiveOfNet(gone, [&](PrimitiveHeader* primitive) {
      if (primitive->Kind == RecordKind::Pad && primitive->Owner) left.push_back(static_cast<Pad*>(primitive));
    });
    // Several nets of this name may have left. The one that most pins still name wins, and of
    // equal ones the first found.
    if (net && left.size() <= pins.size()) return;
    net = gone;
    pins = std::move(left);
  });
  // One pin left and one new pin are enough, one pin alone is not; nothing has been changed yet
  // when this refuses.
  if (!net || int(pins.size()) + newPins < 2) return nullptr;
  AddRecorded(net);
  ChangedArea changed;
  // The pads name the net already, so they lack just their nodes and their tie to its plane.
  for (Pad* pad : pins) {
    changed.Add(pad);  // it may show the net's name
    NewNodeOn(pad);
    FollowPlaneOfNet(pad, nullptr);
  }
  return net;
}

// The copper goes first, while the connection is still on its net.
void DropConnection(Connection* connection) {
  UnrouteConnection(connection);
  RemoveRecorded(connection);
}

// The net is read before anything is removed, since the copper at the pad has to be found by it at
// the end. ConnectionsOf hands out a list of its own, so dropping connections does not disturb the
// walk.
void TakePadOffNet(NetNode* node) {
  if (!IsLinked(node) || !node->Pad) return;
  const Net* const former = GetNodeNet(node);
  for (Connection* connection : ConnectionsOf(node)) DropConnection(connection);
  RemoveRecorded(node);
  ChangeNetOfPad(node->Pad, nullptr);
  RemoveCopperAtPad(node->Pad, former);
}

void TakePadToNet(Net* net, Pad* pad) {
  if (!net || !pad || !pad->Owner) return;
  NetNode* const former = FindNodeOfPad(pad);
  // A pad that is on the net already keeps its node and connections.
  if (former && GetNodeNet(former) == net) return;
  TakePadOffNet(former);
  ChangeNetOfPad(pad, net);
  NewNodeOn(pad);
}

// Ordering comes first; JoinNetParts then adds connections just where parts are still apart.
void OrderEditedNet(Net* net) {
  if (!net) return;
  OrderNetConnectionsRedrawn(net);
  JoinNetParts(net);
  MarkBoardModified();
}

void AddPadToNet(Net* net, Pad* pad, Component* component) {
  if (!net || !pad) return;
  if (!component) return ShowFreePadsNetlistMessage();
  NetNode* const former = FindNodeOfPad(pad);
  // Read now, because TakePadToNet removes the former node. Both nets are then ordered, as the one
  // lost a pin and the other gained it.
  Net* const formerNet = GetNodeNet(former);
  if (former && formerNet == net) return;
  TakePadToNet(net, pad);
  if (former) OrderEditedNet(formerNet);
  OrderEditedNet(net);
}

void RemovePadFromNet(NetNode* node) {
  Net* const net = GetNodeNet(node);
  // Made before the net changes and restored after the ordering, which makes new connections.
  const HiddenLines hidden(net);
  TakePadOffNet(node);
  OrderEditedNet(net);
  hidden.Restore();
}

void JoinPinsLeftOut() {
  std::set<Net*> nets;
  int pins = 0;
  BeginUndoGroup("Join Pins");
  ForEachOwnedPad([&](Pad* pad) {
    // Pads without a net and pads that have a node are passed over, and so are those for which no
    // node could be made; they are not counted.
    if (!GetNetOnBoard(pad) || FindNodeOfPad(pad) || !NewNodeOn(pad)) return;
    nets.insert(pad->Net);
    ++pins;
  });
  // Once for each net, after all its pins have come: five pins of one net cost a single ordering.
  for (Net* net : nets) OrderEditedNet(net);
  CompleteUndoGroup();
  ClearUndoStack();
  if (pins > 0) ShowInfoMessage("Pins that were left out of their nets have joined them : " + std::to_string(pins));
}

NetNode* FindOrAddNode(Net* net, Pad* pad) {
  if (!net || !pad) return nullptr;
  NetNode* const node = FindNodeOfPad(pad);
  if (node && GetNodeNet(node) == net) return node;
  ChangeNetOfPad(pad, net);
  return NewNodeOn(pad);
}

// Starts anywhere in the list, so a caller can go on behind a connection it has found.
Connection* FindParallelConnection(Connection* first, const Pad* a, const Pad* b) {
  for (Connection* other = first; other; AdvanceConnection(other)) {
    const Pad *const otherA = GetConnectionRealPadA(other), *const otherB = GetConnectionRealPadB(other);
    if ((otherA == a && otherB == b) || (otherA == b && otherB == a)) return other;
  }
  return nullptr;
}

void MakeNetManual(Net* net) {
  if (!net) return;
  // Recorded before the setter, since the former topology is read from the net itself.
  RecordTopologyChange(RecordKind::Net, net, ManualTopology, net->Topology);
  SetNetTopology(net, ManualTopology);
  MarkBoardModified();
}

void DeleteConnection(Net* net, Connection* connection) {
  if (!net || !connection) return;
  BeginUndoGroup("Delete Connections");
  DropConnection(connection);
  MakeNetManual(net);
}

void RejoinBrokenNet(Net* net) {
  if (!JoinNetParts(net)) return;
  MarkBoardModified();
  ShowInfoMessage("Broken net \"" + net->Name + "\" was automatically rejoined");
}

bool SwapPins(Pad* a, Pad* b) {
  Net *const netA = GetNetOnBoard(a), *const netB = GetNetOnBoard(b);
  if (!netA || !netB || netA == netB) return false;
  // The nets were read above, before a node is made, and stay the reference for the whole
  // exchange.
  NetNode *const nodeA = FindOrAddNode(netA, a), *const nodeB = FindOrAddNode(netB, b);
  if (!nodeA || !nodeB) return false;
  // Gathers the area of the connections twice, as they ran to the old pads and as they run to the
  // new ones.
  ChangedArea changed;
  for (NetNode* node : {nodeA, nodeB})
    for (Connection* connection : ConnectionsOf(node)) {
      UnrouteConnection(connection);
      changed.Add(connection);
    }
  // The ECO log hears of two pins that go and two that come.
  for (NetNode* node : {nodeA, nodeB}) RemoveRecorded(node);
  // The nodes keep their connections and exchange pads: nodeA now holds b, and b will name netA.
  // The pads' nets must follow crosswise, or node and pad would disagree.
  SetPadOfNode(nodeA, b);
  SetPadOfNode(nodeB, a);
  ChangeNetOfPad(a, netB);
  ChangeNetOfPad(b, netA);
  // Each pad is given the net it has just left, as its old copper still belongs to that one.
  RemoveCopperAtPad(a, netA);
  RemoveCopperAtPad(b, netB);
  for (NetNode* node : {nodeA, nodeB}) {
    AddRecorded(node);
    for (Connection* connection : ConnectionsOf(node)) changed.Add(connection);  // to the other pad
  }
  CompleteUndoGroup();  // nets with routes keep their connections
  OrderEditedNet(netA);
  OrderEditedNet(netB);
  return true;
}

}  // namespace kdx
