// pattern.cpp: lists of primitives on their way to a component or a board, and copies.
#include "boarddb/pattern.h"

#include <utility>

#include "boarddb/component.h"
#include "boarddb/constructors.h"
#include "boarddb/transform.h"

namespace kdx {
namespace {

// Makes copies of primitives, components and polygons, and hands lists of loose primitives to a
// component or the board. The typed functions go through Duplicate, which clears the links to
// other records in a local image, lets a constructor make the record and then assigns the image to
// it. A component or polygon is copied first and its members after it; when one of them fails, the
// unfinished copy is freed and the result is null. PatternLists owns its records until Release or
// an exchange empties its fields, and frees what is still there when it ends.
template <typename T>
T* Duplicate(const T* source, T* (*construct)(const T&)) {
  if (!source) return nullptr;
  T image = *source;
  // Cleared in the image and not in the copy, since the image is assigned over the copy below and
  // would bring the links back.
  image.Net = nullptr;
  image.Owner = nullptr;
  image.Status = 0;
  if constexpr (std::is_base_of_v<RoutedPrimitive, T>) image.Connection = nullptr;
  if constexpr (requires { image.Polygon; }) image.Polygon = nullptr;
  if constexpr (std::is_same_v<T, Pad>) image.ProxyNode = nullptr;
  T* copy = construct(image);
  if (!copy) return nullptr;
  *copy = image;  // with what the constructors give no new record
  // Set from the source, so that the copy keeps that number whatever the constructor gave it.
  copy->Number = source->Number;
  return copy;
}

bool IsWithoutLength(const Track* track) { return track->X1 == track->X2 && track->Y1 == track->Y2; }

// From the last to the first, since each copy goes to the head. What stands for nothing is left out.
template <typename T>
bool DuplicateMembers(Component* owner, T* first, T* (*duplicate)(const T*), bool (*isNothing)(const T*) = nullptr) {
  for (T* member = static_cast<T*>(LastRecord(first)); member; member = static_cast<T*>(member->Prev)) {
    // DuplicateTrack returns null for a track without length. Unless such a track is skipped here,
    // that null would count as exhausted memory and the whole component would fail to copy.
    if (isNothing && isNothing(member)) continue;
    T* copy = duplicate(member);
    if (!copy) return false;
    // Duplicate has cleared the owner, and the copy must have the new one before it is added.
    copy->Owner = owner;
    AddRecord(copy);
  }
  return true;
}

// A missing text is a success. When the copy fails, `give` receives null and the false result
// makes DuplicateComponent give up.
bool DuplicateText(Component* owner, const TextString* text, void (*give)(Component*, TextString*)) {
  if (!text) return true;
  TextString* copy = DuplicateString(text);
  give(owner, copy);
  return copy;
}

}  // namespace

// After the swap the former lists of this object are in `other`, which frees them when it is
// cleared or ends. The move constructor starts with empty lists, so there `other` is left empty.
PatternLists& PatternLists::operator=(PatternLists&& other) noexcept {
  std::swap(Vias, other.Vias);
  std::swap(Pads, other.Pads);
  std::swap(Tracks, other.Tracks);
  std::swap(Fills, other.Fills);
  std::swap(Arcs, other.Arcs);
  std::swap(Strings, other.Strings);
  return *this;
}

std::array<Record*, 6> PatternLists::Release() {
  const std::array<Record*, 6> heads = Heads();
  Vias = nullptr;
  Pads = nullptr;
  Tracks = nullptr;
  Fills = nullptr;
  Arcs = nullptr;
  Strings = nullptr;
  return heads;
}

void PatternLists::Clear() {
  // Release empties the fields before anything is freed, so a second Clear finds nothing. The
  // exchange reads Next before the record goes.
  for (Record* record : Release())
    while (record) FreeRecord(std::exchange(record, record->Next));
}

// Each field is emptied as its list is handed over; otherwise the destructor of `lists` would free
// records that the component now holds.
void GiveToComponent(Component* component, PatternLists&& lists) {
  SetFirstComponentVia(component, std::exchange(lists.Vias, nullptr));
  SetFirstComponentPad(component, std::exchange(lists.Pads, nullptr));
  SetFirstComponentTrack(component, std::exchange(lists.Tracks, nullptr));
  SetFirstComponentFill(component, std::exchange(lists.Fills, nullptr));
  SetFirstComponentArc(component, std::exchange(lists.Arcs, nullptr));
  SetFirstComponentString(component, std::exchange(lists.Strings, nullptr));
}

void AddToBoard(PatternLists&& lists, Length dx, Length dy) {
  // TransformRecord works with settings made beforehand, so all three are set here, and they stay
  // set afterwards.
  SetTransformOffset(dx, dy);
  SetTransformCenter(0, 0);
  SetTransformRotation(0, false);
  for (Record* record : lists.Release())
    while (record) {
      // Taken first, because adding the record gives it new links. It is moved before it is added,
      // so that it goes on the board at its final place.
      Record* next = record->Next;
      TransformRecord(record);
      AddRecord(record);
      record = next;
    }
}

Track* DuplicateTrack(const Track* track) { return Duplicate(track, NewTrack); }
Via* DuplicateVia(const Via* via) { return Duplicate(via, NewVia); }
Pad* DuplicatePad(const Pad* pad) { return Duplicate(pad, NewPad); }
Fill* DuplicateFill(const Fill* fill) { return Duplicate(fill, NewFill); }
Arc* DuplicateArc(const Arc* arc) { return Duplicate(arc, NewArc); }
TextString* DuplicateString(const TextString* string) { return Duplicate(string, NewString); }

Component* DuplicateComponent(const Component* component) {
  if (!component) return nullptr;
  Component image = *component;
  // Without this and the next line the copy would share the members and texts of the original, and
  // freeing the copy could reach them.
  static_cast<ComponentLists&>(image) = {};
  image.Designator = image.Comment = nullptr;
  image.PlacerGroup = image.PlacerAttached = nullptr;
  // Duplicate takes the number from its source, which is this image and not the original
  // component.
  image.Number = component->Number;
  Component* copy = Duplicate(&image, NewComponent);
  if (!copy) return nullptr;
  // The chain stops at the first failure; what has been copied by then goes with the copy below.
  if (DuplicateText(copy, component->Designator, SetComponentDesignator) &&
      DuplicateText(copy, component->Comment, SetComponentComment) &&
      DuplicateMembers(copy, FirstComponentString(component), DuplicateString) &&
      DuplicateMembers(copy, FirstComponentTrack(component), DuplicateTrack, IsWithoutLength) &&
      DuplicateMembers(copy, FirstComponentArc(component), DuplicateArc) &&
      DuplicateMembers(copy, FirstComponentFill(component), DuplicateFill) &&
      DuplicateMembers(copy, FirstComponentVia(component), DuplicateVia) &&
      DuplicateMembers(copy, FirstComponentPad(component), DuplicatePad))
    return copy;
  FreeComponent(copy);
  return nullptr;
}

Polygon* DuplicatePolygon(const Polygon* polygon) {
  Polygon* copy = Duplicate(polygon, NewPolygon);
  if (!copy) return nullptr;
  // LastVertex is an index, so it is included: 3 means four vertices. A corner without an arc is
  // passed over, while a null from DuplicateArc is a failure.
  for (int i = 0; i <= copy->LastVertex; ++i) {
    const Arc* corner = polygon->CornerArcs[i];
    if (corner && !(copy->CornerArcs[i] = DuplicateArc(corner))) {
      FreePolygon(copy);
      return nullptr;
    }
  }
  return copy;
}

// Needs a primitive, since its kind is read at once. For a kind not listed the result is null, the
// same as for a failed copy.
PrimitiveHeader* DuplicatePrimitive(const PrimitiveHeader* primitive) {
  switch (primitive->Kind) {
    case RecordKind::Pad: return DuplicatePad(static_cast<const Pad*>(primitive));
    case RecordKind::Track: return DuplicateTrack(static_cast<const Track*>(primitive));
    case RecordKind::Via: return DuplicateVia(static_cast<const Via*>(primitive));
    case RecordKind::String: return DuplicateString(static_cast<const TextString*>(primitive));
    case RecordKind::Fill: return DuplicateFill(static_cast<const Fill*>(primitive));
    case RecordKind::Arc: return DuplicateArc(static_cast<const Arc*>(primitive));
    case RecordKind::Component: return DuplicateComponent(static_cast<const Component*>(primitive));
    case RecordKind::Polygon: return DuplicatePolygon(static_cast<const Polygon*>(primitive));
    default: return nullptr;
  }
}

}  // namespace kdx
