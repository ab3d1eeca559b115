// change_component.h: changes components in their dialog, and what the user wants changed with them.
#pragma once

#include "edit/properties.h"

namespace kdx {

void ChangeComponent(Component* component);  // within the open undo group

// The designators, or the comments, of all other components: those that were as `before` where the match boxes want it
// get the ticked values of `now`, when the user agrees to so many.
void ChangeMatchingTexts(const ComponentText& before, const ComponentText& now, TextString* Component::*which);

}  // namespace kdx
