// crosshair.h: the crosshair that marks the location while a command waits for a point.
#pragma once

#include "common/length.h"

namespace kdx {

void ShowCrosshair();  // at the location
void HideCrosshair();
void RefreshCrosshair();      // moves a shown one to the location
void ToggleCrosshairImage();  // draws a shown one once more where it is: for repaints and what covers the board
bool IsCrosshairShown();
void DrawCrosshair(Length x, Length y);

}  // namespace kdx
