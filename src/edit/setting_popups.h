// setting_popups.h: menus at the cursor that change a current value, also while a command waits for a point.
#pragma once

namespace kdx {

void SnapGridPopupCommand();
void VisibleGridPopupCommand();
void CurrentLayerPopupCommand();
void TrackWidthPopupCommand();
void StringPopupCommand();
void ViaPopupCommand();
void ViaHolePopupCommand();

extern int ShoveDepth;  // of the placement tools, 1 to 1000
void SetShoveDepthCommand();

}  // namespace kdx
