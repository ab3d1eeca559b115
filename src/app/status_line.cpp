// status_line.cpp: writes the current values into the status bar.
#include "common/status_line.h"

#include "app/status_line.h"
#include "boarddb/board.h"
#include "boarddb/view_lengths.h"
#include "common/strings.h"
#include "files/pad_types.h"
#include "platform/windows.h"
#include "view/layer_colours.h"
#include "view/layer_steps.h"
#include "view/location.h"

namespace kdx {

namespace {

std::string CurrentValues() {
  // The filling keeps the columns behind a value in place when its length changes: a pad name of 5
  // characters still takes 11. The grid stands last and needs none.
  return "P:" + PadRightTo(NameOfNextPad(), 11) + " T:" + PadRightTo(FormatViewLength(Options->CurrentTrackWidth), 4) +
         " S:" + PadRightTo(FormatViewLength(Options->CurrentStringHeight), 6) +
         " G:" + FormatViewLength(ToLength(GetSnapGrid()));
}

}  // namespace

void DrawStatusLine() {
  // Clearing comes before the test for a board, so that the values of a closed one do not stay in
  // the bar.
  ClearStatusTexts();
  RefreshStatusLayerList();
  if (!CurrentBoard) return;
  const std::string message = GetStatusMessage();
  ShowStatusText2(message.empty() ? CurrentValues() : message);
  SnapAndShowLocation();
}

void RefreshStatusLayerList() {
  if (!CurrentBoard) return SelectStatusLayer(-1, 0);
  const int layer = GetCurrentLayer();
  ShowLayer(layer);
  // Layers count from 1 and the entries of the list from 0, so layer 1 selects entry 0.
  SelectStatusLayer(layer - 1, GetLayerColour(layer));
}

}  // namespace kdx
