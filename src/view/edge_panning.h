// edge_panning.h: scrolls the view while the mouse rests just inside its edge during point input.
#pragma once

#include "platform/windows.h"

namespace kdx {

// Scrolls one step when one is due. Returns the milliseconds after which to call it again, -1 to wait for the mouse.
int PanAtEdge(BoardWindow& window);

}  // namespace kdx
