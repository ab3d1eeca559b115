// setting_popups.cpp: menus at the cursor that change a current value.
#include "edit/setting_popups.h"

#include "boarddb/board.h"
#include "boarddb/templates.h"
#include "common/slots.h"
#include "common/value_prompts.h"
#include "edit/change_items.h"
#include "view/layer_steps.h"
#include "view/rubber_bands.h"

namespace kdx {

// Changes current settings from menus. The grid and layer commands work on local copies and write
// them back only if the popup returns true, while the width, height, via and hole commands hand
// the option itself to the popup. Each command that opens a menu keeps an InterruptedCommand alive
// until it returns.
int ShoveDepth = 2;

void SnapGridPopupCommand() {
  const InterruptedCommand interrupted;
  double grid = GetSnapGrid();
  // The unit starts as the display's and is stored with the grid, so both change together or not
  // at all.
  bool inMil = IsDisplayImperial();
  if (!PopupSnapGrid(grid, inMil)) return;
  SetSnapGrid(grid);
  SetSnapGridImperial(inMil);
}

void VisibleGridPopupCommand() {
  const InterruptedCommand interrupted;
  double grid = GetVisibleGrid1();
  bool inMil = IsDisplayImperial();
  if (!PopupVisibleGrid(grid, inMil)) return;
  SetVisibleGrid1(grid);
  SetVisibleGrid1Imperial(inMil);
  // The snap grid command does without this redraw.
  CallRedrawViewHook();
}

void CurrentLayerPopupCommand() {
  const InterruptedCommand interrupted;
  int layer = GetCurrentLayer();
  if (!PopupLayer(layer)) return;
  // Shown first, so that the layer isn't still hidden when it becomes current.
  ShowLayer(layer);
  ChangeCurrentLayer(layer);
}

void TrackWidthPopupCommand() {
  const InterruptedCommand interrupted;
  // Without TabPopsDialog only the width is offered; with it, all of TrackDefaults goes to the
  // dialog.
  if (!Options->TabPopsDialog) {
    PopupTrackWidth(Options->CurrentTrackWidth, IsDisplayImperial());
    return;
  }
  TrackDefaults.X1 = TrackDefaults.X2 = GetLocationX();  // the dialog shows where it is opened
  TrackDefaults.Y1 = TrackDefaults.Y2 = GetLocationY();
  ChangeDefaults(TrackDefaults);
}

void StringPopupCommand() {
  const InterruptedCommand interrupted;
  PopupStringHeight(Options->CurrentStringHeight, IsDisplayImperial());
}

void ViaPopupCommand() {
  const InterruptedCommand interrupted;
  PopupViaSize(Options->CurrentViaSize, IsDisplayImperial());
}

void ViaHolePopupCommand() {
  const InterruptedCommand interrupted;
  PopupViaHole(Options->CurrentViaHole, IsDisplayImperial());
}

void SetShoveDepthCommand() { EnterShoveDepth(ShoveDepth); }

}  // namespace kdx
