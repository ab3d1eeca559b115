// component.cpp: the accessors of components.
#include "boarddb/component.h"

#include "boarddb/copies.h"
#include "boarddb/flags.h"
#include "boarddb/places.h"
#include "boarddb/text_string.h"
#include "boarddb/walks.h"
#include "common/kept_names.h"
#include "common/strings.h"

namespace kdx {

namespace {

// Components own lists of primitives and two separate texts, and the setters here keep `Owner` of
// what is handed over in step with that and report the changed shape. The layer of a component is
// its stored side or, without one, is worked out from the layers of what it holds. Selection runs
// over the component first and then its members.
template <typename T>
void SetOwnList(Component* component, ListOf<T> ComponentLists::*list, T* first) {
  if (!component) return;
  for (T* primitive = first; primitive; primitive = static_cast<T*>(primitive->Next)) primitive->Owner = component;
  AdoptList(component->*list, first);
  ShapeChanged(component);
}

void SetOwnText(Component* component, TextString* Component::*text, TextString* string) {
  if (!component) return;
  component->*text = string;
  if (string) {
    string->Owner = component;
    ErrorMarkChanged(string);
  }
  ShapeChanged(component);
}

// The side of a component that was never given one: bits for the top, the bottom and other layers.
int SidesOf(const PrimitiveHeader* primitive) {
  const int layer = primitive->Layer;
  // Between the two bounds the odd layers count as top, so those that get past this line and meet
  // the next test are even and count as bottom.
  if (layer == TopLayer || (layer >= TopOverlayLayer && layer <= BottomSolderLayer && layer % 2 == 1)) return 1;
  if (layer == BottomLayer || (layer >= TopOverlayLayer && layer <= BottomSolderLayer)) return 2;
  return 0;
}

int SidesOfList(const ListHead& list) {
  int sides = 0;
  // The cast holds only for lists of primitives; an empty list gives 0.
  for (const Record* record = list.First; record; record = record->Next)
    sides |= SidesOf(static_cast<const PrimitiveHeader*>(record));
  return sides;
}

int WorkOutSide(const Component& component) {
  const int members = SidesOfList(component.Strings) | SidesOfList(component.Tracks) | SidesOfList(component.Arcs) |
                      SidesOfList(component.Fills) | SidesOfList(component.Pads);
  // One bit alone settles the side. A top track (1) with a bottom pad (2) gives 3, and a component
  // without side-bound members gives 0; both leave the choice to the texts. Vias are not asked.
  if (members == 1 || members == 2) return members == 1 ? TopLayer : BottomLayer;
  // The designator goes before the comment. A text that is missing or lies on a layer of neither
  // side passes the question on, and the top is the last resort.
  for (const TextString* text : {component.Designator, component.Comment})
    if (text && SidesOf(text)) return SidesOf(text) == 1 ? TopLayer : BottomLayer;
  return TopLayer;
}

void ForWhole(Component* component, void (*change)(PrimitiveHeader*)) {
  if (!component) return;
  change(component);
  ForEachMember(component, change);
}

}  // namespace

int GetComponentLayer(const Component* component) {
  if (!component) return 0;
  // What is worked out is not stored, so the answer follows the members as they change until a
  // side is set.
  return component->Layer == TopLayer || component->Layer == BottomLayer ? component->Layer : WorkOutSide(*component);
}

void SetComponentLayer(Component* component, int layer) {
  // Layers other than the two overlays pass unchanged; one that is neither top nor bottom makes
  // GetComponentLayer work out the side again.
  SetPrimitiveLayer(component, layer == TopOverlayLayer ? TopLayer : layer == BottomOverlayLayer ? BottomLayer : layer);
}

const std::string& GetComponentPattern(const Component* component) {
  return TextOf(component ? &component->Pattern : nullptr);
}

void SetComponentPattern(Component* component, std::string_view name) {
  if (component) component->Pattern = CutText(name, patternNameLength);
}

void SetComponentDesignator(Component* component, TextString* string) {
  SetOwnText(component, &Component::Designator, string);
}

void SetComponentComment(Component* component, TextString* string) {
  SetOwnText(component, &Component::Comment, string);
}

bool IsHiddenText(const PrimitiveHeader* primitive) {
  const Component* owner = primitive->Owner;
  // The texts are told by address, not by content: an ordinary string of the component is never
  // hidden, nor is a text without an owner.
  return owner && ((primitive == owner->Designator && !owner->ShowDesignator) ||
                   (primitive == owner->Comment && !owner->ShowComment));
}

std::string GetComponentDesignatorText(const Component* component) {
  return std::string(CutText(GetStringText(GetComponentDesignator(component)), 80));
}

void SetFirstComponentString(Component* component, TextString* first) {
  SetOwnList(component, &ComponentLists::Strings, first);
}
void SetFirstComponentTrack(Component* component, Track* first) {
  SetOwnList(component, &ComponentLists::Tracks, first);
}
void SetFirstComponentArc(Component* component, Arc* first) { SetOwnList(component, &ComponentLists::Arcs, first); }
void SetFirstComponentFill(Component* component, Fill* first) { SetOwnList(component, &ComponentLists::Fills, first); }
void SetFirstComponentVia(Component* component, Via* first) { SetOwnList(component, &ComponentLists::Vias, first); }
void SetFirstComponentPad(Component* component, Pad* first) { SetOwnList(component, &ComponentLists::Pads, first); }

void SelectComponentWithMembers(Component* component) { ForWhole(component, &SelectPrimitive); }
void DeselectComponentWithMembers(Component* component) { ForWhole(component, &DeselectPrimitive); }

void SetComponentOwnerLinks(Component* component) {
  // Writes `Owner` only: unlike the setters of the lists, it adopts nothing and reports no change
  // of shape.
  if (component) ForEachMember(component, [&](PrimitiveHeader* member) { member->Owner = component; });
}

}  // namespace kdx
