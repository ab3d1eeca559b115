// connection.cpp: the accessors of connections, their open ends, and their parking for the autorouter.
#include "boarddb/connection.h"

#include "boarddb/constructors.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/places.h"
#include "boarddb/slots.h"
#include "boarddb/templates.h"
#include "geometry/distances.h"

namespace kdx {

namespace {

// Connections reach their pads, components and net through two nodes, so replacing a node changes
// what all these accessors answer. During stepwise routing an end may stand on a proxy pad with a
// node of its own; the pad remembers the node it replaces, and marking the connection as routed
// puts that node back. For the autorouter the connections move from the nets to a parked list of
// the board and later return from there.
struct Ends {
  const Pad *A, *B;
  explicit operator bool() const { return A && B; }
};

Ends EndsOf(const Connection* connection) { return {GetConnectionPadA(connection), GetConnectionPadB(connection)}; }

void ResolveProxyEnd(Connection* connection, NetNode* node, void (*setEnd)(Connection*, NetNode*)) {
  Pad* pad = GetNodePad(node);
  // An end that is no proxy stays as it is, so resolving a connection twice does no harm.
  if (!IsProxyPad(pad)) return;
  // The way back is kept in the proxy pad, so it is followed, and the connection moved off the
  // proxy node, before either is removed.
  setEnd(connection, GetProxyPadNode(pad));
  RemoveNode(node);
  RemovePad(pad);
}

}  // namespace

void SetConnectionNodeA(Connection* connection, NetNode* node) {
  SetReference(connection, &Connection::NodeA, node, &Connection::OfNodeA, &NetNode::FromHere);
}

void SetConnectionNodeB(Connection* connection, NetNode* node) {
  SetReference(connection, &Connection::NodeB, node, &Connection::OfNodeB, &NetNode::ToHere);
}

void SwapConnectionNodes(Connection* connection) {
  if (!connection) return;
  // Kept because the next call overwrites `NodeA`. The setters are used instead of a plain swap
  // since they also deal with the chains `FromHere` and `ToHere` of the nodes.
  NetNode* nodeA = connection->NodeA;
  SetConnectionNodeA(connection, connection->NodeB);
  SetConnectionNodeB(connection, nodeA);
}

Pad* GetConnectionPadA(const Connection* connection) { return GetNodePad(GetConnectionNodeA(connection)); }
Pad* GetConnectionPadB(const Connection* connection) { return GetNodePad(GetConnectionNodeB(connection)); }
Pad* GetConnectionRealPadA(const Connection* connection) { return GetNodeRealPad(GetConnectionNodeA(connection)); }
Pad* GetConnectionRealPadB(const Connection* connection) { return GetNodeRealPad(GetConnectionNodeB(connection)); }
Component* GetConnectionComponentA(const Connection* connection) {
  return GetNodeComponent(GetConnectionNodeA(connection));
}
Component* GetConnectionComponentB(const Connection* connection) {
  return GetNodeComponent(GetConnectionNodeB(connection));
}
Net* GetConnectionNet(const Connection* connection) { return GetNet(GetConnectionPadA(connection)); }

void SetConnectionFlag(Connection* connection, int mask, bool on) {
  const int flags = GetConnectionFlags(connection);
  SetField(connection, &Connection::Flags, on ? flags | mask : flags & ~mask);
}

void ShowNetConnections(Net* net) {
  for (Connection* connection = FirstNetConnection(net); connection; AdvanceConnection(connection)) {
    ShowConnection(connection);
    RedrawRecord(connection);
  }
}

void HideNetConnections(Net* net) {
  for (Connection* connection = FirstNetConnection(net); connection; AdvanceConnection(connection)) {
    // Erased before the flag goes off, while ShowNetConnections sets the flag before drawing: both
    // drawing calls meet a connection that is marked as shown.
    UndrawRecord(connection);
    HideConnection(connection);
  }
}

bool AreNetConnectionsShown(const Net* net) {
  for (Connection* connection = FirstNetConnection(net); connection; AdvanceConnection(connection))
    if (IsConnectionShown(connection)) return true;
  return false;
}

void MarkConnectionRouted(Connection* connection, int code) {
  if (!connection) return;
  SetConnectionFlag(connection, RoutedFlag, true);
  SetConnectionFlag(connection, RippedUpFlag, false);
  // Codes must stay within 0 to 255: 256 would be cut to 0, which stands for manual routing.
  connection->RoutedBy = static_cast<std::uint8_t>(code);
  ResolveProxyEnds(connection);
}

void MarkConnectionUnrouted(Connection* connection) {
  // The ripped-up flag is left alone here; only marking as routed clears it.
  SetConnectionFlag(connection, RoutedFlag, false);
  SetConnectionRoutedBy(connection, 0);
}

std::int64_t GetConnectionManhattanLength(const Connection* connection) {
  const Ends ends = EndsOf(connection);
  // Pads at the same point also give 0, so the result does not tell whether an end is missing.
  return ends ? ManhattanDistance(ends.A->X, ends.A->Y, ends.B->X, ends.B->Y) : 0;
}

bool ConnectionTouchesComponent(const Connection* connection, const Component* component) {
  // Without the test of `component`, a null one would match an end that has no component.
  return connection && component &&
         (GetConnectionComponentA(connection) == component || GetConnectionComponentB(connection) == component);
}

void SetCopperConnection(RoutedPrimitive* copper, Connection* connection) {
  SetReference(copper, &RoutedPrimitive::Connection, connection, &RoutedPrimitive::OfConnection, &Connection::Copper);
}

void MoveConnectionEndTo(Length x, Length y, int layer, Net* net, Connection* connection, bool endA) {
  if (!connection) return;
  NetNode* node = endA ? connection->NodeA : connection->NodeB;
  Pad* pad = GetNodePad(node);
  // An end that is already a proxy is moved in place, so repeated steps do not pile up pads, and
  // the node it stands for is kept. `net` is not used on this path.
  if (IsProxyPad(pad)) {
    pad->X = x;
    pad->Y = y;
    pad->Layer = static_cast<std::int16_t>(layer);
    ShapeChanged(pad);
    return ReaddPad(pad);
  }
  Pad image = PadTemplate;
  image.X = x;
  image.Y = y;
  image.Layer = static_cast<std::int16_t>(layer);
  image.TopSizeX = image.TopSizeY = image.MidSizeX = image.MidSizeY = image.BottomSizeX = image.BottomSizeY = 0;
  image.TopShape = image.MidShape = image.BottomShape = ProxyShape;
  Pad* proxy = NewPad(image);
  NetNode* proxyNode = proxy ? NewNode() : nullptr;
  // Both records are obtained before anything is linked, so a failure leaves the connection on its
  // old node. `proxy` may be null here.
  if (!proxyNode) return FreePad(proxy);
  AddPad(proxy);
  SetNet(proxy, net);
  SetProxyPadNode(proxy, node);
  SetNodePad(proxyNode, proxy);
  // Copied so that this end still answers with the same component while it is on the proxy.
  SetNodeComponent(proxyNode, GetNodeComponent(node));
  LinkNode(proxyNode);
  (endA ? SetConnectionNodeA : SetConnectionNodeB)(connection, proxyNode);
}

void ResolveProxyEnds(Connection* connection) {
  if (!connection) return;
  ResolveProxyEnd(connection, connection->NodeA, &SetConnectionNodeA);
  ResolveProxyEnd(connection, connection->NodeB, &SetConnectionNodeB);
}

void ParkAllConnections() {
  if (!CurrentBoard) return;
  for (Net* net = FirstNet(); net; AdvanceNet(net))
    for (Record* connection = LastRecord(net->Connections.First); connection;) {
      // Read before linking at the head changes `Prev`. Walking from last to first keeps the order
      // within a net: of 1, 2, 3 first 3 is parked, then 2 and 1 before it. Later nets come to
      // stand before earlier ones.
      Record* previous = connection->Prev;
      LinkAtHead(CurrentBoard->ParkedConnections, connection);
      connection = previous;
    }
}

void ReattachConnectionsToNets() {
  while (Connection* connection = GetParkedConnections()) {
    // The loop takes the head each time, so it ends only because the head leaves the parked list
    // here.
    Unlink(connection);
    AddConnection(connection);
  }
}

ParkedConnectionsScope::ParkedConnectionsScope() { ParkAllConnections(); }
// Empties the whole parked list, so the end of an inner scope would also bring back what an outer
// one had parked.
ParkedConnectionsScope::~ParkedConnectionsScope() { ReattachConnectionsToNets(); }

}  // namespace kdx
