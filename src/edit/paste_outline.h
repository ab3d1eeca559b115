// paste_outline.h: lets the user place a box that stands for a part of a board.
#pragma once

#include <optional>

#include "edit/clipboard.h"

namespace kdx {

// The box follows the cursor by its reference point; X and Y mirror it, Space turns it. It stays on the board. Nothing
// after Escape, or when it is too large for the board.
std::optional<PastePlace> PlacePasteOutline(const WorldBox& box, WorldPoint reference);

// Whether the box lies on the board when it is placed like this.
bool FitsOnBoard(const WorldBox& box, WorldPoint reference, const PastePlace& place);

}  // namespace kdx
