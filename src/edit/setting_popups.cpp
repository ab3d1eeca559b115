// setting_popups.cpp: menus at the cursor that change a current value.
#include "edit/setting_popups.h"

#include <string>

#include "boarddb/board.h"
#include "common/slots.h"
#include "common/status_line.h"
#include "common/value_prompts.h"
#include "view/crosshair.h"
#include "view/rubber_bands.h"

namespace kdx {

int ShoveDepth = 2;

namespace {

// The command that is interrupted finds its figures, its crosshair and its message as they were.
class InterruptedCommand {
 public:
  ~InterruptedCommand() { message.empty() ? UpdateStatusLine() : SetStatusMessage(message); }

 private:
  const std::string message = GetStatusMessage();
  const RubberBandsAside aside;
};

}  // namespace

void SnapGridPopupCommand() {
  const InterruptedCommand interrupted;
  double grid = GetSnapGrid();
  bool inMil = IsDisplayImperial();
  if (!PopupSnapGrid(grid, inMil)) return;
  SetSnapGrid(grid);
  SetSnapGridImperial(inMil);
}

void VisibleGridPopupCommand() {
  const InterruptedCommand interrupted;
  double grid = GetVisibleGrid1();
  bool inMil = IsVisibleGrid1Imperial();
  if (!PopupVisibleGrid(grid, inMil)) return;
  SetVisibleGrid1(grid);
  SetVisibleGrid1Imperial(inMil);
  CallRedrawViewHook();
}

void CurrentLayerPopupCommand() {
  const InterruptedCommand interrupted;
  int layer = GetCurrentLayer();
  if (!PopupLayer(layer)) return;
  SetLayerVisible(layer, true);
  SetCurrentLayer(layer);
}

void TrackWidthPopupCommand() {
  const InterruptedCommand interrupted;
  PopupTrackWidth(Options->CurrentTrackWidth, IsDisplayImperial());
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
