// scrolling.h: moves the view by steps, by the scroll bars and towards a location at its edge.
#pragma once

#include "geometry/types.h"
#include "platform/windows.h"

namespace kdx {

// What a scroll bar asks for. Pixels that stay in sight are moved, the rest is painted at once.
// False when the view stays as it is.
bool ScrollView(bool horizontal, ScrollAction action, int position = 0);

// One step, with Shift a page, when the point lies on the edge of the view or beyond. Only with the option AutoPan,
// and once the pointer has been inside the view since the command began.
bool PanTowards(WorldPoint point);

// Commands that the user starts outside the view must not scroll it at once: the frame clears this before each.
void SetPointerHasEnteredView(bool entered);

// Sets the scroll bars to what the view shows.
void UpdateScrollBars();

}  // namespace kdx
