// lists.h: the lists and buckets that the records of the current board live in.
// A record is in one list at most and knows its place there: removing takes constant time, whatever has changed in the
// record, and does nothing for a record that is in no list.
#pragma once

#include "boarddb/board.h"
#include "boarddb/primitive.h"

namespace kdx {

// Buckets of a coordinate: 0..511, with what lies outside the area at the ends.
int BucketOf(std::int64_t coordinate);

// Heads.
Track* GetHorizontalTrackHead(int bucket, int layer);
Track* GetVerticalTrackHead(int bucket, int layer);
Track* GetShortTrackHead(int bucket, int layer);
Via* GetViaBucket(int bucket);
Track* FirstLayerTrack(int layer);
Arc* FirstLayerArc(int layer);
Fill* FirstLayerFill(int layer);
TextString* FirstLayerString(int layer);
Pad* FirstLayerPad(int layer);
Polygon* FirstLayerPolygon(int layer);

// Links.
inline Record* NextRecord(const Record* record) { return FieldOf(record, &Record::Next); }
inline Record* PrevRecord(const Record* record) { return FieldOf(record, &Record::Prev); }
inline void SetNextRecord(Record* record, Record* next) { SetField(record, &Record::Next, next); }
inline void SetPrevRecord(Record* record, Record* prev) { SetField(record, &Record::Prev, prev); }
inline Track* NextTrack(const Track* r) { return static_cast<Track*>(NextRecord(r)); }
inline Pad* NextPad(const Pad* r) { return static_cast<Pad*>(NextRecord(r)); }
inline Fill* NextFill(const Fill* r) { return static_cast<Fill*>(NextRecord(r)); }
inline Via* NextVia(const Via* r) { return static_cast<Via*>(NextRecord(r)); }
inline Arc* NextArc(const Arc* r) { return static_cast<Arc*>(NextRecord(r)); }
inline Component* NextComponent(const Component* r) { return static_cast<Component*>(NextRecord(r)); }
inline TextString* NextString(const TextString* r) { return static_cast<TextString*>(NextRecord(r)); }
inline NetNode* NextNode(const NetNode* r) { return static_cast<NetNode*>(NextRecord(r)); }
inline Connection* NextConnection(const Connection* r) { return static_cast<Connection*>(NextRecord(r)); }
inline Net* NextNet(const Net* r) { return static_cast<Net*>(NextRecord(r)); }
inline void AdvancePad(Pad*& r) { r = NextPad(r); }
inline void AdvanceComponent(Component*& r) { r = NextComponent(r); }
inline void AdvanceNode(NetNode*& r) { r = NextNode(r); }
inline void AdvanceConnection(Connection*& r) { r = NextConnection(r); }
inline void AdvanceNet(Net*& r) { r = NextNet(r); }

Record* LastRecord(Record* head);
int CountList(const Record* head);

// Adding links a record at the head of the list that its fields select: its owner's list, or the board's. A record that
// already heads that list stays; one that is linked elsewhere is unlinked first. Layers outside 1..34 become 32, drill
// pairs outside 0..8 become 0. A track gets its ends in order, a fill its corners, an arc its angles and end points; a
// track without length is not linked.
void AddTrack(Track* track);
void AddVia(Via* via);
void AddPad(Pad* pad);
void AddFill(Fill* fill);
void AddArc(Arc* arc);
void AddString(TextString* string);
void AddPolygon(Polygon* polygon);
void AddComponent(Component* component);
void AddNet(Net* net);
void AddConnection(Connection* connection);  // to the net of the pad of node A
void AddNode(NetNode* node);                 // to the net of its pad, with an ECO record
void LinkNode(NetNode* node);                // without one

// The list of a component, with nothing put in order; without an owner the board's.
void AddOwnedTrack(Track* track, Component* owner);
void AddOwnedPad(Pad* pad, Component* owner);
void AddOwnedVia(Via* via, Component* owner);
void AddOwnedArc(Arc* arc, Component* owner);
void AddOwnedFill(Fill* fill, Component* owner);
void AddOwnedString(TextString* string, Component* owner);

// Removing only unlinks; the record keeps its memory.
void RemoveTrack(Track* track);
void RemoveVia(Via* via);
void RemovePad(Pad* pad);
void RemoveFill(Fill* fill);
void RemoveArc(Arc* arc);
void RemoveString(TextString* string);
void RemovePolygon(Polygon* polygon);
void RemoveNet(Net* net);
void RemoveConnection(Connection* connection);
void RemoveComponent(Component* component);  // with an ECO record
void RemoveNode(NetNode* node);              // with an ECO record
void UnlinkComponent(Component* component);  // these two without
void UnlinkNode(NetNode* node);

// The same by the kind that the record has.
void AddRecord(Record* record);
void AddAsItStands(Record* record);  // with its ends, corners and angles left alone; a track may be there already
void RemoveRecord(Record* record);

// After a change of place, size or layer: removed and added again.
void ReaddTrack(Track* track);
void ReaddVia(Via* via);
void ReaddPad(Pad* pad);
void ReaddFill(Fill* fill);
void ReaddArc(Arc* arc);
void ReaddString(TextString* string);

// A track or via of the board that was moved: added anew if it belongs elsewhere now.
void PutInPlace(Record* record);
// The same for all of them. Runs to its end, whatever the abort flag says.
void RebucketTracksAndVias();

// Numbers from 1 in list order: components, nets, the pads of each component, the nodes and connections of each net.
void RenumberBoardRecords();
bool LayerHasTracks(int layer);
void FlipPrimitiveLayer(PrimitiveHeader* primitive);

}  // namespace kdx
