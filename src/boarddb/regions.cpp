// regions.cpp: the walks over the records near a rectangle, and the searches for the first that passes a test.
#include <limits>
#include <span>
#include <vector>

#include "boarddb/component.h"
#include "boarddb/extents.h"
#include "boarddb/places.h"
#include "boarddb/searches.h"
#include "geometry/distances.h"

namespace kdx {

// Walks the records of one kind in two ways: through an iterator that is stepped, with loops and
// searches built on it, and directly for board-level records near a box. Start resets the kind's
// own walk inside the iterator, and Step yields records until it answers null. Without a rectangle
// the walk follows the lists as they stand, layer by layer and then component by component. With
// one, polygons excepted, Start gathers the matches from the box index and sorts them into that
// same order. InitRegionIterator or SetRegionIteratorRect has to set the range before a walk
// starts.
bool RegionVisibleOnly = true;

namespace {

using Walk = RegionIterator::Walk;

constexpr int components = layerCount + 1;  // as a layer: what components hold, after the last one

// The buckets of a layer, in the order in which walks take them.
using Bucket = Record* (*)(int bucket, int layer);
constexpr Bucket trackStores[] = {
    [](int bucket, int layer) -> Record* { return GetHorizontalTrackHead(bucket, layer); },
    [](int bucket, int layer) -> Record* { return GetVerticalTrackHead(bucket, layer); },
    [](int bucket, int layer) -> Record* { return GetShortTrackHead(bucket, layer); },
};
// Takes no notice of the layer: vias have one set of buckets for the whole board, which NextList
// visits at layer 0.
constexpr Bucket viaStores[] = {[](int bucket, int) -> Record* { return GetViaBucket(bucket); }};

// An empty span means that the kind has no buckets on this layer, and NextListOnLayer goes
// straight to the plain list. Tracks on a signal layer have both: the three stores first, then the
// layer's list.
std::span<const Bucket> StoresOf(RecordKind kind, int layer) {
  if (kind == RecordKind::Via) return viaStores;
  if (kind == RecordKind::Track && IsSignalLayer(layer)) return trackStores;
  return {};
}

// Vias fall to the default, as their board-level records come from the buckets alone.
Record* LayerList(RecordKind kind, int layer) {
  switch (kind) {
    case RecordKind::Pad: return FirstLayerPad(layer);
    case RecordKind::Track: return FirstLayerTrack(layer);
    case RecordKind::String: return FirstLayerString(layer);
    case RecordKind::Fill: return FirstLayerFill(layer);
    case RecordKind::Arc: return FirstLayerArc(layer);
    case RecordKind::Polygon: return FirstLayerPolygon(layer);
    case RecordKind::Component: return FirstComponent();
    default: return nullptr;
  }
}

// Polygons and components are not held by a component, so for them the answer is null and the walk
// passes over the owners without yielding anything.
Record* OwnList(RecordKind kind, const Component* component) {
  switch (kind) {
    case RecordKind::Pad: return FirstComponentPad(component);
    case RecordKind::Track: return FirstComponentTrack(component);
    case RecordKind::Via: return FirstComponentVia(component);
    case RecordKind::String: return FirstComponentString(component);
    case RecordKind::Fill: return FirstComponentFill(component);
    case RecordKind::Arc: return FirstComponentArc(component);
    default: return nullptr;
  }
}

// Vias pass here even when only visible things are wanted and their kind is not shown.
bool IsKindWanted(const RegionIterator& it, RecordKind kind) {
  return !it.VisibleOnly || kind == RecordKind::Via || IsKindShown(kind);
}

// Vias and components are walked once, not layer by layer.
bool HasLayers(RecordKind kind) { return kind != RecordKind::Via && kind != RecordKind::Component; }

// Multilayer records count for any range, because they reach the layers in it. The keep-out layer
// is added when the range ends below it; a range that goes as far or farther has to include it in
// the ordinary way. Visibility is tested on top of all three cases.
bool CountsOnLayer(const RegionIterator& it, int layer) {
  const bool isInRange = layer >= it.FirstLayer && layer <= it.LastLayer;
  return (isInRange || layer == MultiLayer || (layer == KeepOutLayer && it.LastLayer < KeepOutLayer)) &&
         (!it.VisibleOnly || IsLayerVisible(layer));
}

// A component's lists mix layers, so its records are tested one by one, unlike those of a layer's
// list. Strings pass on any layer, and FindNear has to search for them accordingly.
bool CountsInComponent(const RegionIterator& it, const PrimitiveHeader* primitive) {
  return primitive->Kind == RecordKind::String || !HasLayers(primitive->Kind) || CountsOnLayer(it, primitive->Layer);
}

// The order, designator before comment, is the one that the ranks in PlaceInLists repeat.
void AddTexts(const Component* component, FoundRecords& found) {
  for (TextString* text : {component->Designator, component->Comment})
    if (text && !IsHiddenText(text)) found.Add(text);
}

// The first record of the layer's next list; null when there is none left.
Record* NextListOnLayer(RecordKind kind, Walk& walk) {
  // Source and Bucket keep the place between calls. If bucket 7 of store 1 holds something, its
  // head is returned with Bucket already at 8, and the next call resumes there. An exhausted store
  // sets Bucket back to 0 for the next one.
  const auto stores = StoresOf(kind, walk.Layer);
  const int storeCount = static_cast<int>(stores.size());
  for (; walk.Source < storeCount; ++walk.Source, walk.Bucket = 0)
    while (walk.Bucket < bucketCount)
      if (Record* first = stores[walk.Source](walk.Bucket++, walk.Layer)) return first;
  // Source moves past storeCount whether or not the list is empty, so the plain list is offered
  // once. For pads storeCount is 0: the first call sees Source 0 and answers the list, the second
  // sees 1 and answers null, which sends NextList to the next layer.
  return walk.Source++ == storeCount ? LayerList(kind, walk.Layer) : nullptr;
}

// Goes on to the next list that may hold something; false at the end.
bool NextList(const RegionIterator& it, RecordKind kind, Walk& walk) {
  // Returning from inside the loop leaves Layer, Source and Bucket alone, so the next call looks
  // for more lists on the same layer. They are reset only on going to another layer.
  for (; walk.Layer <= layerCount; ++walk.Layer, walk.Source = walk.Bucket = 0) {
    const bool counts = HasLayers(kind) ? CountsOnLayer(it, walk.Layer) : walk.Layer == 0;
    Record* first = counts ? NextListOnLayer(kind, walk) : nullptr;
    walk.Next.Set(first);
    if (first) return true;
  }
  // The loop ends with Layer equal to `components` the first time, and that is when Owner gets the
  // first component. Layer is then set one higher, so later calls skip both the loop and this line
  // and Owner is not set back to the beginning.
  if (walk.Layer == components) walk.Owner.Set(FirstComponent());
  walk.Layer = components + 1;
  const auto* component = walk.Owner.At<Component>();
  if (!component) return false;
  // Owner names the component to be visited next, not the one whose list is being walked. True is
  // answered even when this component holds nothing of the kind; StepThroughLists then simply asks
  // again.
  walk.Owner.Set(component->Next);
  walk.Next.Set(OwnList(kind, component));
  if (kind == RecordKind::String) AddTexts(component, walk.Near);
  return true;
}

// Near holds just the designator and comment of the present component here, and they are taken
// before its own list. Next is moved on before a record is handed out, so the walk does not go
// back to that record to find its successor.
Record* StepThroughLists(const RegionIterator& it, RecordKind kind, Walk& walk) {
  do {
    if (Record* text = walk.Near.Take()) return text;
    while (Record* record = walk.Next.At<Record>()) {
      walk.Next.Set(record->Next);
      if (walk.Layer <= layerCount || CountsInComponent(it, static_cast<PrimitiveHeader*>(record))) return record;
    }
  } while (NextList(it, kind, walk));
  return nullptr;
}

// The order of the lists: layers, stores and buckets lie one behind the other in the board's record; then come the
// components, each with its own texts first. Later records stand before earlier ones.
FoundRecords::Key PlaceInLists(const PrimitiveHeader* primitive) {
  // Serials are larger towards the head of a list, so their complement is smaller there, and
  // records nearer the head get the smaller key.
  const std::uint64_t later = ~primitive->Serial;
  if (const Component* owner = primitive->Owner) {
    const std::uint64_t rank = primitive == owner->Designator ? 0 : primitive == owner->Comment ? 1 : 2;
    // Bit 63 puts everything owned behind everything on the board itself. The owner's complemented
    // serial fills bits 2 to 33 and the rank bits 0 and 1, so the fields can't overlap. Owners
    // with serials 6 and 5 give 0xFFFFFFF9 and 0xFFFFFFFA: the one nearer the head comes first.
    return {std::uint64_t{1} << 63 | std::uint64_t{~owner->Serial} << 2 | rank, later};
  }
  const std::uint64_t layer = HasLayers(primitive->Kind) ? static_cast<std::uint64_t>(primitive->Layer) : 0;
  // The layer stands above the address of the list head, which needs addresses that fit into 56
  // bits. Vias and components use layer 0, as they do in NextList.
  return {layer << 56 | reinterpret_cast<std::uintptr_t>(primitive->Place), later};
}

// What the index finds lies all over the memory.
void Search(RecordKind kind, int layer, const WorldBox& box, Procedure<PrimitiveHeader> found) {
  // Gathered first, so that FetchAhead can be given the records still to come, and `found` runs
  // after the index has finished its search. There must be a current board.
  std::vector<PrimitiveHeader*> near;
  CurrentBoard->Pools.Boxes.Search(kind, layer, box, [&](PrimitiveHeader* primitive) { near.push_back(primitive); });
  for (std::size_t next = 0; next < near.size(); ++next) {
    FetchAhead(near, next);
    found(near[next]);
  }
}

void FindNear(const RegionIterator& it, RecordKind kind, FoundRecords& near) {
  if (!CurrentBoard) return;
  const auto add = [&](PrimitiveHeader* primitive) {
    if (IsOnBoard(primitive)) near.Add(primitive, PlaceInLists(primitive));
  };
  if (!HasLayers(kind)) return Search(kind, 0, it.Rect, add);
  for (int layer = 1; layer <= layerCount; ++layer)
    if (CountsOnLayer(it, layer)) Search(kind, layer, it.Rect, add);
  // The rest makes up for strings being accepted in components on any layer: those on layers
  // outside the range are searched too, but kept only when a component owns them.
  if (kind != RecordKind::String) return;
  const auto addOwned = [&](PrimitiveHeader* primitive) {
    if (primitive->Owner) add(primitive);
  };
  for (int layer = 1; layer <= layerCount; ++layer)
    if (!CountsOnLayer(it, layer)) Search(kind, layer, it.Rect, addOwned);
  // Designators and comments are reached through their component. That its box is near says
  // nothing about where the text lies, so the text's own box is tested as well; hidden texts are
  // left out, as in AddTexts.
  Search(RecordKind::Component, 0, it.Rect, [&](PrimitiveHeader* primitive) {
    const auto* component = static_cast<Component*>(primitive);
    for (TextString* text : {component->Designator, component->Comment})
      if (text && !IsHiddenText(text) && BoxesOverlap(GetStringIndexBox(text), it.Rect)) add(text);
  });
}

// Polygon is numbered after Component, so polygons are walked through their lists even when the
// iterator is bounded, and the rectangle does not limit them.
bool IsSearched(const RegionIterator& it, RecordKind kind) { return it.Bounded && kind <= RecordKind::Component; }

// The state is kept by kind: walks over tracks and pads can alternate on one iterator, but a
// second walk over tracks would restart the first. Bounded must not change during a walk, since it
// decides where the next record comes from.
Record* Step(RegionIterator& it, RecordKind kind) {
  Walk& walk = it.Walks[static_cast<std::size_t>(kind)];
  return IsSearched(it, kind) ? walk.Near.Take() : StepThroughLists(it, kind, walk);
}

// Null ends the walk. Whether the kind is wanted is asked here and not again in Step, so callers
// have to stop at null.
Record* Start(RegionIterator& it, RecordKind kind) {
  Walk& walk = it.Walks[static_cast<std::size_t>(kind)];
  walk.Near.Clear();
  walk.Next.Set(nullptr);
  walk.Owner.Set(nullptr);
  walk.Layer = walk.Source = walk.Bucket = 0;
  if (!IsKindWanted(it, kind)) return nullptr;
  if (IsSearched(it, kind)) {
    FindNear(it, kind, walk.Near);
    // The index finds records in an order of its own; sorting makes a bounded walk agree with an
    // unbounded one.
    walk.Near.Sort();
  }
  return Step(it, kind);
}

// Board-level records that reach the box widened by one bucket.
template <typename T>
void WalkBoardNear(Procedure<T> procedure, RecordKind kind, int layer, const WorldBox& box,
                   FunctionRef<void(Procedure<T>)> walkAll) {
  if (!CurrentBoard) return;
  const WorldBox wider = GrowBox(NormaliseBox(box), bucketSize);
  // When the widened box takes in all that the index has for this kind and layer, the plain walk
  // gives the same records without a search and a sort.
  if (CurrentBoard->Pools.Boxes.AreWithin(wider, kind, layer)) return walkAll(procedure);
  FoundRecords near;
  Search(kind, layer, wider, [&](PrimitiveHeader* primitive) {
    // Primitives of components are in the index as well and are dropped here.
    if (!primitive->Owner) near.Add(primitive, PlaceInLists(primitive));
  });
  near.Sort();
  while (PrimitiveHeader* primitive = near.Take()) procedure(static_cast<T*>(primitive));
}

template <typename T>
struct Steps {
  void (*start)(RegionIterator&);
  void (*next)(RegionIterator&);
  T* RegionIterator::*current;
};

// The procedure may not start or step a walk of the same kind on this iterator, because the loop
// reads its current record from there.
template <typename T>
void WalkRegion(const Steps<T>& steps, Procedure<T> procedure, RegionIterator& it) {
  for (steps.start(it); it.*steps.current; steps.next(it)) procedure(it.*steps.current);
}

// On success the iterator's current field still holds the record found, and the kind's Next
// function goes on from behind it. On failure the field is null.
template <typename T>
bool Find(const Steps<T>& steps, Predicate<T> test, RegionIterator& it) {
  for (steps.start(it); it.*steps.current; steps.next(it))
    if (test(it.*steps.current)) return true;
  return false;
}

constexpr Steps<Track> trackSteps{&StartRegionTracks, &NextRegionTrack, &RegionIterator::Track};
constexpr Steps<Via> viaSteps{&StartRegionVias, &NextRegionVia, &RegionIterator::Via};
constexpr Steps<Pad> padSteps{&StartRegionPads, &NextRegionPad, &RegionIterator::Pad};
constexpr Steps<Arc> arcSteps{&StartRegionArcs, &NextRegionArc, &RegionIterator::Arc};
constexpr Steps<Fill> fillSteps{&StartRegionFills, &NextRegionFill, &RegionIterator::Fill};
constexpr Steps<TextString> stringSteps{&StartRegionStrings, &NextRegionString, &RegionIterator::String};
constexpr Steps<Polygon> polygonSteps{&StartRegionPolygons, &NextRegionPolygon, &RegionIterator::Polygon};
constexpr Steps<Component> componentSteps{&StartRegionComponents, &NextRegionComponent, &RegionIterator::Component};

}  // namespace

// The records given are candidates near the rectangle and need not touch it. A layer that is not a
// board layer gives none. The same holds for the other walks by rectangle below.
void ForEachTrackInRect(Procedure<Track> procedure, Length x1, Length y1, Length x2, Length y2, int layer) {
  if (IsBoardLayer(layer))
    WalkBoardNear<Track>(procedure, RecordKind::Track, layer, {x1, y1, x2, y2},
                         [=](auto each) { ForEachTrackOnLayer(each, layer); });
}

void ForEachPadInRect(Procedure<Pad> procedure, Length x1, Length y1, Length x2, Length y2, int layer) {
  if (IsBoardLayer(layer))
    WalkBoardNear<Pad>(procedure, RecordKind::Pad, layer, {x1, y1, x2, y2},
                       [=](auto each) { ForEachPadOnLayer(each, layer); });
}
void ForEachFillInRect(Procedure<Fill> procedure, Length x1, Length y1, Length x2, Length y2, int layer) {
  if (IsBoardLayer(layer))
    WalkBoardNear<Fill>(procedure, RecordKind::Fill, layer, {x1, y1, x2, y2},
                        [=](auto each) { ForEachFillOnLayer(each, layer); });
}
void ForEachArcInRect(Procedure<Arc> procedure, Length x1, Length y1, Length x2, Length y2, int layer) {
  if (IsBoardLayer(layer))
    WalkBoardNear<Arc>(procedure, RecordKind::Arc, layer, {x1, y1, x2, y2},
                       [=](auto each) { ForEachArcOnLayer(each, layer); });
}
void ForEachStringInRect(Procedure<TextString> procedure, Length x1, Length y1, Length x2, Length y2, int layer) {
  if (IsBoardLayer(layer))
    WalkBoardNear<TextString>(procedure, RecordKind::String, layer, {x1, y1, x2, y2},
                              [=](auto each) { ForEachStringOnLayer(each, layer); });
}

// The y limits and the layer are accepted but not used: the box runs over the full range of Length
// in y, and vias are indexed under layer 0.
void ForEachViaInXRange(Procedure<Via> procedure, Length x1, Length, Length x2, Length, int) {
  constexpr Length lowest = std::numeric_limits<Length>::min(), highest = std::numeric_limits<Length>::max();
  WalkBoardNear<Via>(procedure, RecordKind::Via, 0, {x1, lowest, x2, highest}, [](auto each) { ForEachVia(each); });
}

// MultiLayer stands for the whole range from the top layer on. Any other layer is a range of one,
// to which CountsOnLayer still adds multilayer and, if it lies higher, keep-out records.
// VisibleOnly is left as it was.
void InitRegionIterator(RegionIterator& it, int layer) {
  it.Bounded = false;
  it.FirstLayer = layer == MultiLayer ? TopLayer : layer;
  it.LastLayer = layer;
}

void InitRegionIteratorAllLayers(RegionIterator& it) { InitRegionIterator(it, MultiLayer); }

void SetRegionIteratorRect(RegionIterator& it, Length x1, Length y1, Length x2, Length y2, int first, int last) {
  it.Bounded = true;
  // The corners may come in any order, but have to be put right before growing: x from 100 to 40
  // becomes 40 to 100 and is then widened by bucketSize on either side. Growing the reversed box
  // would move its edges the wrong way. Matches can therefore lie outside the caller's rectangle.
  it.Rect = GrowBox(NormaliseBox(WorldBox{x1, y1, x2, y2}), bucketSize);
  it.FirstLayer = first;
  it.LastLayer = last;
}

// The casts in these functions rely on Start and Step handing out records of the kind asked for;
// null stays null.
void StartRegionTracks(RegionIterator& it) { it.Track = static_cast<Track*>(Start(it, RecordKind::Track)); }
void NextRegionTrack(RegionIterator& it) { it.Track = static_cast<Track*>(Step(it, RecordKind::Track)); }
void StartRegionVias(RegionIterator& it) { it.Via = static_cast<Via*>(Start(it, RecordKind::Via)); }
void NextRegionVia(RegionIterator& it) { it.Via = static_cast<Via*>(Step(it, RecordKind::Via)); }
void StartRegionPads(RegionIterator& it) { it.Pad = static_cast<Pad*>(Start(it, RecordKind::Pad)); }
void NextRegionPad(RegionIterator& it) { it.Pad = static_cast<Pad*>(Step(it, RecordKind::Pad)); }
void StartRegionArcs(RegionIterator& it) { it.Arc = static_cast<Arc*>(Start(it, RecordKind::Arc)); }
void NextRegionArc(RegionIterator& it) { it.Arc = static_cast<Arc*>(Step(it, RecordKind::Arc)); }
void StartRegionFills(RegionIterator& it) { it.Fill = static_cast<Fill*>(Start(it, RecordKind::Fill)); }
void NextRegionFill(RegionIterator& it) { it.Fill = static_cast<Fill*>(Step(it, RecordKind::Fill)); }
void StartRegionStrings(RegionIterator& it) { it.String = static_cast<TextString*>(Start(it, RecordKind::String)); }
void NextRegionString(RegionIterator& it) { it.String = static_cast<TextString*>(Step(it, RecordKind::String)); }
void StartRegionPolygons(RegionIterator& it) { it.Polygon = static_cast<Polygon*>(Start(it, RecordKind::Polygon)); }
void NextRegionPolygon(RegionIterator& it) { it.Polygon = static_cast<Polygon*>(Step(it, RecordKind::Polygon)); }

void StartRegionComponents(RegionIterator& it) {
  it.Component = static_cast<Component*>(Start(it, RecordKind::Component));
}
void NextRegionComponent(RegionIterator& it) {
  it.Component = static_cast<Component*>(Step(it, RecordKind::Component));
}

void ForEachTrackInRegion(Procedure<Track> procedure, RegionIterator& it) { WalkRegion(trackSteps, procedure, it); }
void ForEachViaInRegion(Procedure<Via> procedure, RegionIterator& it) { WalkRegion(viaSteps, procedure, it); }
void ForEachPadInRegion(Procedure<Pad> procedure, RegionIterator& it) { WalkRegion(padSteps, procedure, it); }
void ForEachArcInRegion(Procedure<Arc> procedure, RegionIterator& it) { WalkRegion(arcSteps, procedure, it); }
void ForEachFillInRegion(Procedure<Fill> procedure, RegionIterator& it) { WalkRegion(fillSteps, procedure, it); }
void ForEachStringInRegion(Procedure<TextString> procedure, RegionIterator& it) {
  WalkRegion(stringSteps, procedure, it);
}
void ForEachComponentInRegion(Procedure<Component> procedure, RegionIterator& it) {
  WalkRegion(componentSteps, procedure, it);
}

bool FindTrackInRegion(RegionIterator& it, Predicate<Track> test) { return Find(trackSteps, test, it); }
bool FindViaInRegion(RegionIterator& it, Predicate<Via> test) { return Find(viaSteps, test, it); }
bool FindPadInRegion(RegionIterator& it, Predicate<Pad> test) { return Find(padSteps, test, it); }
bool FindArcInRegion(RegionIterator& it, Predicate<Arc> test) { return Find(arcSteps, test, it); }
bool FindFillInRegion(RegionIterator& it, Predicate<Fill> test) { return Find(fillSteps, test, it); }
bool FindStringInRegion(RegionIterator& it, Predicate<TextString> test) { return Find(stringSteps, test, it); }
bool FindPolygonInRegion(RegionIterator& it, Predicate<Polygon> test) { return Find(polygonSteps, test, it); }
bool FindComponentInRegion(RegionIterator& it, Predicate<Component> test) { return Find(componentSteps, test, it); }

// Drops any rectangle and layer range that the iterator had, and they are not put back.
// VisibleOnly still applies, so nothing is found while components are hidden and only visible
// things are wanted.
bool FindComponentAnywhere(RegionIterator& it, Predicate<Component> test) {
  InitRegionIteratorAllLayers(it);
  return FindComponentInRegion(it, test);
}

}  // namespace kdx
