// lists.cpp: the lists and buckets that the records of the current board live in.
#include "boarddb/lists.h"

#include <algorithm>

#include "boarddb/arc.h"
#include "boarddb/component.h"
#include "boarddb/lookups.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/places.h"
#include "boarddb/slots.h"

namespace kdx {

namespace {

// Wider and longer tracks than these are in no store, so that a walk needs to look at few buckets.
constexpr Length widestStored = Mil(100);
// For the store of short tracks: both extents, along X and along Y, have to keep within this
// length.
constexpr Length longestShort = Mil(100);
constexpr Length widestShort = Mil(20);

// Negative coordinates pass and end up in bucket 0 through BucketOf. A track beyond the last
// bucket fails and goes to the list of its layer.
bool HasBucket(Length coordinate) { return coordinate / bucketSize < bucketCount; }

// Null without a board, for a bucket out of range and for layers other than signal layers, which
// have no stores.
ListHead* StoreHead(TrackStore Board::*store, int bucket, int layer) {
  if (!CurrentBoard || bucket < 0 || bucket >= bucketCount || !IsSignalLayer(layer)) return nullptr;
  return &(CurrentBoard->*store).Heads[bucket][layer];
}

template <typename T>
ListHead* LayerHead(LayerLists<T> Board::*lists, int layer) {
  return CurrentBoard && IsBoardLayer(layer) ? &(CurrentBoard->*lists)[layer] : nullptr;
}

// The cast relies on each list holding records of one type.
template <typename T>
T* FirstOf(const ListHead* list) {
  return list ? static_cast<T*>(list->First) : nullptr;
}

// Tells where a track belongs by its present fields; AddTrackToList links by it and IsInPlace
// checks by it. Vertical and horizontal tracks come first, however long they are. Of the slanting
// ones, a track 10 mil wide that spans 60 by 80 mil goes to the short store, and one that spans 60
// by 120 mil goes to the list of its layer.
ListHead* TrackHead(const Track* track) {
  if (IsSignalLayer(track->Layer) && track->Width <= widestStored) {
    // Both ends share this coordinate, so one bucket is enough for the whole track.
    if (track->X1 == track->X2 && HasBucket(track->X1))
      return StoreHead(&Board::VerticalTrackStore, BucketOf(track->X1), track->Layer);
    if (track->Y1 == track->Y2 && HasBucket(track->Y1))
      return StoreHead(&Board::HorizontalTrackStore, BucketOf(track->Y1), track->Layer);
    // Taken in 64 bits, so that ends far apart on either side of zero do not overflow.
    const auto width = std::int64_t{track->X2} - track->X1, height = std::int64_t{track->Y2} - track->Y1;
    if (std::abs(width) <= longestShort && std::abs(height) <= longestShort && track->Width <= widestShort &&
        HasBucket(track->X1))
      return StoreHead(&Board::ShortTrackStore, BucketOf(track->X1), track->Layer);
  }
  return LayerHead(&Board::LayerTracks, track->Layer);
}

// A track whose ends coincide is taken off its list and not added. With `mayStay`, one that is
// already on the right list keeps its position there; otherwise it goes to the head.
void AddTrackToList(Track* track, bool mayStay = false) {
  if (track->X1 == track->X2 && track->Y1 == track->Y2) return Unlink(track);
  ListHead* const list = TrackHead(track);
  if (list && !(mayStay && track->Place == list)) LinkAtHead(*list, track);
}

void CheckLayer(PrimitiveHeader* primitive) {
  // Changes the record itself: a layer outside 1 to 34 becomes 32, so that there is a list for it.
  if (!IsBoardLayer(primitive->Layer)) primitive->Layer = LastMechanicalLayer;
}

void CheckDrillPair(Via* via) {
  // The test for null is needed because AddOwnedVia calls this before AddOwned has looked at the
  // pointer.
  if (via && via->DrillPair > 8) via->DrillPair = 0;
}

// Adds to the owner's list, or to the one of `lists` for the primitive's layer.
template <typename T>
void AddToLayer(T* primitive, LayerLists<T> Board::*lists, ListOf<T> ComponentLists::*own) {
  CheckLayer(primitive);
  if (primitive->Owner) {
    LinkAtHead(primitive->Owner->*own, primitive);
  } else if (ListHead* list = LayerHead(lists, primitive->Layer)) {
    // The layer is valid by now, so there is no list only when there is no current board, and then
    // the primitive stays unlinked.
    LinkAtHead(*list, primitive);
  }
}

template <typename T>
void AddOwned(T* primitive, Component* owner, ListOf<T> ComponentLists::*own, void (*addToBoard)(T*)) {
  if (!primitive) return;
  // The function for the board comes back here if the primitive already names an owner, this time
  // with that owner, so the two do not call each other without end.
  if (!owner) return addToBoard(primitive);
  CheckLayer(primitive);
  primitive->Owner = owner;
  LinkAtHead(owner->*own, primitive);
}

template <typename T>
void Readd(T* primitive, void (*add)(T*)) {
  if (!primitive) return;
  // Taken off first, so that after a change of layer or place the primitive is linked by its new
  // fields. If the adding function finds no list, it stays off.
  Unlink(primitive);
  add(primitive);
}

void Number(Record* first) {
  int number = 0;
  for (Record* record = first; record; record = record->Next) record->Number = ++number;
}

bool IsInPlace(const Track* track) {
  // The order of ends that AddTrack establishes. A track without length fails this test, so
  // PutInPlace hands it on to be taken off the board's lists.
  const bool isInOrder = track->X1 < track->X2 || (track->X1 == track->X2 && track->Y1 < track->Y2);
  return isInOrder && track->Place == TrackHead(track);
}

// Needs a current board.
bool IsInPlace(const Via* via) { return via->Place == &CurrentBoard->ViaBuckets[BucketOf(via->X)]; }

bool IsInPlace(const Record* record) {
  if (record->Kind == RecordKind::Track) return IsInPlace(static_cast<const Track*>(record));
  // The lists of the other kinds do not depend on coordinates, so those records count as in place.
  return record->Kind != RecordKind::Via || IsInPlace(static_cast<const Via*>(record));
}

// Adds anew what belongs elsewhere, the last first, so that it keeps its order.
void Rebucket(ListHead& list) {
  Record* last = nullptr;
  for (Record* record = list.First; record; record = record->Next) {
    // At the end this fetches from null, which is harmless for a prefetch.
    FetchRecord(record->Next);
    if (!IsInPlace(record)) last = record;
  }
  while (Record* const record = last) {
    // Read before the record moves, as linking it elsewhere changes its neighbours. If A stands
    // before B and both go to the same bucket, B is put at its head first and A then in front of
    // it, so A still comes before B.
    last = record->Prev;
    PutInPlace(record);
  }
}

void LogNode(const std::function<void(Net*, Pad*, Component*)>& log, NetNode* node, Net* net) {
  // An empty function means that nobody logs. Nodes on proxy pads stay out of the log.
  if (log && !IsProxyPad(node->Pad)) log(net, node->Pad, node->Component);
}

}  // namespace

int BucketOf(std::int64_t coordinate) {
  // Coordinates below 0 go to the first bucket and those beyond the end to the last. Every via
  // therefore finds a bucket, whereas tracks beyond the end are sorted out by HasBucket. The
  // 64-bit parameter leaves room for sums that exceed a Length.
  return static_cast<int>(std::clamp<std::int64_t>(coordinate / bucketSize, 0, bucketCount - 1));
}

Track* GetHorizontalTrackHead(int bucket, int layer) {
  return FirstOf<Track>(StoreHead(&Board::HorizontalTrackStore, bucket, layer));
}
Track* GetVerticalTrackHead(int bucket, int layer) {
  return FirstOf<Track>(StoreHead(&Board::VerticalTrackStore, bucket, layer));
}
Track* GetShortTrackHead(int bucket, int layer) {
  return FirstOf<Track>(StoreHead(&Board::ShortTrackStore, bucket, layer));
}

Via* GetViaBucket(int bucket) {
  return FirstOf<Via>(CurrentBoard && bucket >= 0 && bucket < bucketCount ? &CurrentBoard->ViaBuckets[bucket]
                                                                          : nullptr);
}

// On signal layers these are only the tracks that fit none of the stores; LayerHasTracks shows how
// to ask for all of them.
Track* FirstLayerTrack(int layer) { return FirstOf<Track>(LayerHead(&Board::LayerTracks, layer)); }
Arc* FirstLayerArc(int layer) { return FirstOf<Arc>(LayerHead(&Board::LayerArcs, layer)); }
Fill* FirstLayerFill(int layer) { return FirstOf<Fill>(LayerHead(&Board::LayerFills, layer)); }
TextString* FirstLayerString(int layer) { return FirstOf<TextString>(LayerHead(&Board::LayerStrings, layer)); }
Pad* FirstLayerPad(int layer) { return FirstOf<Pad>(LayerHead(&Board::LayerPads, layer)); }
Polygon* FirstLayerPolygon(int layer) { return FirstOf<Polygon>(LayerHead(&Board::LayerPolygons, layer)); }

Record* LastRecord(Record* head) {
  while (head && head->Next) head = head->Next;
  return head;
}

int CountList(const Record* head) {
  int count = 0;
  for (; head; head = head->Next) ++count;
  return count;
}

void AddTrack(Track* track) {
  if (!track) return;
  // Tracks of components keep their ends as they are; the ordering below is for the board's
  // stores.
  if (track->Owner) return AddOwnedTrack(track, track->Owner);
  CheckLayer(track);
  if (track->X1 > track->X2) {
    // Both coordinates are exchanged, so that each end stays where it is: (300, 50) to (100, 80)
    // becomes (100, 80) to (300, 50).
    std::swap(track->X1, track->X2);
    std::swap(track->Y1, track->Y2);
  }
  if (track->X1 == track->X2 && track->Y1 > track->Y2) std::swap(track->Y1, track->Y2);
  AddTrackToList(track);
}

void AddVia(Via* via) {
  if (!via) return;
  CheckDrillPair(via);
  if (via->Owner) return AddOwnedVia(via, via->Owner);
  if (!CurrentBoard) return;
  LinkAtHead(CurrentBoard->ViaBuckets[BucketOf(via->X)], via);
}

void AddPad(Pad* pad) {
  if (pad) AddToLayer(pad, &Board::LayerPads, &ComponentLists::Pads);
}

void AddFill(Fill* fill) {
  if (!fill) return;
  if (!fill->Owner) {
    // A fill is a rectangle, so X and Y can be put in order independently: corners (500, 100) and
    // (200, 400) become (200, 100) and (500, 400) and cover the same area.
    if (fill->X1 > fill->X2) std::swap(fill->X1, fill->X2);
    if (fill->Y1 > fill->Y2) std::swap(fill->Y1, fill->Y2);
  }
  AddToLayer(fill, &Board::LayerFills, &ComponentLists::Fills);
}

void AddArc(Arc* arc) {
  if (!arc) return;
  // As with tracks and fills, only what lies directly on the board is normalised.
  if (!arc->Owner) NormalizeArcAngles(arc);
  AddToLayer(arc, &Board::LayerArcs, &ComponentLists::Arcs);
}

void AddString(TextString* string) {
  if (string) AddToLayer(string, &Board::LayerStrings, &ComponentLists::Strings);
}

void AddPolygon(Polygon* polygon) {
  if (!polygon) return;
  CheckLayer(polygon);
  // Keeps the index of the last vertex within the array, whatever the record came with.
  polygon->LastVertex = std::clamp<std::int16_t>(polygon->LastVertex, 0, maxVertices - 1);
  if (ListHead* list = LayerHead(&Board::LayerPolygons, polygon->Layer)) LinkAtHead(*list, polygon);
}

void AddComponent(Component* component) {
  if (component && CurrentBoard) LinkAtHead(CurrentBoard->Components, component);
}

void AddNet(Net* net) {
  if (net && CurrentBoard) LinkAtHead(CurrentBoard->Nets, net);
}

void AddConnection(Connection* connection) {
  // A connection lives in the list of its net; without a net it is not linked anywhere.
  if (Net* net = GetConnectionNet(connection)) LinkAtHead(net->Connections, connection);
}

// The same as AddNode, but without an entry in the log.
void LinkNode(NetNode* node) {
  if (Net* net = GetNodeNet(node)) LinkAtHead(net->Nodes, node);
}

void AddNode(NetNode* node) {
  Net* net = GetNodeNet(node);
  // Logs only if LinkAtHead reports success.
  if (net && LinkAtHead(net->Nodes, node)) LogNode(boardSlots.EcoLogAddNode, node, net);
}

void AddOwnedTrack(Track* track, Component* owner) { AddOwned(track, owner, &ComponentLists::Tracks, &AddTrack); }
void AddOwnedPad(Pad* pad, Component* owner) { AddOwned(pad, owner, &ComponentLists::Pads, &AddPad); }
void AddOwnedVia(Via* via, Component* owner) {
  CheckDrillPair(via);
  AddOwned(via, owner, &ComponentLists::Vias, &AddVia);
}
void AddOwnedArc(Arc* arc, Component* owner) { AddOwned(arc, owner, &ComponentLists::Arcs, &AddArc); }
void AddOwnedFill(Fill* fill, Component* owner) { AddOwned(fill, owner, &ComponentLists::Fills, &AddFill); }
void AddOwnedString(TextString* string, Component* owner) {
  AddOwned(string, owner, &ComponentLists::Strings, &AddString);
}

void RemoveTrack(Track* track) { Unlink(track); }
void RemoveVia(Via* via) { Unlink(via); }
void RemovePad(Pad* pad) { Unlink(pad); }
void RemoveFill(Fill* fill) { Unlink(fill); }
void RemoveArc(Arc* arc) { Unlink(arc); }
void RemovePolygon(Polygon* polygon) { Unlink(polygon); }
void RemoveNet(Net* net) { Unlink(net); }
void RemoveConnection(Connection* connection) { Unlink(connection); }
void UnlinkComponent(Component* component) { Unlink(component); }
void UnlinkNode(NetNode* node) { Unlink(node); }

void RemoveString(TextString* string) {
  Unlink(string);
  Component* owner = GetOwnerComponent(string);
  // The component must not go on pointing to a text that has been removed.
  if (owner && owner->Designator == string) owner->Designator = nullptr;
  if (owner && owner->Comment == string) owner->Comment = nullptr;
}

void RemoveComponent(Component* component) {
  // Logged before unlinking, while the component still counts as linked. Removing it a second time
  // therefore adds no second entry.
  if (IsLinked(component) && boardSlots.EcoLogDeletePart)
    boardSlots.EcoLogDeletePart(GetComponentDesignatorText(component), component->Pattern);
  Unlink(component);
}

void RemoveNode(NetNode* node) {
  // Must come before Unlink, since the test asks whether the node is still on its list.
  if (node && IsOnList(node) && boardSlots.EcoLogDeletePin && !IsProxyPad(node->Pad))
    boardSlots.EcoLogDeletePin(node->Pad, node->Component, NetOfNode(node));
  Unlink(node);
}

void AddRecord(Record* record) {
  if (!record) return;
  switch (record->Kind) {
    case RecordKind::Pad: return AddPad(static_cast<Pad*>(record));
    case RecordKind::Track: return AddTrack(static_cast<Track*>(record));
    case RecordKind::Via: return AddVia(static_cast<Via*>(record));
    case RecordKind::String: return AddString(static_cast<TextString*>(record));
    case RecordKind::Fill: return AddFill(static_cast<Fill*>(record));
    case RecordKind::Arc: return AddArc(static_cast<Arc*>(record));
    case RecordKind::Component: return AddComponent(static_cast<Component*>(record));
    case RecordKind::Connection: return AddConnection(static_cast<Connection*>(record));
    case RecordKind::Node: return AddNode(static_cast<NetNode*>(record));
    case RecordKind::Net: return AddNet(static_cast<Net*>(record));
    case RecordKind::Polygon: return AddPolygon(static_cast<Polygon*>(record));
    default: return;
  }
}

// Strings, components and nodes need more than unlinking; the other kinds need nothing else.
void RemoveRecord(Record* record) {
  if (!record) return;
  switch (record->Kind) {
    case RecordKind::String: return RemoveString(static_cast<TextString*>(record));
    case RecordKind::Component: return RemoveComponent(static_cast<Component*>(record));
    case RecordKind::Node: return RemoveNode(static_cast<NetNode*>(record));
    default: return Unlink(record);
  }
}

// Adds free tracks, fills and arcs without the reordering of ends and corners or the normalising
// of angles that AddTrack, AddFill and AddArc do. Members of components and the other kinds take
// the usual way.
void AddAsItStands(Record* record) {
  // Relies on the primitives standing first in RecordKind, up to Arc; the cast to read Owner is
  // reached only for those.
  const bool onBoard = record && record->Kind <= RecordKind::Arc && !static_cast<PrimitiveHeader*>(record)->Owner;
  if (onBoard && record->Kind == RecordKind::Track) return AddTrackToList(static_cast<Track*>(record), true);
  if (onBoard && record->Kind == RecordKind::Fill)
    return AddToLayer(static_cast<Fill*>(record), &Board::LayerFills, &ComponentLists::Fills);
  if (onBoard && record->Kind == RecordKind::Arc)
    return AddToLayer(static_cast<Arc*>(record), &Board::LayerArcs, &ComponentLists::Arcs);
  AddRecord(record);
}

void ReaddTrack(Track* track) { Readd(track, &AddTrack); }
void ReaddVia(Via* via) { Readd(via, &AddVia); }
void ReaddPad(Pad* pad) { Readd(pad, &AddPad); }
void ReaddFill(Fill* fill) { Readd(fill, &AddFill); }
void ReaddArc(Arc* arc) { Readd(arc, &AddArc); }
void ReaddString(TextString* string) { Readd(string, &AddString); }

void PutInPlace(Record* record) {
  // Moves only tracks and vias, as IsInPlace accepts everything else.
  if (!IsInPlace(record)) AddRecord(record);
}

void RebucketTracksAndVias() {
  if (!CurrentBoard) return;
  // The layer lists are walked too, because a changed track may now fit a store. Tracks and vias
  // of components are in none of these lists and stay untouched.
  for (ListHead& list : CurrentBoard->LayerTracks) Rebucket(list);
  for (auto* store :
       {&CurrentBoard->HorizontalTrackStore, &CurrentBoard->VerticalTrackStore, &CurrentBoard->ShortTrackStore})
    for (auto& bucket : store->Heads)
      for (ListHead& list : bucket) Rebucket(list);
  for (ListHead& list : CurrentBoard->ViaBuckets) Rebucket(list);
}

// Numbers start at 1 in each list, so pads are counted per component, and nodes and connections
// per net. They follow the present order of the lists and are out of date once a list changes.
void RenumberBoardRecords() {
  Number(FirstComponent());
  for (Component* component = FirstComponent(); component; AdvanceComponent(component)) Number(component->Pads);
  NumberNets();
  for (Net* net = FirstNet(); net; AdvanceNet(net)) {
    Number(net->Nodes);
    Number(net->Connections);
  }
}

bool LayerHasTracks(int layer) {
  if (FirstLayerTrack(layer)) return true;
  // Other layers have no stores, so their list has already given the answer.
  if (!IsSignalLayer(layer)) return false;
  for (int bucket = 0; bucket < bucketCount; ++bucket)
    if (GetHorizontalTrackHead(bucket, layer) || GetVerticalTrackHead(bucket, layer) ||
        GetShortTrackHead(bucket, layer))
      return true;
  return false;
}

void FlipPrimitiveLayer(PrimitiveHeader* primitive) {
  // Layer 1 becomes 16 and 17 becomes 18, while mid layers, planes and layer 34 stay as they are.
  if (primitive) SetPrimitiveLayer(primitive, FlipLayer(primitive->Layer));
}

}  // namespace kdx
