// layer_steps.cpp: the commands that step the current layer and redraw it.
#include "view/layer_steps.h"

#include "boarddb/extents.h"
#include "boarddb/settings.h"
#include "common/cursor.h"
#include "common/slots.h"
#include "view/redraw.h"
#include "view/repaint.h"
#include "view/view_transform.h"

namespace kdx {
namespace {

// The first layer that fits, walking from the current one in steps of 1 or -1 and round at the last.
template <class Fits>
int Walk(int step, int last, Fits fits) {
  const int start = GetCurrentLayer();
  int layer = start;
  // From a start within 1 to last, the walk comes back to it in at most last steps. A start beyond
  // last is never met again, so there the count ends the loop.
  for (int tries = 0; tries <= last; ++tries) {
    layer += step;
    // A start beyond last enters the range at 1 going up and at last going down.
    if (layer > last) layer = step > 0 ? 1 : last;
    if (layer < 1) layer = last;
    if (layer == start || fits(layer)) return layer;
  }
  return start;
}

void StepLayer(int step) {
  if (IsSingleLayerView()) {
    // Empty signal layers are passed over; other layers are stopped at even when empty.
    const int layer = Walk(step, DrillDrawingLayer, [](int l) { return !IsSignalLayer(l) || LayerHasPrimitives(l); });
    // The old layer must be hidden while it is still current, since ShowCurrentLayerAlone doesn't
    // hide it. If the walk found no other layer, that call shows it again.
    SetLayerVisible(GetCurrentLayer(), false);
    SetCurrentLayer(layer);
    ShowCurrentLayerAlone();
    return RedrawWholeView();
  }
  if (!IsBoardLayer(GetCurrentLayer())) SetCurrentLayer(TopLayer);
  ChangeCurrentLayer(Walk(step, MultiLayer, IsLayerVisible));
  RedrawCurrentLayerIfWanted();
  UpdateStatusLine();
}

}  // namespace

void NextLayer() { StepLayer(1); }
void PreviousLayer() { StepLayer(-1); }

void NextSignalLayer() {
  // With no signal layer visible the walk below would find nothing, so this steps as NextLayer
  // does.
  if (!AnyLayerVisible(TopLayer, BottomLayer)) return NextLayer();
  ChangeCurrentLayer(Walk(1, BottomLayer, IsLayerVisible));
  RedrawCurrentLayerIfWanted();
  UpdateStatusLine();
}

void ChangeCurrentLayer(int layer) {
  if (layer == GetCurrentLayer()) return;
  SetCurrentLayer(layer);
  InvalidateWorldBox(GetViewRect());
}

namespace {

void Show(int layer, bool visible) {
  if (IsLayerVisible(layer) == visible) return;
  SetLayerVisible(layer, visible);
  InvalidateWorldBox(GetViewRect());
}

}  // namespace

void ShowLayer(int layer) { Show(layer, true); }
void HideLayer(int layer) { Show(layer, false); }

bool IsSingleLayerView() {
  int shown = IsLayerVisible(DrillDrawingLayer);
  for (int layer = TopLayer; layer <= KeepOutLayer; ++layer) shown += IsLayerVisible(layer);
  // No layer shown at all also counts as a single-layer view.
  return shown < 2;
}

void ShowCurrentLayerAlone() {
  const int layer = GetCurrentLayer();
  SetLayerVisible(MultiLayer, IsSignalLayer(layer));
  for (int i = 1; i <= 4; ++i)
    SetLayerVisible(FirstMechanicalLayer + i - 1, GetOutputSettings().IncludeMechWithPlots[i]);
  // Must come last: the current layer may be Multi-Layer or a mechanical one, which the lines
  // above may just have hidden.
  SetLayerVisible(layer, true);
}

// Whole, or the layer would cover vias, marks and open lines.
void RedrawCurrentLayer() {
  if (!CurrentBoard) return;
  const BusyCursor busy;
  RedrawWholeView();
}

void RedrawCurrentLayerIfWanted() {
  if (Options->RedrawCurrentLayerOnToggle) RedrawCurrentLayer();
}

}  // namespace kdx
