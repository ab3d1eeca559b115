// walks.h: procedures called for every record of a kind, on the whole board, in a list or near a rectangle.
// Walks can be nested, and bear the removal and the freeing of any record meanwhile. They go to their end: long work on
// what they find looks at the abort flag itself.
#pragma once

#include "boarddb/cursor.h"
#include "boarddb/found_records.h"
#include "boarddb/lists.h"
#include "common/function_ref.h"

namespace kdx {

template <typename T>
using Procedure = FunctionRef<void(T*)>;

// A list from a record on.
void ForEachTrackInList(Procedure<Track> procedure, Track* first);
void ForEachViaInList(Procedure<Via> procedure, Via* first);
void ForEachPadInList(Procedure<Pad> procedure, Pad* first);
void ForEachFillInList(Procedure<Fill> procedure, Fill* first);
void ForEachArcInList(Procedure<Arc> procedure, Arc* first);
void ForEachStringInList(Procedure<TextString> procedure, TextString* first);
void ForEachNodeInList(Procedure<NetNode> procedure, NetNode* first);
void ForEachConnectionInList(Procedure<Connection> procedure, Connection* first);

// What lies on the board itself, not in a component.
void ForEachTrack(Procedure<Track> procedure);
void ForEachVia(Procedure<Via> procedure);
void ForEachPad(Procedure<Pad> procedure);
void ForEachFill(Procedure<Fill> procedure);
void ForEachArc(Procedure<Arc> procedure);
void ForEachString(Procedure<TextString> procedure);
void ForEachPolygon(Procedure<Polygon> procedure);
void ForEachComponent(Procedure<Component> procedure);
void ForEachNet(Procedure<Net> procedure);
void ForEachTrackOnLayer(Procedure<Track> procedure, int layer);
void ForEachPadOnLayer(Procedure<Pad> procedure, int layer);
void ForEachFillOnLayer(Procedure<Fill> procedure, int layer);
void ForEachArcOnLayer(Procedure<Arc> procedure, int layer);
void ForEachStringOnLayer(Procedure<TextString> procedure, int layer);
void ForEachPolygonOnLayer(Procedure<Polygon> procedure, int layer);

// Tracks, vias, arcs, texts, fills, pads and polygons, but nothing of components. In the order in which they lie in
// memory: to ask each of 100,000 something takes a third of the time that it takes list by list.
void ForEachFreePrimitive(Procedure<PrimitiveHeader> procedure);
void ForEachFreePrimitive(Procedure<PrimitiveHeader> procedure, RecordKind kind);  // those of one kind

// The signal layers only.
void ForEachSignalTrack(Procedure<Track> procedure);
void ForEachSignalFill(Procedure<Fill> procedure);
void ForEachSignalArc(Procedure<Arc> procedure);
void ForEachSignalString(Procedure<TextString> procedure);

// Net by net.
void ForEachNode(Procedure<NetNode> procedure);
void ForEachConnection(Procedure<Connection> procedure);

// The own primitives of all components, without their designators and comments.
void ForEachOwnedTrack(Procedure<Track> procedure);
void ForEachOwnedVia(Procedure<Via> procedure);
void ForEachOwnedPad(Procedure<Pad> procedure);
void ForEachOwnedFill(Procedure<Fill> procedure);
void ForEachOwnedArc(Procedure<Arc> procedure);
void ForEachOwnedString(Procedure<TextString> procedure);
// Those of one component; a null procedure skips its kind.
void ForEachComponentPrimitive(Component* component, Procedure<Arc> arcs, Procedure<Fill> fills, Procedure<Pad> pads,
                               Procedure<TextString> strings, Procedure<Track> tracks, Procedure<Via> vias);
void ForEachComponentPrimitive(Component* component, Procedure<PrimitiveHeader> procedure);
void ForEachMember(Component* component, Procedure<PrimitiveHeader> procedure);  // its two texts, too

// What belongs to a net, a connection, a pad or a node, at the cost of what is found. Tracks, vias, arcs, fills, pads,
// texts and polygons, also those of components.
void ForEachPrimitiveInError(Procedure<PrimitiveHeader> procedure);  // with the error mark
void ForEachPrimitiveOfNet(Net* net, Procedure<PrimitiveHeader> procedure);
void ForEachPrimitiveWithoutNet(Procedure<PrimitiveHeader> procedure);  // or whose net left the board; components, too
void ForEachPrimitiveOfConnection(Connection* connection, Procedure<RoutedPrimitive> procedure);
void ForEachNodeOfPad(Pad* pad, Procedure<NetNode> procedure);
void ForEachConnectionOfNode(NetNode* node, Procedure<Connection> procedure);
void ForEachConnectionOfPad(Pad* pad, Procedure<Connection> procedure);
void ForEachConnectionOfComponent(Component* component, Procedure<Connection> procedure);
// The pad's node on the board, or null.
NetNode* FindNodeOfPad(const Pad* pad);

// Board-level primitives of a layer, and vias, around a rectangle.
void ForEachTrackInRect(Procedure<Track> procedure, Length x1, Length y1, Length x2, Length y2, int layer);
void ForEachPadInRect(Procedure<Pad> procedure, Length x1, Length y1, Length x2, Length y2, int layer);
void ForEachFillInRect(Procedure<Fill> procedure, Length x1, Length y1, Length x2, Length y2, int layer);
void ForEachArcInRect(Procedure<Arc> procedure, Length x1, Length y1, Length x2, Length y2, int layer);
void ForEachStringInRect(Procedure<TextString> procedure, Length x1, Length y1, Length x2, Length y2, int layer);
void ForEachViaInXRange(Procedure<Via> procedure, Length x1, Length y1, Length x2, Length y2, int layer);

// An option of the user: what is hidden is neither picked nor selected.
extern bool RegionVisibleOnly;

// The records near a rectangle, or of the whole board, one after the other; each kind has a walk of its own. It finds
// what reaches the rectangle widened by one bucket, layer by layer, then on the layers 28 and 34, which count for every
// query, and then the same within components. Texts of components are found on all layers. Within a layer records come
// in the order of the lists.
struct RegionIterator {
  struct Walk {
    FoundRecords Near;       // with a rectangle all that was found, else the texts of a component
    ListCursor Next, Owner;  // on the whole board: what comes next in the present list, and the next component
    int Layer = 0, Source = 0, Bucket = 0;
  };

