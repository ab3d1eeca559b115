// output_options.cpp: the output settings that films, plots and prints share.
#include "output/commands/output_options.h"

#include <algorithm>
#include <utility>

#include "boarddb/board.h"
#include "boarddb/settings.h"
#include "common/messages.h"
#include "common/program_dialog.h"
#include "output/output_layers.h"

namespace kdx {

namespace {

// Edits the output settings through one main dialog and two that open from it, for drill layers
// and for mirrored layers. They share the loops over layer codes: a code's box has the id
// firstLayerBox + code, so code 5 is control 105, and codes without a box in a dialog are passed
// over. An empty set of plot layers means all that are used, and ShowOutputOptionsDialog turns it
// into real layers for the boxes and back afterwards.
constexpr int firstLayerBox = 100;  // the box of a code stands behind it
constexpr int allOffButton = 301, allOnButton = 302, usedOnButton = 303, flipButton = 310, drillButton = 320;

class TLayerBoxesDialog : public TProgramDialog {
 public:
  TLayerBoxesDialog(std::string_view resource, OutputLayerSet& layers) : TProgramDialog(resource) {
    // Codes start at 1, so entry 0 of the set has no box.
    for (int code = 1; code <= outputLayerCodes; ++code)
      if (HasControl(firstLayerBox + code)) BindCheck(firstLayerBox + code, layers[code]);
  }
};

class TOutputLayerListDialog : public TLayerBoxesDialog {
 public:
  explicit TOutputLayerListDialog(std::string_view resource)
      : TLayerBoxesDialog(resource, GetOutputSettings().PlotLayers) {
    OnClick(allOffButton, [this] { Check({}); });
    OnClick(allOnButton, [this] {
      OutputLayerSet all;
      all.fill(true);
      Check(all);
    });
    OnClick(usedOnButton, [this] { Check(GetUsedOutputLayers()); });
  }

 private:
  // This changes the boxes and not the settings, so the three buttons have no effect on the stored
  // layers by themselves.
  void Check(const OutputLayerSet& layers) {
    for (int code = 1; code <= outputLayerCodes; ++code)
      if (HasControl(firstLayerBox + code)) SetChecked(firstLayerBox + code, layers[code]);
  }
};

class TOutputOptionsDialog : public TOutputLayerListDialog {
 public:
  TOutputOptionsDialog() : TOutputLayerListDialog("SETUP_OUTPUT") {}

 private:
  // To choose none would mean all that are used.
  bool Accept(int) override {
    bool any = false;
    // A code without a box here counts by its stored value. A choice made in the drill dialog
    // alone is therefore enough to accept.
    for (int code = 1; code <= outputLayerCodes; ++code)
      any |= HasControl(firstLayerBox + code) ? IsChecked(firstLayerBox + code) : GetOutputSettings().PlotLayers[code];
    if (!any) ShowStopMessage("No Layers Selected");
    return any;
  }
};

void ShowDrillOptions() {
  OutputSettings& settings = GetOutputSettings();
  TOutputLayerListDialog dialog("SETUP_DRILL");
  dialog.BindRadio({333, 332, 331}, settings.SymbolKind);
  // Guides may be 1 to 1000 mils, symbols 5 to 1000.
  dialog.BindLength(326, settings.DrillGuideSize, IsDisplayImperial(), Mil(1), Mil(1000));
  dialog.BindLength(327, settings.DrillDrawingSymbolSize, IsDisplayImperial(), Mil(5), Mil(1000));
  dialog.Run();
}

// One switch mirrors all drill guides, and one all drill drawings.
void ShowFlipLayers() {
  auto& flipped = GetOutputSettings().FlipLayers;
  TLayerBoxesDialog dialog("SETUP_FLIP", flipped);
  if (dialog.Run() == ButtonCancel) return;
  // The value of the first code in a range is copied over the whole range, whatever the others
  // held. The + 1 is there because fill stops before its end. Cancel returns earlier, so nothing
  // is spread then.
  for (const auto& [first, last] :
       {std::pair(firstDrillGuideCode, lastDrillGuideCode), std::pair(firstDrillDrawingCode, lastDrillDrawingCode)})
    std::fill(flipped.begin() + first, flipped.begin() + last + 1, flipped[first]);
}

}  // namespace

void ShowOutputOptionsDialog() {
  OutputSettings& settings = GetOutputSettings();
  // The copy is taken before the plot layers are filled in, so that this step alone doesn't count
  // as a change.
  const OutputSettings before = settings;
  settings.PlotLayers = GetPlottedLayers();
  TOutputOptionsDialog dialog;
  for (int layer = 1; layer <= 4; ++layer) dialog.BindCheck(400 + layer, settings.IncludeMechWithPlots[layer]);
  dialog.BindCheck(405, settings.IncludeUnconnectedPads);
  dialog.OnClick(drillButton, ShowDrillOptions);
  dialog.OnClick(flipButton, ShowFlipLayers);
  dialog.Run();
  // Who takes all that are used has those that come to be used later, too.
  const OutputLayerSet chosen = std::exchange(settings.PlotLayers, {});
  // If layers 1 and 16 are used and exactly these are checked, the set stays empty and follows the
  // board later on. If those two had been stored explicitly before, they are kept so, and opening
  // the dialog doesn't alter them.
  if (chosen == before.PlotLayers || chosen != GetPlottedLayers()) settings.PlotLayers = chosen;
  if (settings != before) MarkBoardModified();
}

}  // namespace kdx
