// regions.cpp: the walks over the records near a rectangle, and the searches for the first that passes a test.
#include <algorithm>
#include <limits>
#include <span>

#include "boarddb/component.h"
#include "boarddb/extents.h"
#include "boarddb/searches.h"
#include "common/options.h"
#include "common/progress.h"

namespace kdx {

bool RegionVisibleOnly = false;

namespace {

using Walk = RegionIterator::Walk;

constexpr int components = LayerCount + 1;  // as a layer: what components hold, walked after the last one
constexpr int theEnd = LayerCount + 2;

// Buckets of a layer by one coordinate. A record lies at most `reach` from the coordinate that it is filed by.
struct Store {
  Record* (*first)(int bucket, int layer);
  Length WorldBox::*low, WorldBox::*high;
  Length reach;
};

constexpr Store trackStores[] = {
    {[](int bucket, int layer) -> Record* { return GetHorizontalTrackHead(bucket, layer); }, &WorldBox::Y1,
     &WorldBox::Y2, Mil(50)},
    {[](int bucket, int layer) -> Record* { return GetVerticalTrackHead(bucket, layer); }, &WorldBox::X1, &WorldBox::X2,
     Mil(50)},
    {[](int bucket, int layer) -> Record* { return GetShortTrackHead(bucket, layer); }, &WorldBox::X1, &WorldBox::X2,
     Mil(110)},
};
constexpr Store viaStores[] = {
    {[](int bucket, int) -> Record* { return GetViaBucket(bucket); }, &WorldBox::X1, &WorldBox::X2, 0}};

std::span<const Store> StoresOf(RecordKind kind, int layer) {
  if (kind == RecordKind::Via) return viaStores;
  if (kind == RecordKind::Track && IsSignalLayer(layer)) return trackStores;
  return {};
}

Record* LayerList(RecordKind kind, int layer) {
  switch (kind) {
    case RecordKind::Pad:
      return FirstLayerPad(layer);
    case RecordKind::Track:
      return FirstLayerTrack(layer);
    case RecordKind::String:
      return FirstLayerString(layer);
    case RecordKind::Fill:
      return FirstLayerFill(layer);
    case RecordKind::Arc:
      return FirstLayerArc(layer);
    case RecordKind::Polygon:
      return FirstLayerPolygon(layer);
    default:
      return nullptr;
  }
}

Record* OwnList(RecordKind kind, const Component* component) {
  switch (kind) {
    case RecordKind::Pad:
      return FirstComponentPad(component);
    case RecordKind::Track:
      return FirstComponentTrack(component);
    case RecordKind::Via:
      return FirstComponentVia(component);
    case RecordKind::String:
      return FirstComponentString(component);
    case RecordKind::Fill:
      return FirstComponentFill(component);
    case RecordKind::Arc:
      return FirstComponentArc(component);
    default:
      return nullptr;
  }
}

bool Meets(const WorldBox& a, const WorldBox& b) {
  return a.X1 <= b.X2 && b.X1 <= a.X2 && a.Y1 <= b.Y2 && b.Y1 <= a.Y2;
}

// Of a record in its place; pads and arcs keep theirs.
template <typename T>
WorldBox KnownBox(Record* record, WorldBox (*compute)(const T*)) {
  auto* primitive = static_cast<T*>(record);
  if (!primitive->BoxKnown) primitive->Box = compute(primitive);
  primitive->BoxKnown = true;
  return primitive->Box;
}

WorldBox BoxOf(Record* record) {
  switch (record->Kind) {
    case RecordKind::Pad:
      return KnownBox(record, &GetPadIndexBox);
    case RecordKind::Track:
      return GetTrackIndexBox(static_cast<Track*>(record));
    case RecordKind::Via:
      return GetViaIndexBox(static_cast<Via*>(record));
    case RecordKind::String:
      return GetStringIndexBox(static_cast<TextString*>(record));
    case RecordKind::Fill:
      return GetFillIndexBox(static_cast<Fill*>(record));
    case RecordKind::Arc:
      return KnownBox(record, &GetArcIndexBox);
    default:
      return {0, 0, maxCoordinate, maxCoordinate};
  }
}

// The box of all that a component holds, texts aside.
const WorldBox& MembersBox(Component* component) {
  if (component->BoxKnown) return component->MembersBox;
  constexpr Length far = std::numeric_limits<Length>::max();
  WorldBox box{far, far, -far, -far};
  for (const RecordKind kind : {RecordKind::Pad, RecordKind::Track, RecordKind::Arc, RecordKind::Fill, RecordKind::Via})
    for (Record* record = OwnList(kind, component); record; record = record->Next) {
      const WorldBox own = BoxOf(record);
      box = {std::min(box.X1, own.X1), std::min(box.Y1, own.Y1), std::max(box.X2, own.X2), std::max(box.Y2, own.Y2)};
    }
  component->BoxKnown = true;
  return component->MembersBox = box;
}

bool IsLayerWanted(int layer) { return !RegionVisibleOnly || IsLayerVisible(layer); }

bool IsKindWanted(RecordKind kind) {
  const auto isShown = [](int mode) { return !RegionVisibleOnly || mode != displayHidden; };
  switch (kind) {
    case RecordKind::Pad:
      return isShown(Options->DisplayModePads);
    case RecordKind::Track:
      return isShown(Options->DisplayModeTracks);
    case RecordKind::String:
      return isShown(Options->DisplayModeStrings);
    case RecordKind::Fill:
      return isShown(Options->DisplayModeFills);
    case RecordKind::Arc:
      return isShown(Options->DisplayModeArcs);
    default:
      return true;
  }
}

int LayerAfter(const RegionIterator& it, RecordKind kind, int layer) {
  if (kind == RecordKind::Via) return layer == 0 ? MultiLayer : components;
  if (layer == 0) return it.FirstLayer;
  if (layer < it.LastLayer) return layer + 1;
  if (layer < MultiLayer) return layer < KeepOutLayer ? KeepOutLayer : MultiLayer;
  return kind == RecordKind::Polygon ? theEnd : components;
}

// Texts and vias count on every layer.
bool IsLayerInRange(const RegionIterator& it, const PrimitiveHeader* primitive) {
  if (primitive->Kind == RecordKind::String || primitive->Kind == RecordKind::Via) return true;
  const int layer = primitive->Layer;
  const bool isInRange = layer >= it.FirstLayer && layer <= it.LastLayer;
  return (isInRange || layer == KeepOutLayer || layer == MultiLayer) && IsLayerWanted(layer);
}

BucketSpan BucketsToSearch(const RegionIterator& it, const Store& store, RecordKind kind) {
  if (!it.Bounded || !CurrentBoard) return {0, BucketCount - 1};
  const Length largest = kind == RecordKind::Via ? CurrentBoard->LargestVia : CurrentBoard->WidestTrack;
  const std::int64_t reach = std::int64_t{store.reach} + largest / 2;
  return {BucketOf(it.Rect.*store.low - reach), BucketOf(it.Rect.*store.high + reach)};
}

// The first record of the layer's next list; null when there is none left.
Record* NextListOnLayer(const RegionIterator& it, RecordKind kind, Walk& walk) {
  const auto stores = StoresOf(kind, walk.Layer);
  const int storeCount = static_cast<int>(stores.size());
  for (; walk.Source < storeCount; ++walk.Source, walk.Bucket = 0) {
    const Store& store = stores[walk.Source];
    const BucketSpan buckets = BucketsToSearch(it, store, kind);
    walk.Bucket = std::max(walk.Bucket, buckets.Lo);
    while (walk.Bucket <= buckets.Hi)
      if (Record* first = store.first(walk.Bucket++, walk.Layer)) return first;
  }
  return walk.Source++ == storeCount ? LayerList(kind, walk.Layer) : nullptr;
}

// The same over the components. The two texts of each are lists of one.
Record* NextListOfComponents(const RegionIterator& it, RecordKind kind, Walk& walk) {
  while (auto* component = walk.Owner.At<Component>()) {
    if (kind == RecordKind::String && walk.Source < 2) {
      const bool isDesignator = walk.Source++ == 0;
      TextString* text = isDesignator ? component->Designator : component->Comment;
      if (text && (isDesignator ? component->ShowDesignator : component->ShowComment)) return text;
      continue;
    }
    walk.Source = 0;
    walk.Owner.Set(component->Next);
    if (kind != RecordKind::String && it.Bounded && !Meets(MembersBox(component), it.Rect)) continue;
    if (Record* first = OwnList(kind, component)) return first;
  }
  return nullptr;
}

Record* NextList(const RegionIterator& it, RecordKind kind, Walk& walk) {
  while (walk.Layer < components) {
    if (walk.Layer && (kind == RecordKind::Via || IsLayerWanted(walk.Layer)))
      if (Record* first = NextListOnLayer(it, kind, walk)) return first;
    walk.Layer = LayerAfter(it, kind, walk.Layer);
    walk.Source = walk.Bucket = 0;
    if (walk.Layer == components) walk.Owner.Set(FirstComponent());
  }
  return NextListOfComponents(it, kind, walk);
}

Record* Step(RegionIterator& it, RecordKind kind) {
  Walk& walk = it.Walks[static_cast<std::size_t>(kind)];
  for (;;) {
    Record* record = walk.Next.At<Record>();
    if (!record) record = NextList(it, kind, walk);
    if (!record) return nullptr;
    walk.Next.Set(record->Place ? record->Next : nullptr);
    if (walk.Layer == components && !IsLayerInRange(it, static_cast<PrimitiveHeader*>(record))) continue;
    if (!it.Bounded || Meets(BoxOf(record), it.Rect)) return record;
  }
}

Record* Start(RegionIterator& it, RecordKind kind) {
  it.Walks[static_cast<std::size_t>(kind)] = {};
  if (!IsKindWanted(kind)) return nullptr;
  return Step(it, kind);
}

// Components and nets: the whole list.
template <typename T>
T* Follow(RegionIterator& it, RecordKind kind, Record* record) {
  it.Walks[static_cast<std::size_t>(kind)].Next.Set(record ? record->Next : nullptr);
  return static_cast<T*>(record);
}

template <typename T>
struct Steps {
  void (*start)(RegionIterator&);
  void (*next)(RegionIterator&);
  T* RegionIterator::*current;
};

template <typename T>
void WalkRegion(const Steps<T>& steps, Procedure<T> procedure, RegionIterator& it) {
  for (steps.start(it); it.*steps.current && !OperationAborted; steps.next(it)) procedure(it.*steps.current);
}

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

void InitRegionIterator(RegionIterator& it, int layer) {
  it.Bounded = false;
  it.FirstLayer = layer == MultiLayer ? TopLayer : layer;
  it.LastLayer = layer;
}

void InitRegionIteratorAllLayers(RegionIterator& it) { InitRegionIterator(it, MultiLayer); }

void SetRegionIteratorRect(RegionIterator& it, Length x1, Length y1, Length x2, Length y2, int first, int last) {
  it.Bounded = true;
  it.Rect = GrowBox(NormaliseBox(WorldBox{x1, y1, x2, y2}), BucketSize);
  it.FirstLayer = first;
  it.LastLayer = last;
}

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
  it.Component = Follow<Component>(it, RecordKind::Component, FirstComponent());
}
void NextRegionComponent(RegionIterator& it) {
  Walk& walk = it.Walks[static_cast<std::size_t>(RecordKind::Component)];
  it.Component = Follow<Component>(it, RecordKind::Component, walk.Next.At<Record>());
}
void StartRegionNets(RegionIterator& it) { it.Net = Follow<Net>(it, RecordKind::Net, FirstNet()); }
void NextRegionNet(RegionIterator& it) {
  Walk& walk = it.Walks[static_cast<std::size_t>(RecordKind::Net)];
  it.Net = Follow<Net>(it, RecordKind::Net, walk.Next.At<Record>());
}

void ForEachTrackInRegion(Procedure<Track> procedure, RegionIterator& it) { WalkRegion(trackSteps, procedure, it); }
void ForEachViaInRegion(Procedure<Via> procedure, RegionIterator& it) { WalkRegion(viaSteps, procedure, it); }
void ForEachPadInRegion(Procedure<Pad> procedure, RegionIterator& it) { WalkRegion(padSteps, procedure, it); }
void ForEachArcInRegion(Procedure<Arc> procedure, RegionIterator& it) { WalkRegion(arcSteps, procedure, it); }
void ForEachFillInRegion(Procedure<Fill> procedure, RegionIterator& it) { WalkRegion(fillSteps, procedure, it); }
void ForEachStringInRegion(Procedure<TextString> procedure, RegionIterator& it) {
  WalkRegion(stringSteps, procedure, it);
}
void ForEachPolygonInRegion(Procedure<Polygon> procedure, RegionIterator& it) {
  WalkRegion(polygonSteps, procedure, it);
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

bool FindTrackOnLayer(RegionIterator& it, Predicate<Track> test, int layer) {
  InitRegionIterator(it, layer);
  return FindTrackInRegion(it, test);
}
bool FindPadOnLayer(RegionIterator& it, Predicate<Pad> test, int layer) {
  InitRegionIterator(it, layer);
  return FindPadInRegion(it, test);
}
bool FindFillOnLayer(RegionIterator& it, Predicate<Fill> test, int layer) {
  InitRegionIterator(it, layer);
  return FindFillInRegion(it, test);
}
bool FindArcOnLayer(RegionIterator& it, Predicate<Arc> test, int layer) {
  InitRegionIterator(it, layer);
  return FindArcInRegion(it, test);
}
bool FindStringOnLayer(RegionIterator& it, Predicate<TextString> test, int layer) {
  InitRegionIterator(it, layer);
  return FindStringInRegion(it, test);
}
bool FindPolygonOnLayer(RegionIterator& it, Predicate<Polygon> test, int layer) {
  InitRegionIterator(it, layer);
  return FindPolygonInRegion(it, test);
}

bool FindTrackAnywhere(RegionIterator& it, Predicate<Track> test) { return FindTrackOnLayer(it, test, MultiLayer); }
bool FindPadAnywhere(RegionIterator& it, Predicate<Pad> test) { return FindPadOnLayer(it, test, MultiLayer); }
bool FindFillAnywhere(RegionIterator& it, Predicate<Fill> test) { return FindFillOnLayer(it, test, MultiLayer); }
bool FindArcAnywhere(RegionIterator& it, Predicate<Arc> test) { return FindArcOnLayer(it, test, MultiLayer); }
bool FindStringAnywhere(RegionIterator& it, Predicate<TextString> test) {
  return FindStringOnLayer(it, test, MultiLayer);
}
bool FindPolygonAnywhere(RegionIterator& it, Predicate<Polygon> test) {
  return FindPolygonOnLayer(it, test, MultiLayer);
}
bool FindComponentAnywhere(RegionIterator& it, Predicate<Component> test) {
  InitRegionIteratorAllLayers(it);
  return FindComponentInRegion(it, test);
}

}  // namespace kdx