  // The current record of each kind; null at the end.
  kdx::Fill* Fill = nullptr;
  kdx::Pad* Pad = nullptr;
  kdx::Via* Via = nullptr;
  kdx::Track* Track = nullptr;
  TextString* String = nullptr;
  kdx::Arc* Arc = nullptr;
  kdx::Component* Component = nullptr;
  kdx::Polygon* Polygon = nullptr;

  bool VisibleOnly = false;  // invisible layers and the kinds that the options hide are skipped
  bool Bounded = false;      // by Rect, which is already widened
  WorldBox Rect;
  int FirstLayer = 1, LastLayer = MultiLayer;
  std::array<Walk, 14> Walks;  // by RecordKind
};

void InitRegionIterator(RegionIterator& it, int layer);  // the whole board; layer 34 means all layers
void InitRegionIteratorAllLayers(RegionIterator& it);
void SetRegionIteratorRect(RegionIterator& it, Length x1, Length y1, Length x2, Length y2, int first, int last);

void StartRegionTracks(RegionIterator& it);
void NextRegionTrack(RegionIterator& it);
void StartRegionVias(RegionIterator& it);
void NextRegionVia(RegionIterator& it);
void StartRegionPads(RegionIterator& it);
void NextRegionPad(RegionIterator& it);
void StartRegionArcs(RegionIterator& it);
void NextRegionArc(RegionIterator& it);
void StartRegionFills(RegionIterator& it);
void NextRegionFill(RegionIterator& it);
void StartRegionStrings(RegionIterator& it);
void NextRegionString(RegionIterator& it);
void StartRegionPolygons(RegionIterator& it);
void NextRegionPolygon(RegionIterator& it);
void StartRegionComponents(RegionIterator& it);
void NextRegionComponent(RegionIterator& it);

void ForEachTrackInRegion(Procedure<Track> procedure, RegionIterator& it);
void ForEachViaInRegion(Procedure<Via> procedure, RegionIterator& it);
void ForEachPadInRegion(Procedure<Pad> procedure, RegionIterator& it);
void ForEachArcInRegion(Procedure<Arc> procedure, RegionIterator& it);
void ForEachFillInRegion(Procedure<Fill> procedure, RegionIterator& it);
void ForEachStringInRegion(Procedure<TextString> procedure, RegionIterator& it);
void ForEachComponentInRegion(Procedure<Component> procedure, RegionIterator& it);

}  // namespace kdx
