// scrolling.h: moves the view of the current board in its window, for the scroll bars and for automatic panning.
#pragma once

#include "platform/windows.h"

namespace kdx {

// A line is a tenth of the view, a page half of it. Paints what comes into sight at once.
// False when the view is at its end.
bool ScrollBoardWindow(bool horizontal, ScrollAction action, int position = 0);

// Puts the scroll bars where the view is.
void ShowScrollPositions();

}  // namespace kdx
