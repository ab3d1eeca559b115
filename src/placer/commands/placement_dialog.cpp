// placement_dialog.cpp: the settings of automatic placement.
#include "placer/commands/placement_dialog.h"

#include <algorithm>

#include "boarddb/board.h"
#include "boarddb/settings.h"
#include "common/commands.h"
#include "common/program_dialog.h"

namespace kdx {

namespace {

constexpr int autoPlace = 285;

class TAutoPlaceDialog : public TProgramDialog {
 public:
  explicit TAutoPlaceDialog(PlacementSettings& settings) : TProgramDialog("SETUP_AUTOPLACE") {
    const bool inMil = IsDisplayImperial();
    BindLength(101, settings.PlacementGrid, inMil);
    BindLength(103, settings.LargeComponentClearance, inMil);
    BindLength(104, settings.SmallComponentClearance, inMil);
    BindText(601, settings.BypassNet1);
    BindText(602, settings.BypassNet2);
    BindCheck(301, settings.GroupComponents);
    BindCheck(204, settings.RotateComponents);
    BindRadio({302, 303}, settings.GlobalPlacement);
  }
};

}  // namespace

void RunSetupAutoplaceDialog() {
  PlacementSettings& settings = GetPlacementSettings();
  const PlacementSettings before = settings;
  if (TAutoPlaceDialog(settings).Run() == ButtonCancel) return;
  settings.PlacementGrid = std::clamp(settings.PlacementGrid, Mil(1), Mil(1000));
  if (settings != before) MarkBoardModified();
  PostCommand(autoPlace);
}

}  // namespace kdx
