// layer_dialog.cpp: the check box and the colour of every layer, and quick choices of layers.
#include "view/layer_dialog.h"

#include <array>

#include "boarddb/board.h"
#include "boarddb/extents.h"
#include "common/commands.h"
#include "common/options.h"
#include "common/program_dialog.h"
#include "view/colour_dialog.h"
#include "view/crosshair.h"
#include "view/layer_colours.h"
#include "view/layer_steps.h"

namespace kdx {

namespace {

constexpr int redrawScreen = 547;

// Check boxes and colour buttons are numbered by adding the layer to FirstCheck or FirstColour:
// layer 5 has check box 105 and button 205. A layer above 100 would run into the next group.
enum Control {
  FirstCheck = 100,
  FirstColour = 200,
  AllOff = 301,
  AllOn,
  UsedOn,
  SingleLayer,
  Transparent = 306,
  Dithered,
};

// Works on copies: clicks alter only colours_ and the controls, and Apply carries them over to the
// layers and options.
class LayerDialog : public TProgramDialog {
 public:
  LayerDialog() : TProgramDialog("SETUP_LAYERS") {
    for (int layer = 1; layer <= displayLayerCount; ++layer) {
      colours_[layer] = GetLayerColour(layer);
      SetColour(FirstColour + layer, colours_[layer]);
      // The layer is captured by value, since the handler runs on a click, after the loop has
      // ended.
      const auto choose = [this, layer] {
        ChooseColour(colours_[layer]);
        SetColour(FirstColour + layer, colours_[layer]);
      };
      OnClick(FirstColour + layer, choose);
      if (HasCheck(layer)) SetChecked(FirstCheck + layer, IsLayerVisible(layer));
    }
    SetChecked(Transparent, Options->TransparentDrawing);
    SetChecked(Dithered, Options->NoNearestColor);
    SetEnabled(Dithered, false);  // no display of today mixes its colours

    OnClick(AllOff, [this] { CheckWhere([](int) { return false; }); });
    OnClick(AllOn, [this] { CheckWhere([](int) { return true; }); });
    OnClick(UsedOn, [this] {
      SurveyLayerUse();
      // Layers that aren't board layers hold no objects to be counted, so their boxes are checked
      // regardless.
      CheckWhere([](int layer) { return !IsBoardLayer(layer) || IsLayerUsed(layer); });
    });
    OnClick(SingleLayer, [this] {
      CheckWhere([](int layer) { return layer == TopLayer || layer == MultiLayer; });
      ChangeCurrentLayer(TopLayer);
    });
  }

  // Whether the picture is another one now.
  bool Apply() {
    bool changed = false, anyChecked = false;
    const auto take = [&](auto& value, auto wanted) {
      if (value != wanted) changed = true;
      value = wanted;
    };
    for (int layer = 1; layer <= displayLayerCount; ++layer) {
      if (colours_[layer] == GetLayerColour(layer)) continue;
      // A new colour on a hidden layer alters nothing in the picture; if the layer is shown now,
      // the next loop notices. Layers without a check box count as always in the picture.
      changed |= IsLayerVisible(layer) || !HasCheck(layer);
      SetLayerColour(layer, colours_[layer]);
    }
    for (int layer = 1; layer <= displayLayerCount; ++layer) {
      if (!HasCheck(layer)) continue;
      const bool shown = IsChecked(FirstCheck + layer);
      anyChecked |= shown;
      changed |= shown != IsLayerVisible(layer);
      SetLayerVisible(layer, shown);
    }
    take(Options->TransparentDrawing, IsChecked(Transparent));
    take(Options->NoNearestColor, IsChecked(Dithered));
    // With every box cleared the board would show nothing, so two layers are turned on and a
    // change is reported without comparing.
    if (anyChecked) return changed;
    SetLayerVisible(TopLayer, true);
    SetLayerVisible(MultiLayer, true);
    return true;
  }

 private:
  bool HasCheck(int layer) const { return HasControl(FirstCheck + layer); }

  template <class Wanted>
  void CheckWhere(Wanted wanted) {
    for (int layer = 1; layer <= displayLayerCount; ++layer)
      if (HasCheck(layer)) SetChecked(FirstCheck + layer, wanted(layer));
  }

  // Indexed by layer number from 1; element 0 is unused.
  std::array<Colour, displayLayerCount + 1> colours_;
};

// The current layer stays when it is visible, or when none is.
void LeaveHiddenLayer() {
  const int current = GetCurrentLayer();
  for (int step = 0; step < layerCount; ++step) {
    // Step 0 tests the current layer itself. From the last layer, step 1 gives layerCount %
    // layerCount + 1, which is 1.
    const int layer = (current - 1 + step) % layerCount + 1;
    if (!IsLayerVisible(layer)) continue;
    if (layer != current) ChangeCurrentLayer(layer);
    return;
  }
}

}  // namespace

void ShowLayerSetupDialog() {
  const bool crosshair = IsCrosshairShown();
  HideCrosshair();
  LayerDialog dialog;
  if (dialog.Run() == ButtonOk) {
    // Apply comes first because LeaveHiddenLayer looks at the new visibility, and the redraw comes
    // last so that it shows the final current layer.
    const bool changed = dialog.Apply();
    LeaveHiddenLayer();
    if (changed) SendCommand(redrawScreen);
  }
  if (crosshair) ShowCrosshair();
}

}  // namespace kdx
