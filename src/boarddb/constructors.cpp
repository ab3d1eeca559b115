// constructors.cpp: making and freeing records.
#include "boarddb/constructors.h"

#include <new>

#include "boarddb/arc.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/places.h"
#include "boarddb/templates.h"
#include "common/options.h"
#include "common/progress.h"
#include "common/strings.h"

namespace kdx {

namespace {

// Turns images into records and takes records apart again. A constructor hands a copy of the
// caller's image, in most cases put in order first, to Make, which builds the record in a slot of
// the current pool for its kind. The variants that add or push pass the result on through Added or
// Push, which let a null through, so a failure reaches the caller as null. The default variants
// first fill a placing image. Freeing goes through FreeRecord, which unlinks the record, looks for
// keepers and only then acts by kind.
template <typename T>
T* Make(const T& image) {
  if (void* slot = CurrentPools().Of(image.Kind).Take()) {
    try {
      return new (slot) T(image);
    } catch (const std::bad_alloc&) {
      // Copying an image can itself run out of memory, for instance on its text. The slot then
      // goes back to its pool, or it would be lost; the report below serves this case and an empty
      // pool alike.
      CurrentPools().Of(image.Kind).Give(slot);
    }
  }
  ReportOutOfMemory();
  return nullptr;
}

// What no primitive inherits from its image.
void ClearInherited(PrimitiveHeader& image) {
  // An image is often a copy of a live record. Its owner and net would then be named by a record
  // that stands in none of their lists.
  image.Owner = nullptr;
  image.Net = nullptr;
  image.LayerMarks = 0;
  image.Unlocked = true;
}

void ClearInherited(RoutedPrimitive& image) {
  // The cast picks the overload for plain primitives; without it this function would call itself
  // without end.
  ClearInherited(static_cast<PrimitiveHeader&>(image));
  image.Connection = nullptr;
}

template <typename T>
T* Push(T* record, T*& head) {
  if (!record) return nullptr;
  // The new record goes before the old head, so a list built this way runs from the newest record
  // to the oldest. A null record leaves the list as it was.
  record->Next = head;
  if (head) head->Prev = record;
  record->Place = &callerList;
  return head = record;
}

template <typename T>
T* Added(T* record, void (*add)(T*)) {
  if (record) add(record);
  return record;
}

// Reads the first record anew each time round. The loop ends because FreeRecord unlinks that
// record even when something keeps its memory.
void FreeList(const ListHead& list) {
  while (list.First) FreeRecord(list.First);
}

void FreeParts(Component* component) {
  FreeRecord(component->Designator);
  FreeRecord(component->Comment);
  // The component itself does not go back to a pool, so pointers left here would name text records
  // whose slots may already serve others.
  component->Designator = component->Comment = nullptr;
  for (const ListHead* list : component->AllLists()) FreeList(*list);
}

}  // namespace

Track* NewTrack(const Track& source) {
  Track image = source;
  // Tested before a slot is taken, so a track without length costs no memory and gives no report.
  if (image.X1 == image.X2 && image.Y1 == image.Y2) return nullptr;
  // Keeps the low seven bits of the layer: 129 becomes 1.
  image.Layer &= 127;
  // Upright tracks run upwards and level ones to the right: (5,9)-(5,2) becomes (5,2)-(5,9).
  // Slanting tracks keep their direction.
  if (image.X1 == image.X2 && image.Y1 > image.Y2) std::swap(image.Y1, image.Y2);
  if (image.Y1 == image.Y2 && image.X1 > image.X2) std::swap(image.X1, image.X2);
  ClearInherited(image);
  image.Polygon = nullptr;
  image.Teardrop = false;
  return Make(image);
}

Via* NewVia(const Via& source) {
  Via image = source;
  ClearInherited(image);
  return Make(image);
}

Pad* NewPad(const Pad& source) {
  Pad image = source;
  ClearInherited(image);
  // The plane code is put in order against the layer of the pad, so the layer must be final by
  // now.
  image.PlaneConnection = static_cast<std::uint8_t>(NormalizePadPlaneCode(image.PlaneConnection, image.Layer));
  return Make(image);
}

Fill* NewFill(const Fill& source) {
  Fill image = source;
  ClearInherited(image);
  image.Polygon = nullptr;
  // Each axis is ordered by itself: corners (40,10) and (15,30) become (15,10) and (40,30), the
  // same rectangle.
  if (image.X1 > image.X2) std::swap(image.X1, image.X2);
  if (image.Y1 > image.Y2) std::swap(image.Y1, image.Y2);
  return Make(image);
}

Arc* NewArc(const Arc& source) {
  Arc image = source;
  ClearInherited(image);
  image.Polygon = nullptr;
  CompleteCircle(image);
  return Make(image);
}

TextString* NewString(const TextString& source) {
  TextString image = source;
  ClearInherited(image);
  image.Number = 0;
  // Blanks go first, so that they use up none of the 254 characters that are kept.
  image.Text = CutText(TrimBlanks(image.Text), 254);
  return Make(image);
}

Component* NewComponent(const Component& source) {
  Component image = source;
  ClearInherited(image);
  // The copied lists hold the primitives of the source. Sharing them would let two components
  // claim, and later free, the same records.
  static_cast<ComponentLists&>(image) = {};
  image.Designator = image.Comment = nullptr;
  image.PlacerGroup = image.PlacerAttached = nullptr;
  image.PlacerCluster = 0;
  image.PlacerMark = 0;
  image.Status = 0;
  image.Rotation = 0;
  image.PrimitivesLocked = true;
  return Make(image);
}

Polygon* NewPolygon(const Polygon& source) { return Make(source); }

Net* NewNet() {
  Net image;
  image.Colour = GetNetColour(nullptr);
  return Make(image);
}

NetNode* NewNode() { return Make(NetNode()); }
Connection* NewConnection() { return Make(Connection()); }

Track* NewTrackAndAdd(const Track& image) {
  Track* track = NewTrack(image);
  // Set before the track is added, so the mark is in place when AddTrack sees it.
  if (track) track->UserPlaced = true;
  return Added(track, &AddTrack);
}

Via* NewViaAndAdd(const Via& image) {
  Via* via = NewVia(image);
  if (via) via->UserPlaced = true;
  return Added(via, &AddVia);
}

Pad* NewPadAndAdd(const Pad& image) { return Added(NewPad(image), &AddPad); }
Fill* NewFillAndAdd(const Fill& image) { return Added(NewFill(image), &AddFill); }
Arc* NewArcAndAdd(const Arc& image) { return Added(NewArc(image), &AddArc); }
TextString* NewStringAndAdd(const TextString& image) { return Added(NewString(image), &AddString); }
Component* NewComponentAndAdd(const Component& image) { return Added(NewComponent(image), &AddComponent); }
Net* NewNetAndAdd() { return Added(NewNet(), &AddNet); }

Track* NewTrackPush(const Track& image, Track*& head) {
  Track* track = Push(NewTrack(image), head);
  if (track) track->UserPlaced = true;
  return track;
}

Via* NewViaPush(const Via& image, Via*& head) { return Push(NewVia(image), head); }
Pad* NewPadPush(const Pad& image, Pad*& head) { return Push(NewPad(image), head); }
Fill* NewFillPush(const Fill& image, Fill*& head) { return Push(NewFill(image), head); }
Arc* NewArcPush(const Arc& image, Arc*& head) { return Push(NewArc(image), head); }
TextString* NewStringPush(const TextString& image, TextString*& head) { return Push(NewString(image), head); }

Track* NewDefaultTrack(Length x1, Length y1, Length x2, Length y2) {
  Track image = TrackDefaults;
  image.X1 = x1;
  image.Y1 = y1;
  image.X2 = x2;
  image.Y2 = y2;
  image.Width = Options->CurrentTrackWidth;
  image.Layer = static_cast<std::int16_t>(GetCurrentLayer());
  return NewTrackAndAdd(image);
}

Fill* NewDefaultFill(Length x1, Length y1, Length x2, Length y2) {
  Fill image = FillDefaults;
  image.X1 = x1;
  image.Y1 = y1;
  image.X2 = x2;
  image.Y2 = y2;
  image.Layer = static_cast<std::int16_t>(GetCurrentLayer());
  return NewFillAndAdd(image);
}

Pad* NewDefaultPad(Length x, Length y) {
  Pad image = PadDefaults;
  image.X = x;
  image.Y = y;
  // The pad takes its size and hole from the current via options, with one size and shape on top,
  // middle and bottom.
  image.TopSizeX = image.TopSizeY = image.MidSizeX = image.MidSizeY = image.BottomSizeX = image.BottomSizeY =
      Options->CurrentViaSize;
  image.TopShape = image.MidShape = image.BottomShape = RoundShape;
  image.HoleSize = Options->CurrentViaHole;
  image.Layer = MultiLayer;
  return NewPadAndAdd(image);
}

Via* NewDefaultVia(Length x, Length y) {
  Via image = ViaDefaults;
  image.X = x;
  image.Y = y;
  image.Diameter = Options->CurrentViaSize;
  image.HoleSize = Options->CurrentViaHole;
  image.DrillPair = 0;
  return NewViaAndAdd(image);
}

void FreeRecord(Record* record) {
  if (!record) return;
  // Comes before the test for keepers, so a record that must stay in memory still leaves its list
  // at once.
  Unlink(record);
  // A kept record is only marked. It returns before the switch, so a kept component or net also
  // keeps its parts, which whoever holds it may still need.
  record->FreeWanted = record->Keepers > 0;
  if (record->FreeWanted) return;
  switch (record->Kind) {
    case RecordKind::Track:
    case RecordKind::Via:
    case RecordKind::Arc:
    case RecordKind::Fill:
    case RecordKind::String: return ReturnToPool(record);
    case RecordKind::Component: return FreeParts(static_cast<Component*>(record));
    case RecordKind::Net:
      FreeList(static_cast<Net*>(record)->Connections);
      return FreeList(static_cast<Net*>(record)->Nodes);
    // Pads, nodes, connections and polygons end up here: they are unlinked and nothing more.
    default: return;
  }
}

void FreeTrack(Track* track) { FreeRecord(track); }
void FreeVia(Via* via) { FreeRecord(via); }
void FreePad(Pad* pad) { FreeRecord(pad); }
void FreeFill(Fill* fill) { FreeRecord(fill); }
void FreeArc(Arc* arc) { FreeRecord(arc); }
void FreeString(TextString* string) { FreeRecord(string); }
void FreePolygon(Polygon* polygon) { FreeRecord(polygon); }
void FreeNode(NetNode* node) { FreeRecord(node); }
void FreeConnection(Connection* connection) { FreeRecord(connection); }
void FreeNet(Net* net) { FreeRecord(net); }
void FreeComponent(Component* component) { FreeRecord(component); }

}  // namespace kdx
