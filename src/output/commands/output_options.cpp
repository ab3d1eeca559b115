// output_options.cpp: the output settings that films, plots and prints share.
#include "output/commands/output_options.h"

#include <algorithm>
#include <array>

#include "boarddb/board.h"
#include "boarddb/extents.h"
#include "boarddb/settings.h"
#include "common/program_dialog.h"
#include "output/output_layers.h"

namespace kdx {

namespace {

constexpr int firstLayerBox = 100;  // the box of a code stands behind it
constexpr int allOffButton = 301, allOnButton = 302, usedOnButton = 303, flipButton = 310, drillButton = 320;

// Whether the board has something for the layer, after SurveyLayerUse.
bool IsCodeUsed(int code) {
  if (IsDrillGuideCode(code)) return IsDrillPairUsed(code - firstDrillGuideCode);
  if (IsDrillDrawingCode(code)) return IsDrillPairUsed(code - firstDrillDrawingCode);
  return code < topPadMaster ? IsLayerUsed(OutputCodeToLayer(code)) : WasPadFound();
}

class TLayerBoxesDialog : public TProgramDialog {
 public:
  TLayerBoxesDialog(std::string_view resource, std::array<bool, outputLayerCodes + 1>& layers)
      : TProgramDialog(resource) {
    for (int code = 1; code <= outputLayerCodes; ++code)
      if (HasControl(firstLayerBox + code)) BindCheck(firstLayerBox + code, layers[code]);
  }
};

class TOutputLayerListDialog : public TLayerBoxesDialog {
 public:
  explicit TOutputLayerListDialog(std::string_view resource)
      : TLayerBoxesDialog(resource, GetOutputSettings().PlotLayers) {
    OnClick(allOffButton, [this] { CheckAll([](int) { return false; }); });
    OnClick(allOnButton, [this] { CheckAll([](int) { return true; }); });
    OnClick(usedOnButton, [this] {
      SurveyLayerUse();
      CheckAll(IsCodeUsed);
    });
  }

 private:
  void CheckAll(bool (*isOn)(int code)) {
    for (int code = 1; code <= outputLayerCodes; ++code)
      if (HasControl(firstLayerBox + code)) SetChecked(firstLayerBox + code, isOn(code));
  }
};

void ShowDrillOptions() {
  OutputSettings& settings = GetOutputSettings();
  TOutputLayerListDialog dialog("SETUP_DRILL");
  dialog.BindRadio({333, 332, 331}, settings.SymbolKind);
  dialog.BindLength(326, settings.DrillGuideSize, IsDisplayImperial());
  dialog.BindLength(327, settings.DrillDrawingSymbolSize, IsDisplayImperial());
  dialog.Run();
}

// One switch mirrors all drill guides, and one all drill drawings.
void ShowFlipLayers() {
  auto& flipped = GetOutputSettings().FlipLayers;
  TLayerBoxesDialog dialog("SETUP_FLIP", flipped);
  if (dialog.Run() == ButtonCancel) return;
  for (const auto& [first, last] :
       {std::pair(firstDrillGuideCode, lastDrillGuideCode), std::pair(firstDrillDrawingCode, lastDrillDrawingCode)})
    std::fill(flipped.begin() + first, flipped.begin() + last + 1, flipped[first]);
}

}  // namespace

void ShowOutputOptionsDialog() {
  OutputSettings& settings = GetOutputSettings();
  const OutputSettings before = settings;
  TOutputLayerListDialog dialog("SETUP_OUTPUT");
  for (int layer = 1; layer <= 4; ++layer) dialog.BindCheck(400 + layer, settings.IncludeMechWithPlots[layer]);
  dialog.BindCheck(405, settings.IncludeUnconnectedPads);
  dialog.OnClick(drillButton, ShowDrillOptions);
  dialog.OnClick(flipButton, ShowFlipLayers);
  dialog.Run();
  if (settings != before) MarkBoardModified();
}

}  // namespace kdx
