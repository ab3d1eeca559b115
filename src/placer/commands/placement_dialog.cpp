// placement_dialog.cpp: the settings of automatic placement.
#include "placer/commands/placement_dialog.h"

#include <sstream>
#include <string>
#include <utility>

#include "boarddb/board.h"
#include "boarddb/lookups.h"
#include "boarddb/settings.h"
#include "common/commands.h"
#include "common/program_dialog.h"
#include "placer/free_positions.h"

namespace kdx {

namespace {

// Lets the user edit the placement settings of the board in place, through controls bound to
// references, and then posts the command that starts the placement. A copy taken before the dialog
// opens tells afterwards whether the board has to be marked as modified.
constexpr int autoPlace = 285;

class TAutoPlaceDialog : public TProgramDialog {
 public:
  explicit TAutoPlaceDialog(PlacementSettings& settings)
      : TProgramDialog("SETUP_AUTOPLACE"), supplyNets_{{601, settings.BypassNet1}, {602, settings.BypassNet2}} {
    const bool inMil = IsDisplayImperial();
    BindLength(101, settings.PlacementGrid, inMil, Mil(1), Mil(1000));
    BindLength(103, settings.LargeComponentClearance, inMil, LeastPlacementClearance(), Mil(1000));
    BindLength(104, settings.SmallComponentClearance, inMil, LeastPlacementClearance(), Mil(1000));
    for (const auto& [id, names] : supplyNets_) BindText(id, names);
    BindCheck(301, settings.GroupComponents);
    BindCheck(204, settings.RotateComponents);
    BindRadio({302, 303}, settings.GlobalPlacement);
  }

 private:
  // Names that stood there before may be those of another board.
  bool Accept(int) override {
    for (const auto& [id, names] : supplyNets_) {
      std::istringstream typed(GetText(id));
      // Text that still equals the setting passes unchecked; only a changed list has its names
      // looked up, one by one between blanks, and the first unknown one keeps the dialog open.
      if (typed.str() == names) continue;
      for (std::string name; typed >> name;)
        if (!FindNetInAnyCase(name)) return Refuse(id, "No net " + name);
    }
    return true;
  }

  const std::pair<int, std::string&> supplyNets_[2];
};

}  // namespace

void RunSetupAutoplaceDialog() {
  PlacementSettings& settings = GetPlacementSettings();
  const PlacementSettings before = settings;
  if (TAutoPlaceDialog(settings).Run() == ButtonCancel) return;
  // Confirming without a change leaves the board unmarked, yet the placement is started all the
  // same.
  if (settings != before) MarkBoardModified();
  PostCommand(autoPlace);
}

}  // namespace kdx
