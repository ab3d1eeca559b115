// net_topology.cpp: joins the nodes of a net by its topology.
#include "netlist/net_topology.h"

#include <algorithm>
#include <vector>

#include "boarddb/connection.h"
#include "boarddb/constructors.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/recorders.h"
#include "boarddb/slots.h"
#include "boarddb/walks.h"
#include "netlist/hidden_lines.h"
#include "netlist/nearest_points.h"

namespace kdx {

namespace {

using Nodes = std::vector<NetNode*>;

// Weighs an offset along Y three times as heavily as one along X, so the tree prefers to join
// nodes lying side by side along X. An offset of 400 costs 100 along X but 300 along Y. BiasedToY
// is the mirror of it.
std::int64_t BiasedToX(std::int64_t dx, std::int64_t dy) { return 3 * dy / 4 + dx / 4; }
std::int64_t BiasedToY(std::int64_t dx, std::int64_t dy) { return dy / 4 + 3 * dx / 4; }
// Has the same scale as the biased ones, with both axes at a quarter. Each term is cut to a whole
// number by itself, so offsets of less than 4 units count as nothing.
std::int64_t Unbiased(std::int64_t dx, std::int64_t dy) { return dy / 4 + dx / 4; }

std::vector<WorldPoint> PlacesOf(const Nodes& nodes) {
  std::vector<WorldPoint> places;
  for (const NetNode* node : nodes) places.push_back({node->Pad->X, node->Pad->Y});
  return places;
}

// A path from the first node on that always goes on to the nearest one left.
Nodes NearestChainOrder(const Nodes& nodes) {
  // Positions in places and in nodes must agree, as the numbers given to NearestPoints lead back
  // into both.
  const std::vector<WorldPoint> places = PlacesOf(nodes);
  NearestPoints left(places);
  for (int i = 0; i < int(nodes.size()); ++i) left.Add(i, i);
  Nodes chain;
  // An empty list starts at -1 and gives an empty chain. Otherwise the path begins at nodes[0], so
  // a caller who wants a certain start must put it there. The node must be removed before the next
  // search, or it would find itself at distance zero.
  for (int at = nodes.empty() ? -1 : 0; at >= 0; at = left.Find(places[at], AlongBoth)) {
    chain.push_back(nodes[at]);
    left.Remove(at);
  }
  return chain;
}

// Each node is joined to the nearest of those before it; of equally near ones to the last.
void ConnectNearestTree(const Nodes& nodes, AxisDistance distance) {
  // Needs at least one node, which JoinNodesAnew sees to. As a node is joined only to an earlier
  // one, n nodes give n - 1 connections and no loop.
  const std::vector<WorldPoint> places = PlacesOf(nodes);
  NearestPoints done(places);
  done.Add(0, 0);
  for (int i = 1; i < int(nodes.size()); ++i) {
    ConnectNodes(nodes[i], nodes[done.Find(places[i], distance)]);
    done.Add(i, -i);
  }
}

// Start and end are taken out of the list first, so that the ordering can't put them in the
// middle, and are set at the two ends afterwards. With start S, end E and the others A and B, the
// chain may be S-A, A-B, B-E. A missing start or end erases nothing.
void ConnectDaisyChain(Net* net, Nodes nodes) {
  NetNode *const start = GetNetStartNode(net), *end = GetNetEndNode(net);
  std::erase(nodes, start);
  // Only this topology makes up an end. The start has already left the list, so it can't be
  // chosen.
  if (!end && net->Topology == StartEndDaisyChainTopology && !nodes.empty()) end = nodes.back();
  std::erase(nodes, end);
  // Lists stand against the order of the file that they came from.
  Nodes chain;
  if (net->Topology == DaisyChainTopology) {
    chain.assign(nodes.rbegin(), nodes.rend());
    if (start) chain.insert(chain.begin(), start);
  } else {
    // NearestChainOrder sets out from the first node, hence the start goes to the front. Without
    // one, the first node of the list begins.
    if (start) nodes.insert(nodes.begin(), start);
    chain = NearestChainOrder(nodes);
  }
  // A net may name one node as both start and end. It must not be added again, or the chain would
  // close into a ring.
  if (end && end != start) chain.push_back(end);
  for (std::size_t i = 1; i < chain.size(); ++i) ConnectNodes(chain[i - 1], chain[i]);
}

// Gives one connection for every node but the centre. A centre chosen here is kept as the start
// node of the net, so that joining again finds the same one.
void ConnectStar(Net* net, const Nodes& nodes) {
  NetNode* centre = GetNetStartNode(net);
  if (!centre) {
    centre = nodes[0];
    // Has to come before SetNetStartNode, while net->StartNode still holds the old value that is
    // recorded.
    RecordConnectionNodeChange(RecordKind::Net, net, centre, net->StartNode, true);
    SetNetStartNode(net, centre);
  }
  for (NetNode* node : nodes)
    if (node != centre) ConnectNodes(node, centre);
}

// The start node moves to the front and the rest keep their order: A, B, S, C becomes S, A, B, C.
// The nearest chain then only settles the order in which nodes enter the tree; the bias decides
// what each is joined to.
void ConnectTree(Net* net, Nodes nodes) {
  const auto start = std::find(nodes.begin(), nodes.end(), GetNetStartNode(net));
  if (start != nodes.end()) std::rotate(nodes.begin(), start, start + 1);
  ConnectNearestTree(NearestChainOrder(nodes), net->Topology == XBiasTopology   ? BiasedToX
                                               : net->Topology == YBiasTopology ? BiasedToY
                                                                                : Unbiased);
}

// Open ends stand for pads that have nodes of their own.
void RemoveOpenEnds(Net* net) {
  // Goes through all connections before the first node is removed, so it must also run before
  // ClearNetConnections.
  for (Connection* connection = net->Connections; connection; AdvanceConnection(connection))
    RestoreConnectionEnds(connection);
  ForEachNodeInList(
      [](NetNode* node) {
        Pad* const pad = GetNodePad(node);
        if (!IsProxyPad(pad)) return;
        RemoveRecorded(node);
        RemoveRecorded(pad);
      },
      net->Nodes);
}

bool IsAnyRouted(const Net* net) {
  for (const Connection* connection = net->Connections; connection; connection = NextConnection(connection))
    if (IsConnectionRouted(connection)) return true;
  return false;
}

// Asks for copper, where IsAnyRouted goes by the state of the connection. A connection that counts
// as routed without copper doesn't keep a net from being joined anew after its parts have moved.
bool HasRoutes(const Net* net) {
  for (const Connection* connection = net->Connections; connection; connection = NextConnection(connection))
    if (connection->Copper.First) return true;
  return false;
}

}  // namespace

// Both ends are set before the connection is recorded. Null when there is no new connection to be
// had.
Connection* ConnectNodes(NetNode* a, NetNode* b) {
  Connection* connection = NewConnection();
  if (!connection) return nullptr;
  SetConnectionNodeA(connection, a);
  SetConnectionNodeB(connection, b);
  AddRecorded(connection);
  return connection;
}

// Takes the first one each time, as a removed connection can't lead on to the next.
void ClearNetConnections(Net* net) {
  while (Connection* connection = FirstNetConnection(net)) RemoveRecorded(connection);
}

namespace {

void JoinNodesAnew(Net* net) {
  // Must be asked while the old connections still exist; the new ones are hidden by it at the end.
  const bool hidden = HiddenLines(net).AreAll();
  RemoveOpenEnds(net);
  ClearNetConnections(net);
  MarkBoardModified();
  Nodes nodes;
  for (NetNode* node = net->Nodes; node; AdvanceNode(node))
    if (node->Pad) nodes.push_back(node);
  // The old connections are gone by now even when nothing is left to join. The functions below
  // rely on there being a first node.
  if (nodes.size() < 2) return;
  switch (net->Topology) {
    case DaisyChainTopology:
    case MinimumDaisyChainTopology:
    case StartEndDaisyChainTopology: ConnectDaisyChain(net, std::move(nodes)); break;
    case StarPointTopology: ConnectStar(net, nodes); break;
    default: ConnectTree(net, std::move(nodes));
  }
  if (!hidden) return;
  for (Connection* connection = net->Connections; connection; AdvanceConnection(connection)) HideConnection(connection);
}

}  // namespace

// Null is allowed here, unlike in OrderConnectionsOfPlacedNet.
void OrderNetConnections(Net* net) {
  if (net && net->Topology != ManualTopology && !IsAnyRouted(net)) JoinNodesAnew(net);
}

void OrderConnectionsOfPlacedNet(Net* net) {
  if (net->Topology != ManualTopology && !HasRoutes(net)) JoinNodesAnew(net);
}

void OrderNetConnectionsRedrawn(Net* net) {
  // The old connections leave the picture before they may be removed. The second loop starts from
  // the list again, as it may hold quite different ones by then; a net that was left alone gets
  // its own back.
  for (Connection* connection = FirstNetConnection(net); connection; AdvanceConnection(connection))
    UndrawRecord(connection);
  OrderNetConnections(net);
  for (Connection* connection = FirstNetConnection(net); connection; AdvanceConnection(connection))
    RedrawRecord(connection);
}

}  // namespace kdx
