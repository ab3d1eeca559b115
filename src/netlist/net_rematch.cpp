// net_rematch.cpp: matches old nets and connections with new ones by their pads.
#include "netlist/net_rematch.h"

#include <algorithm>
#include <functional>

#include "boarddb/board.h"
#include "boarddb/connection.h"
#include "boarddb/constructors.h"
#include "boarddb/lists.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/recorders.h"
#include "boarddb/slots.h"
#include "boarddb/walks.h"
#include "common/options.h"
#include "common/progress.h"
#include "netlist/net_parts.h"
#include "netlist/net_topology.h"
#include "netlist/plane_connections.h"

namespace kdx {

namespace {

std::vector<Net*> ListNets() {
  std::vector<Net*> nets;
  ForEachNet([&](Net* net) { nets.push_back(net); });
  return nets;
}

// Partly routed connections end at their pads again, and what stood for their open ends leaves the board.
void CloseOpenEnds() {
  ForEachConnection(RestoreConnectionEnds);
  ForEachPad([](Pad* pad) {
    if (IsProxyPad(pad)) RemovePad(pad);
  });
}

Net* NetOnBoard(const Pad* pad) { return pad ? GetNetOnBoard(pad) : nullptr; }

Connection* Connect(Pad* a, Pad* b, const Connection& image) {
  NetNode *const nodeA = FindNodeOfPad(a), *const nodeB = FindNodeOfPad(b);
  Connection* const connection = nodeA && nodeB ? NewConnection() : nullptr;
  if (!connection) return nullptr;
  connection->Flags = image.Flags;
  connection->RoutedBy = image.RoutedBy;
  connection->OrderKey = image.OrderKey;
  connection->Density = image.Density;
  SetConnectionNodeA(connection, nodeA);
  SetConnectionNodeB(connection, nodeB);
  AddConnection(connection);
  return connection;
}

}  // namespace

NetRematch::NetRematch() {
  CloseOpenEnds();
  for (Net* net : ListNets()) {
    OldNet old;
    old.Record = net;
    old.Start = GetNodePad(GetNetStartNode(net));
    old.End = GetNodePad(GetNetEndNode(net));
    while (Connection* connection = net->Connections) {
      old.Connections.push_back({connection, GetConnectionPadA(connection), GetConnectionPadB(connection)});
      RemoveConnection(connection);
      SetConnectionNodeA(connection, nullptr);
      SetConnectionNodeB(connection, nullptr);
    }
    while (NetNode* node = net->Nodes) {
      if (node->Pad) old.Pads.push_back(node->Pad);
      UnlinkNode(node);
      SetNodePad(node, nullptr);
      SetNodeComponent(node, nullptr);
    }
    nets_.push_back(std::move(old));
  }
  ClearNetList();
}

void NetRematch::Finish() {
  const ProgressPhase phase("Matching new netlist to old", 3 * int(nets_.size()) + 1, true);
  for (OldNet& old : nets_) {
    StepProgress();
    for (const Pad* pad : old.Pads)
      if (!old.Successor) old.Successor = GetNetOnBoard(pad);
    if (old.Successor) TakeSettings(old);
    TakeConnections(old);
  }
  JoinNewNets();
  StepProgress();
  for (OldNet& old : nets_) {
    StepProgress();
    FindSuccessors(old);
  }
  for (OldNet& old : nets_) {
    StepProgress();
    HandOnCopper(old);
  }
}

void NetRematch::TakeSettings(const OldNet& old) {
  const Net& from = *old.Record;
  Net& to = *old.Successor;
  if (to.Topology == ShortestTopology) to.Topology = from.Topology;
  const auto take = [&](NetNode*& node, const Pad* pad) {
    if (NetOnBoard(pad) == &to) node = FindNodeOfPad(pad);
  };
  take(to.StartNode, old.Start);
  take(to.EndNode, old.End);
  if (to.Class == 0) to.Class = from.Class;
  if (to.TrackWidth == 0) to.TrackWidth = from.TrackWidth;
  if (to.ViaSize == 0) to.ViaSize = from.ViaSize;
  to.PlaneLayer = from.PlaneLayer;
  to.PlaneStyle = from.PlaneStyle;
  to.Colour = from.Colour;
}

// Those that were routed, and all of MANUAL nets: they were chosen by hand.
void NetRematch::TakeConnections(OldNet& old) {
  for (OldConnection& connection : old.Connections) {
    Net* const net = NetOnBoard(connection.A);
    if (!net || net != NetOnBoard(connection.B)) continue;
    if (IsConnectionRouted(connection.Record) || net->Topology == ManualTopology)
      connection.Successor = Connect(connection.A, connection.B, *connection.Record);
  }
}

void NetRematch::JoinNewNets() {
  for (Net* net : ListNets()) {
    if (net->Topology == ManualTopology) continue;
    if (net->Connections)
      JoinNetParts(net);
    else
      OrderNetConnections(net);
    if (!IsPlaneLayer(net->PlaneLayer)) continue;
    for (Connection* connection = net->Connections; connection; AdvanceConnection(connection))
      SettleUnroutedConnection(connection);
  }
}

// A connection that was not routed may have copper all the same.
void NetRematch::FindSuccessors(OldNet& old) {
  for (OldConnection& connection : old.Connections) {
    if (connection.Successor || !connection.Record->Copper.First || !connection.A) continue;
    ForEachConnectionOfPad(connection.A, [&](Connection* candidate) {
      if (GetConnectionPadA(candidate) == connection.B || GetConnectionPadB(candidate) == connection.B)
        connection.Successor = candidate;
    });
  }
}

void NetRematch::HandOnCopper(OldNet& old) {
  for (OldConnection& connection : old.Connections) {
    std::vector<RoutedPrimitive*> copper;
    ForEachPrimitiveOfConnection(connection.Record, [&](RoutedPrimitive* piece) { copper.push_back(piece); });
    Net* const common = NetOnBoard(connection.A);
    const bool lost = !connection.Successor && Options->NetlistLoadDeleteInvalidPrimitives &&
                      (!common || common != NetOnBoard(connection.B));
    for (RoutedPrimitive* piece : copper) {
      SetCopperConnection(piece, connection.Successor);
      SetNet(piece, connection.Successor ? GetConnectionNet(connection.Successor) : old.Successor);
      if (lost && !piece->Owner) FreeRecord(piece);
    }
  }
  std::vector<PrimitiveHeader*> others;
  ForEachPrimitiveOfNet(old.Record, [&](PrimitiveHeader* primitive) { others.push_back(primitive); });
  for (PrimitiveHeader* primitive : others)
    SetNet(primitive, primitive->Kind == RecordKind::Pad && primitive->Owner ? nullptr : old.Successor);
}

void ForgetNets() {
  CloseOpenEnds();
  for (Net* net : ListNets()) {
    std::vector<PrimitiveHeader*> primitives;
    ForEachPrimitiveOfNet(net, [&](PrimitiveHeader* primitive) { primitives.push_back(primitive); });
    for (Connection* connection = net->Connections; connection; AdvanceConnection(connection))
      ForEachPrimitiveOfConnection(connection, [](RoutedPrimitive* copper) { SetCopperConnection(copper, nullptr); });
    for (PrimitiveHeader* primitive : primitives) SetNet(primitive, nullptr);
    FreeNet(net);
  }
}

}  // namespace kdx
