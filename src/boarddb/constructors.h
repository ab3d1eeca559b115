// constructors.h: making and freeing records.
// A constructor takes the image of a record, puts it in order, and gives a record that is in no list and has no owner,
// net or connection. Without memory it reports that once and answers null, and nothing is added.
#pragma once

#include "boarddb/lists.h"

namespace kdx {

Track* NewTrack(const Track& image);  // null for a track without length, which is no error
Via* NewVia(const Via& image);
Pad* NewPad(const Pad& image);
Fill* NewFill(const Fill& image);
Arc* NewArc(const Arc& image);
TextString* NewString(const TextString& image);
Component* NewComponent(const Component& image);
Net* NewNet();
NetNode* NewNode();
Connection* NewConnection();
Polygon* NewPolygon(const Polygon& image = Polygon());

// Constructed, then added to the board.
Track* NewTrackAndAdd(const Track& image);
Via* NewViaAndAdd(const Via& image);
Pad* NewPadAndAdd(const Pad& image);
Fill* NewFillAndAdd(const Fill& image);
Arc* NewArcAndAdd(const Arc& image);
TextString* NewStringAndAdd(const TextString& image);
Component* NewComponentAndAdd(const Component& image);
Net* NewNetAndAdd();

// Constructed, then pushed on a list that the caller holds.
Track* NewTrackPush(const Track& image, Track*& head);
Via* NewViaPush(const Via& image, Via*& head);
Pad* NewPadPush(const Pad& image, Pad*& head);
Fill* NewFillPush(const Fill& image, Fill*& head);
Arc* NewArcPush(const Arc& image, Arc*& head);
TextString* NewStringPush(const TextString& image, TextString*& head);

// With the current placing images and options, added to the board.
Track* NewDefaultTrack(Length x1, Length y1, Length x2, Length y2);
Fill* NewDefaultFill(Length x1, Length y1, Length x2, Length y2);
Pad* NewDefaultPad(Length x, Length y);
Via* NewDefaultVia(Length x, Length y);

// Freeing unlinks first. A record that the undo history names keeps its memory until the history lets go. Nets, nodes,
// connections, pads, components and polygons keep it as long as their board: others may still point to them, and find
// them unlinked.
void FreeTrack(Track* track);
void FreeVia(Via* via);
void FreePad(Pad* pad);
void FreeFill(Fill* fill);
void FreeArc(Arc* arc);
void FreeString(TextString* string);
void FreePolygon(Polygon* polygon);
void FreeNode(NetNode* node);
void FreeConnection(Connection* connection);
void FreeRecord(Record* record);           // by its kind
void FreeNet(Net* net);                    // with its nodes and connections
void FreeComponent(Component* component);  // with its texts and its own primitives

}  // namespace kdx
