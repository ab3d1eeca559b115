// component.h: the accessors of components.
#pragma once

#include <string_view>

#include "boarddb/primitive.h"

namespace kdx {

int GetComponentLayer(const Component* component);        // 1 or 16; a side that was never set is worked out
void SetComponentLayer(Component* component, int layer);  // an overlay layer stands for its side
inline void SetComponentRotation(Component* component, Real angle) { SetField(component, &Component::Rotation, angle); }
const std::string& GetComponentPattern(const Component* component);
void SetComponentPattern(Component* component, std::string_view name);

// The two texts belong to the component but are in no list.
inline TextString* GetComponentDesignator(const Component* component) {
  return FieldOf(component, &Component::Designator);
}
inline TextString* GetComponentComment(const Component* component) { return FieldOf(component, &Component::Comment); }
void SetComponentDesignator(Component* component, TextString* string);
void SetComponentComment(Component* component, TextString* string);
std::string GetComponentDesignatorText(const Component* component);  // at most 80 characters
inline void ShowDesignator(Component* component) { SetField(component, &Component::ShowDesignator, true); }
inline void HideDesignator(Component* component) { SetField(component, &Component::ShowDesignator, false); }
inline void ShowComment(Component* component) { SetField(component, &Component::ShowComment, true); }
inline void HideComment(Component* component) { SetField(component, &Component::ShowComment, false); }
bool IsHiddenText(const PrimitiveHeader* primitive);  // a designator or comment that its component does not show

inline bool ArePrimitivesLocked(const Component* component) { return FieldOf(component, &Component::PrimitivesLocked); }

// The heads of its own lists. Setting one also takes what hangs on it into the list.
inline TextString* FirstComponentString(const Component* component) { return FieldOf(component, &Component::Strings); }
inline Track* FirstComponentTrack(const Component* component) { return FieldOf(component, &Component::Tracks); }
inline Arc* FirstComponentArc(const Component* component) { return FieldOf(component, &Component::Arcs); }
inline Fill* FirstComponentFill(const Component* component) { return FieldOf(component, &Component::Fills); }
inline Via* FirstComponentVia(const Component* component) { return FieldOf(component, &Component::Vias); }
inline Pad* FirstComponentPad(const Component* component) { return FieldOf(component, &Component::Pads); }
void SetFirstComponentString(Component* component, TextString* first);
void SetFirstComponentTrack(Component* component, Track* first);
void SetFirstComponentArc(Component* component, Arc* first);
void SetFirstComponentFill(Component* component, Fill* first);
void SetFirstComponentVia(Component* component, Via* first);
void SetFirstComponentPad(Component* component, Pad* first);

// The component, its two texts and all its own primitives; records nothing and draws nothing.
void SelectComponentWithMembers(Component* component);
void DeselectComponentWithMembers(Component* component);

// `Owner` of what components hold, and of nothing else, names the component.
void SetComponentOwnerLinks(Component* component);

}  // namespace kdx
