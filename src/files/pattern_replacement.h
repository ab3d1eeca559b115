// pattern_replacement.h: gives components the primitives of another pattern.
#pragma once

#include <string_view>

#include "boarddb/pattern.h"

namespace kdx {

enum class PatternChange { Done, NotInLibrary, PadsMissing };

// Replaces the primitives of a component by those of a library pattern. Place, side, rotation and texts stay, and the
// nodes of nets go to the new pads of the same names; when one has none, nothing changes. With `leaveNodes` such nodes
// stay behind on their old pads, which are off the board: for those who take the old nets away. Recorded; draws
// nothing.
PatternChange ReplaceComponentPattern(Component* component, std::string_view pattern, bool leaveNodes = false);

}  // namespace kdx
