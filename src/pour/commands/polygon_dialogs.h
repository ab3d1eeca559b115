// polygon_dialogs.h: the settings of copper pours.
#pragma once

namespace kdx {

// False when the dialog was cancelled. Both edit the board's pour settings.
bool RunPolygonSettingsDialog();  // command 254: for a polygon that the caller is about to pour
void RunPolygonPlaneDialog();     // command 490: on the current layer; then places a polygon

}  // namespace kdx
