// status_line.h: what the status bar shows of the current board.
#pragma once

namespace kdx {

// Fills the slot of UpdateStatusLine: the message or the current values, the location and the current layer.
void DrawStatusLine();
void RefreshStatusLayerList();  // the current layer, which becomes visible, and its colour

}  // namespace kdx
