// designators.h: giving components another designator.
#pragma once

#include <string_view>

#include "boarddb/records.h"

namespace kdx {

// Whether the component may bear this designator: no other one has it, in small letters or capitals, or the options
// allow that.
bool IsDesignatorFree(std::string_view designator, const Component* component);

// Records the old designator and tells the ECO log. Draws nothing.
void RenameComponent(Component* component, std::string_view designator);

}  // namespace kdx
