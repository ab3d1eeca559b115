// board_loader.cpp: number tables, and the links made from them.
#include "files/board_loader.h"

#include "boarddb/connection.h"
#include "boarddb/constructors.h"
#include "boarddb/lists.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "platform/memory.h"

namespace kdx {
namespace {

// The entry of a number that counts from 1; null outside the table.
template <typename T>
T* Entry(const std::vector<T*>& table, int number) {
  // The test for 1 comes first: 0 or a negative number would turn into a huge size_t. An entry can
  // itself be null, as a skipped polygon is.
  return number >= 1 && size_t(number) <= table.size() ? table[size_t(number) - 1] : nullptr;
}

// Hangs `record` behind `last` in the chain that begins with `first`.
template <typename T>
void Append(T*& first, T*& last, T* record) {
  // Next of the new record isn't set, so it must arrive as null or the chain won't end there.
  record->Prev = last;
  if (last)
    last->Next = record;
  else
    first = record;
  last = record;
}

}  // namespace

// Every record read still needs a place in lists that grow, and among the boxes; and the program has to go on.
void BoardLoader::CountRecord() {
  // Asks once in 10,000 records, for 64 bytes per record so far and 16 MB on top: after the first
  // 10,000 that is 640,000 + 16,777,216 bytes.
  if (++recordCount_ % 10'000 == 0) RequireMemory(recordCount_ * 64 + (16 << 20));
}

void BoardLoader::BeginComponent(Component* component) {
  CountRecord();
  // The number of member pads so far is where this component's pads begin. If the first component
  // has 14 pads, the second begins at 14.
  components_.push_back({component, memberPads_.size()});
  component->Layer = 0;  // no file holds its side: that follows from its members
  owner_ = component;
}

void BoardLoader::EndComponent() { owner_ = nullptr; }

// Only holds the record; it reaches the board in Finish. A null one is left out and takes no
// number, which is why an unusable polygon goes through SkipPolygon instead.
void BoardLoader::Take(PrimitiveHeader* primitive, const LinkNumbers& numbers) {
  if (!primitive) return;
  CountRecord();
  primitive->Owner = owner_;
  primitives_.push_back({primitive, numbers});
  if (primitive->Kind == RecordKind::Pad) (owner_ ? memberPads_ : boardPads_).push_back(static_cast<Pad*>(primitive));
  if (primitive->Kind == RecordKind::Polygon) polygons_.push_back(static_cast<Polygon*>(primitive));
}

void BoardLoader::TakeCorner(Polygon& polygon, int vertex, Arc* arc, const LinkNumbers& numbers) {
  if (!arc) return;
  // Nothing else owns the arc yet, so it has to be freed here. Storing it would write behind the
  // end of CornerArcs.
  if (vertex >= maxVertices) return FreeArc(arc);
  CountRecord();
  polygon.CornerArcs[vertex] = arc;
  // Corner arcs are kept apart from `primitives_` because they belong to their polygon: Finish
  // gives them a net and links but doesn't add them to the board as records of their own.
  corners_.push_back({arc, numbers});
}

// When polygon 2 is skipped, number 3 still finds the third one, and number 2 finds null.
void BoardLoader::SkipPolygon() { polygons_.push_back(nullptr); }

void BoardLoader::BeginNet(Net* net) {
  CountRecord();
  // Nodes and connections of all nets share two vectors. A net stores just where its own begin,
  // and they end where the next net begins.
  nets_.push_back({net, nodes_.size(), connections_.size()});
}

void BoardLoader::Take(NetNode* node, int component, int pad) {
  CountRecord();
  nodes_.push_back({node, component, pad});
}

void BoardLoader::Take(Connection* connection, int nodeA, int nodeB) {
  CountRecord();
  connections_.push_back({connection, nodeA, nodeB});
}

// Works on the net begun last, so BeginNet must have come before: back() of an empty vector is
// undefined.
void BoardLoader::EndNet(int startNode, int endNode) {
  nets_.back().startNode = startNode;
  nets_.back().endNode = endNode;
}

// One behind the last node of the net. `net` is an index from 0 here, unlike the numbers from 1
// that NodeOf takes.
size_t BoardLoader::EndOfNodes(size_t net) const {
  return net + 1 < nets_.size() ? nets_[net + 1].firstNode : nodes_.size();
}

size_t BoardLoader::EndOfConnections(size_t net) const {
  return net + 1 < nets_.size() ? nets_[net + 1].firstConnection : connections_.size();
}

Net* BoardLoader::NetOf(int number) const {
  return number >= 1 && size_t(number) <= nets_.size() ? nets_[size_t(number) - 1].net : nullptr;
}

Polygon* BoardLoader::PolygonOf(int number) const { return Entry(polygons_, number); }

// With 14 pads in component 1 and 8 in component 2, pad 3 of component 2 is at 14 + 3 - 1 = 16.
// Pad 9 would be at 22, which is the end, and gives null instead of a pad of the next component.
Pad* BoardLoader::PadOf(int component, int number) const {
  if (component == 0) return Entry(boardPads_, number);
  if (component < 0 || size_t(component) > components_.size() || number < 1) return nullptr;
  const size_t index = components_[size_t(component) - 1].firstPad + size_t(number) - 1;
  const size_t end =
      size_t(component) < components_.size() ? components_[size_t(component)].firstPad : memberPads_.size();
  return index < end ? memberPads_[index] : nullptr;
}

// Null for a number outside the net, and also for a node that LinkNodes has dropped.
NetNode* BoardLoader::NodeOf(int net, int number) const {
  if (!NetOf(net) || number < 1) return nullptr;
  const size_t index = nets_[size_t(net) - 1].firstNode + size_t(number) - 1;
  return index < EndOfNodes(size_t(net) - 1) ? nodes_[index].node : nullptr;
}

Connection* BoardLoader::ConnectionOf(int net, int number) const {
  if (!NetOf(net) || number < 1) return nullptr;
  const size_t index = nets_[size_t(net) - 1].firstConnection + size_t(number) - 1;
  return index < EndOfConnections(size_t(net) - 1) ? connections_[index].connection : nullptr;
}

// Lists grow at their heads: from the last record to the first.
void BoardLoader::AddPrimitives() {
  // Components and nets go in before the primitives, whose Owner and net refer to them.
  for (size_t i = components_.size(); i-- > 0;) AddComponent(components_[i].component);
  for (size_t i = nets_.size(); i-- > 0;) AddNet(nets_[i].net);
  for (size_t i = primitives_.size(); i-- > 0;) {
    const HeldPrimitive& held = primitives_[i];
    const bool isProxy = held.record->Kind == RecordKind::Pad && IsProxyPad(static_cast<Pad*>(held.record));
    // A proxy pad of the board without its node stays off the board. This looks at the nodes as
    // they were read, since LinkNodes runs later.
    if (isProxy && !held.record->Owner && !NodeOf(held.numbers.Net, held.numbers.ProxyNode)) continue;
    AddRecord(held.record);
    SetNet(held.record, NetOf(held.numbers.Net));
  }
}

void BoardLoader::LinkNodes(size_t net) {
  NetNode *first = nullptr, *last = nullptr;
  for (size_t i = nets_[net].firstNode; i < EndOfNodes(net); ++i) {
    HeldNode& held = nodes_[i];
    Pad* pad = PadOf(held.component, held.pad);
    // PadOf gives null for a number that fits no pad, and AddPrimitives may have left the pad out.
    // The node is freed in either case.
    if (!IsLinked(pad)) {
      FreeNode(held.node);
      // The entry stays in place as null, so that the nodes behind it keep their numbers for the
      // connections.
      held.node = nullptr;
      continue;
    }
    SetNodePad(held.node, pad);
    // For a proxy pad this is provisional: the end of Finish puts in the component of the node
    // that it stands for.
    SetNodeComponent(held.node, pad->Owner);
    Append(first, last, held.node);
  }
  SetFirstNetNode(nets_[net].net, first);
}

void BoardLoader::LinkConnections(size_t net) {
  Connection *first = nullptr, *last = nullptr;
  for (size_t i = nets_[net].firstConnection; i < EndOfConnections(net); ++i) {
    HeldConnection& held = connections_[i];
    // `net` counts from 0 and NodeOf from 1, hence the + 1. LinkNodes must have run for this net,
    // or a node about to be freed could still be linked.
    NetNode* nodeA = NodeOf(int(net) + 1, held.nodeA);
    NetNode* nodeB = NodeOf(int(net) + 1, held.nodeB);
    if (!nodeA || !nodeB) {
      FreeConnection(held.connection);
      held.connection = nullptr;
      continue;
    }
    SetConnectionNodeA(held.connection, nodeA);
    SetConnectionNodeB(held.connection, nodeB);
    Append(first, last, held.connection);
  }
  SetFirstNetConnection(nets_[net].net, first);
  // The number 0, for none, gives null here, as does a node that was dropped.
  SetNetStartNode(nets_[net].net, NodeOf(int(net) + 1, nets_[net].startNode));
  SetNetEndNode(nets_[net].net, NodeOf(int(net) + 1, nets_[net].endNode));
}

// Tracks, arcs and vias leave the switch by break and go on to their connection. A fill has a
// polygon but no connection, and a pad has only the node of a proxy.
void BoardLoader::LinkPrimitive(const HeldPrimitive& held) {
  const LinkNumbers& numbers = held.numbers;
  switch (held.record->Kind) {
    case RecordKind::Track: static_cast<Track*>(held.record)->Polygon = PolygonOf(numbers.Polygon); break;
    case RecordKind::Arc: static_cast<Arc*>(held.record)->Polygon = PolygonOf(numbers.Polygon); break;
    case RecordKind::Fill: static_cast<Fill*>(held.record)->Polygon = PolygonOf(numbers.Polygon); return;
    case RecordKind::Via: break;
    case RecordKind::Pad:
      if (auto* pad = static_cast<Pad*>(held.record); IsProxyPad(pad))
        SetProxyPadNode(pad, NodeOf(numbers.Net, numbers.ProxyNode));
      return;
    default: return;
  }
  // The number counts within the primitive's own net, so it needs numbers.Net as well. One whose
  // connection was dropped gets null.
  if (numbers.Connection)
    SetCopperConnection(static_cast<RoutedPrimitive*>(held.record), ConnectionOf(numbers.Net, numbers.Connection));
}

// The order matters: nodes need their pads on the board, connections need the nodes that remain,
// and primitives need both. At the end the loader is emptied and could take another board.
void BoardLoader::Finish() {
  AddPrimitives();
  for (const HeldPrimitive& corner : corners_) SetNet(corner.record, NetOf(corner.numbers.Net));
  for (size_t net = 0; net < nets_.size(); ++net) LinkNodes(net);
  for (size_t net = 0; net < nets_.size(); ++net) LinkConnections(net);
  for (const HeldPrimitive& held : primitives_) LinkPrimitive(held);
  for (const HeldPrimitive& corner : corners_) LinkPrimitive(corner);
  // Has to follow LinkPrimitive, which gives each proxy pad its node. Only then can the component
  // be taken from there.
  for (const HeldNode& held : nodes_)
    if (held.node && IsProxyPad(held.node->Pad))
      SetNodeComponent(held.node, GetNodeComponent(GetProxyPadNode(held.node->Pad)));
  *this = {};
}

}  // namespace kdx
