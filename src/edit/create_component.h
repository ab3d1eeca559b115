// create_component.h: makes a component from a pattern and lets the user place it.
#pragma once

#include <string_view>

#include "files/component_building.h"

namespace kdx {

// The component hangs at the cursor until Enter or Escape. False when it was not placed: after Escape its primitives
// are gone, too; without memory they stay with the caller. The caller has opened the undo group.
bool CreateComponent(std::string_view pattern, std::string_view designator, std::string_view comment,
                     PatternLists&& primitives);

}  // namespace kdx
