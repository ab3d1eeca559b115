// walks.cpp: procedures called for every record of a kind, on the whole board, in a list or of a net.
#include "boarddb/walks.h"

#include "boarddb/component.h"
#include "boarddb/found_records.h"
#include "boarddb/net.h"
#include "boarddb/places.h"

namespace kdx {

namespace {

// The first and the last layer of a range, both included.
constexpr int allLayers[] = {1, layerCount}, signalLayers[] = {TopLayer, BottomLayer};

template <typename T>
void WalkList(Procedure<T> procedure, Record* first) {
  // The next record is handed to the cursor before the call and asked back after it. The procedure
  // may thus take the current record off the list or move it to another, where its `Next` would
  // lead the walk astray.
  ListCursor next;
  for (Record* record = first; record; record = next.At<Record>()) {
    next.Set(record->Next);
    FetchRecord(record->Next);
    procedure(static_cast<T*>(record));
  }
}

// `first` is asked for each layer only when its turn comes: the procedure may change the lists.
template <typename T>
void WalkLayers(Procedure<T> procedure, T* (*first)(int), const int (&layers)[2]) {
  for (int layer = layers[0]; layer <= layers[1]; ++layer) WalkList(procedure, first(layer));
}

// Tracks don't go through `WalkLayers`, since those of a signal layer are spread over many lists.
void WalkTracks(Procedure<Track> procedure, const int (&layers)[2]) {
  for (int layer = layers[0]; layer <= layers[1]; ++layer) ForEachTrackOnLayer(procedure, layer);
}

template <typename T>
void WalkOwned(Procedure<T> procedure, T* (*first)(const Component*)) {
  // The members of one component are all met before the next component's turn.
  ForEachComponent([&](Component* component) { WalkList(procedure, first(component)); });
}

// Whether the node's net was taken off the board as a whole.
bool IsOffBoard(const NetNode* node) {
  // A node without a net counts as on the board; only one whose net exists but is linked nowhere
  // is off it.
  const Net* net = NetOfNode(node);
  return net && !IsLinked(net);
}

// Calls the procedure for what is in a chain, whatever leaves it meanwhile.
template <typename T, typename Call>
void WalkChain(const ChainHead<T>& head, ChainLink<T> T::*link, Call procedure) {
  // The offset below is measured on the first record, so there must be one.
  if (!head.First) return;
  // The cursor points at the link inside a record, and this distance leads back to the record's
  // start. With the link 40 bytes in, a cursor at 1040 means the record at 1000.
  const auto offset = reinterpret_cast<char*>(&(head.First->*link)) - reinterpret_cast<char*>(head.First);
  ListCursor next;
  for (T* record = head.First; record;) {
    T* following = (record->*link).Next;
    next.Set(following ? &(following->*link) : nullptr);
    FetchRecord(following);
    procedure(record);
    // Asked only after the call, since the procedure may have taken the following record out of
    // the chain.
    char* at = next.At<char>();
    record = at ? reinterpret_cast<T*>(at - offset) : nullptr;
  }
}

template <typename T>
void WalkOnBoard(const ChainHead<T>& head, ChainLink<T> T::*link, Procedure<T> procedure) {
  // These chains also hold primitives that are off the board. Each is checked when its turn comes,
  // so one that an earlier call removed is passed over.
  WalkChain(head, link, [&](T* primitive) {
    if (IsOnBoard(primitive)) procedure(primitive);
  });
}

}  // namespace

void ForEachTrackInList(Procedure<Track> procedure, Track* first) { WalkList(procedure, first); }
void ForEachViaInList(Procedure<Via> procedure, Via* first) { WalkList(procedure, first); }
void ForEachPadInList(Procedure<Pad> procedure, Pad* first) { WalkList(procedure, first); }
void ForEachFillInList(Procedure<Fill> procedure, Fill* first) { WalkList(procedure, first); }
void ForEachArcInList(Procedure<Arc> procedure, Arc* first) { WalkList(procedure, first); }
void ForEachStringInList(Procedure<TextString> procedure, TextString* first) { WalkList(procedure, first); }
void ForEachNodeInList(Procedure<NetNode> procedure, NetNode* first) { WalkList(procedure, first); }
void ForEachConnectionInList(Procedure<Connection> procedure, Connection* first) { WalkList(procedure, first); }

void ForEachTrack(Procedure<Track> procedure) { WalkTracks(procedure, allLayers); }
void ForEachSignalTrack(Procedure<Track> procedure) { WalkTracks(procedure, signalLayers); }

// On a signal layer each bucket has a list of horizontal, vertical and short tracks. These come
// first, then the layer's own list, which is the only one for other layers.
void ForEachTrackOnLayer(Procedure<Track> procedure, int layer) {
  for (int bucket = 0; IsSignalLayer(layer) && bucket < bucketCount; ++bucket)
    for (const auto first : {&GetHorizontalTrackHead, &GetVerticalTrackHead, &GetShortTrackHead})
      WalkList(procedure, first(bucket, layer));
  WalkList(procedure, FirstLayerTrack(layer));
}

// Vias are kept by bucket and not by layer, so each is met once however many layers it spans.
void ForEachVia(Procedure<Via> procedure) {
  for (int bucket = 0; bucket < bucketCount; ++bucket) WalkList(procedure, GetViaBucket(bucket));
}

void ForEachPad(Procedure<Pad> procedure) { WalkLayers(procedure, &FirstLayerPad, allLayers); }
void ForEachFill(Procedure<Fill> procedure) { WalkLayers(procedure, &FirstLayerFill, allLayers); }
void ForEachArc(Procedure<Arc> procedure) { WalkLayers(procedure, &FirstLayerArc, allLayers); }
void ForEachString(Procedure<TextString> procedure) { WalkLayers(procedure, &FirstLayerString, allLayers); }
void ForEachPolygon(Procedure<Polygon> procedure) { WalkLayers(procedure, &FirstLayerPolygon, allLayers); }
void ForEachSignalFill(Procedure<Fill> procedure) { WalkLayers(procedure, &FirstLayerFill, signalLayers); }
void ForEachSignalArc(Procedure<Arc> procedure) { WalkLayers(procedure, &FirstLayerArc, signalLayers); }
void ForEachSignalString(Procedure<TextString> procedure) { WalkLayers(procedure, &FirstLayerString, signalLayers); }

void ForEachPadOnLayer(Procedure<Pad> procedure, int layer) { WalkList(procedure, FirstLayerPad(layer)); }
void ForEachFillOnLayer(Procedure<Fill> procedure, int layer) { WalkList(procedure, FirstLayerFill(layer)); }
void ForEachArcOnLayer(Procedure<Arc> procedure, int layer) { WalkList(procedure, FirstLayerArc(layer)); }
void ForEachStringOnLayer(Procedure<TextString> procedure, int layer) { WalkList(procedure, FirstLayerString(layer)); }
void ForEachPolygonOnLayer(Procedure<Polygon> procedure, int layer) { WalkList(procedure, FirstLayerPolygon(layer)); }

void ForEachComponent(Procedure<Component> procedure) { WalkList(procedure, FirstComponent()); }
void ForEachNet(Procedure<Net> procedure) { WalkList(procedure, FirstNet()); }

void ForEachFreePrimitive(Procedure<PrimitiveHeader> procedure, RecordKind kind) {
  if (!CurrentBoard) return;
  // Goes through the pool rather than the lists. The pool also holds records that are off the
  // board and members of components, which the check below leaves out.
  CurrentBoard->Pools.Of(kind).ForEachRecord([&](Record* record) {
    auto* const primitive = static_cast<PrimitiveHeader*>(record);
    if (IsOnList(primitive) && !primitive->Owner) procedure(primitive);
  });
}

void ForEachFreePrimitive(Procedure<PrimitiveHeader> procedure) {
  for (const RecordKind kind : {RecordKind::Track, RecordKind::Via, RecordKind::Arc, RecordKind::String,
                                RecordKind::Fill, RecordKind::Pad, RecordKind::Polygon})
    ForEachFreePrimitive(procedure, kind);
}

// Goes by the nets on the board, so the nodes of a net that was taken off aren't met. The same
// holds for the connections below.
void ForEachNode(Procedure<NetNode> procedure) {
  ForEachNet([&](Net* net) { WalkList(procedure, FirstNetNode(net)); });
}
void ForEachConnection(Procedure<Connection> procedure) {
  ForEachNet([&](Net* net) { WalkList(procedure, FirstNetConnection(net)); });
}

void ForEachOwnedTrack(Procedure<Track> procedure) { WalkOwned(procedure, &FirstComponentTrack); }
void ForEachOwnedVia(Procedure<Via> procedure) { WalkOwned(procedure, &FirstComponentVia); }
void ForEachOwnedPad(Procedure<Pad> procedure) { WalkOwned(procedure, &FirstComponentPad); }
void ForEachOwnedFill(Procedure<Fill> procedure) { WalkOwned(procedure, &FirstComponentFill); }
void ForEachOwnedArc(Procedure<Arc> procedure) { WalkOwned(procedure, &FirstComponentArc); }
void ForEachOwnedString(Procedure<TextString> procedure) { WalkOwned(procedure, &FirstComponentString); }

void ForEachComponentPrimitive(Component* component, Procedure<Arc> arcs, Procedure<Fill> fills, Procedure<Pad> pads,
                               Procedure<TextString> strings, Procedure<Track> tracks, Procedure<Via> vias) {
  // An empty procedure leaves its kind out.
  if (arcs) WalkList(arcs, FirstComponentArc(component));
  if (fills) WalkList(fills, FirstComponentFill(component));
  if (pads) WalkList(pads, FirstComponentPad(component));
  if (strings) WalkList(strings, FirstComponentString(component));
  if (tracks) WalkList(tracks, FirstComponentTrack(component));
  if (vias) WalkList(vias, FirstComponentVia(component));
}

void ForEachComponentPrimitive(Component* component, Procedure<PrimitiveHeader> procedure) {
  // One procedure that takes the common header serves for all six kinds.
  ForEachComponentPrimitive(component, procedure, procedure, procedure, procedure, procedure, procedure);
}

void ForEachMember(Component* component, Procedure<PrimitiveHeader> procedure) {
  // Either text may be null. Both pointers are read before the first call, so what the procedure
  // does to the designator doesn't change which comment is met.
  for (TextString* text : {component->Designator, component->Comment})
    if (text) procedure(text);
  ForEachComponentPrimitive(component, procedure);
}

void ForEachPrimitiveInError(Procedure<PrimitiveHeader> procedure) {
  if (!CurrentBoard) return;
  // The set is copied before any call, so the procedure may set and clear marks. Sorting by kind
  // and then by `Serial` makes the order independent of how the set holds its records.
  FoundRecords found;
  for (Record* record : CurrentBoard->Pools.InError)
    found.Add(static_cast<PrimitiveHeader*>(record), {static_cast<std::uint64_t>(record->Kind), record->Serial});
  found.Sort();
  // A mark that was cleared while its primitive was off the board leaves the primitive in the set.
  while (PrimitiveHeader* primitive = found.Take())
    if (primitive->Status & ErrorMarkFlag) procedure(primitive);
}

void ForEachPrimitiveOfNet(Net* net, Procedure<PrimitiveHeader> procedure) {
  if (net) WalkOnBoard(net->Primitives, &PrimitiveHeader::OfNet, procedure);
}

// Counts two sorts as having no net: primitives that name none, and those that still name a net
// which was taken off. Such nets are on no list and can be found only in the pool.
void ForEachPrimitiveWithoutNet(Procedure<PrimitiveHeader> procedure) {
  if (!CurrentBoard) return;
  RecordPools& pools = CurrentBoard->Pools;
  WalkOnBoard(pools.WithoutNet, &PrimitiveHeader::OfNet, procedure);
  pools.Of(RecordKind::Net).ForEachRecord([&](Record* net) {
    // A linked net is on the board, so its primitives do have a net and are left out.
    if (!IsLinked(net)) ForEachPrimitiveOfNet(static_cast<Net*>(net), procedure);
  });
}

void ForEachPrimitiveOfConnection(Connection* connection, Procedure<RoutedPrimitive> procedure) {
  if (connection) WalkOnBoard(connection->Copper, &RoutedPrimitive::OfConnection, procedure);
}

void ForEachNodeOfPad(Pad* pad, Procedure<NetNode> procedure) {
  if (!pad) return;
  WalkChain(pad->Nodes, &NetNode::OfPad, [&](NetNode* node) {
    if (!IsOffBoard(node)) procedure(node);
  });
}

void ForEachConnectionOfNode(NetNode* node, Procedure<Connection> procedure) {
  if (!node || IsOffBoard(node)) return;
  // All connections that start here are met first. One that has this node at both ends is in both
  // chains, and the check of `NodeA` keeps it from being met again.
  WalkChain(node->FromHere, &Connection::OfNodeA, procedure);
  WalkChain(node->ToHere, &Connection::OfNodeB, [&](Connection* connection) {
    if (connection->NodeA != node) procedure(connection);
  });
}

void ForEachConnectionOfPad(Pad* pad, Procedure<Connection> procedure) {
  ForEachNodeOfPad(pad, [&](NetNode* node) { ForEachConnectionOfNode(node, procedure); });
}

void ForEachConnectionOfComponent(Component* component, Procedure<Connection> procedure) {
  if (!component) return;
  // Goes by the component's nodes, not its pads. Each nested walk has a cursor of its own.
  WalkChain(component->Nodes, &NetNode::OfComponent, [&](NetNode* node) {
    if (IsOffBoard(node)) return;
    WalkChain(node->FromHere, &Connection::OfNodeA, [&](Connection* connection) {
      // One without a second node is passed over, and so is one without a first node below.
      if (connection->NodeB) procedure(connection);
    });
    // One between two nodes of the component was met at its node A, unless that was taken off.
    WalkChain(node->ToHere, &Connection::OfNodeB, [&](Connection* connection) {
      // For a connection from P to Q, both nodes of this component, the walk at P meets it. At Q
      // the other node is P, linked and of the same component, so it isn't met twice. Were P taken
      // off, Q would be the one to report it.
      const NetNode* other = connection->NodeA;
      if (other && (other->Component != component || !IsLinked(other))) procedure(connection);
    });
  });
}

// Answers the first node in the pad's chain whose net wasn't taken off, or null when there is none
// or no pad. Nothing is called on the way, so plain links do without a cursor.
NetNode* FindNodeOfPad(const Pad* pad) {
  NetNode* node = pad ? pad->Nodes.First : nullptr;
  while (node && IsOffBoard(node)) node = node->OfPad.Next;
  return node;
}

}  // namespace kdx
