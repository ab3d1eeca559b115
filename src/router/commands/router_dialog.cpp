// router_dialog.cpp: the settings of the autorouter.
#include "router/commands/router_dialog.h"

#include <cmath>

#include "boarddb/board.h"
#include "boarddb/settings.h"
#include "common/program_dialog.h"
#include "router/route_grid.h"

namespace kdx {

namespace {

// 8.333 mil stands for a third, and so do sixths; else the lines of the grid would drift apart.
double CompleteFraction(double grid) {
  // The whole mils are split off: 8.333 leaves 0.333, which lies within 0.01 of the first entry,
  // and comes back as 8.333333. A grid of 8.25 matches none of the three and is returned as it is.
  const double mils = grid / unitsPerMil, whole = std::trunc(mils);
  for (const auto& [typed, meant] : {std::pair(0.333, 0.333333), {0.666, 0.666666}, {0.166, 0.166666}})
    if (std::abs(mils - whole - typed) < 0.01) return (whole + meant) * unitsPerMil;
  return grid;
}

class TSetupRouterDialog : public TProgramDialog {
 public:
  explicit TSetupRouterDialog(RouterSettings& settings) : TProgramDialog("SETUP_ROUTER") {
    const bool inMil = IsDisplayImperial();
    Bind([=, this, &settings] { SetRealLengthEditValue(*this, 407, settings.RouteGrid, inMil); },
         [=, this, &settings] {
           // Only an entry whose own unit is mil is completed, whatever unit the dialog shows.
           // UsableRouteGrid has the last word on the value that is stored.
           const RealLengthEntry grid = GetRealLengthEditValue(*this, 407, settings.RouteGrid, inMil);
           settings.RouteGrid = UsableRouteGrid(grid.unitIsMil ? CompleteFraction(grid.value) : grid.value);
         });
    LimitLength(407, inMil, finestRouteGrid, coarsestRouteGrid);
    BindLength(408, settings.TrackWidth, inMil, 10, Mil(1000));
    BindLength(409, settings.ViaSize, inMil, 20, Mil(5000));
    BindLength(410, settings.ViaHole, inMil, 0, Mil(1000));
    BindLength(411, settings.ArcRadius, inMil, 0, Mil(9999));
    for (int layer = TopLayer; layer <= BottomLayer; ++layer) BindChoice(100 + layer, settings.LayerDirection[layer]);
    BindPasses(settings);
    BindChoice(120, settings.HuggingBefore);
    BindChoice(121, settings.HuggingAfter);
    BindChoice(122, settings.ViaType);
    // Reads the setting, not the control, so it counts on the binding of 122 above having stored
    // its choice first.
    Bind([this] { ShowViaType(); }, [&settings] { settings.BlindBuriedVias = settings.ViaType == 1; });
    // Only mirrors the choice in 122; the user can't tick it.
    SetEnabled(420, false);
    OnChange(122, [this] { ShowViaType(); });
    OnClick(3, [] {
      // While nothing has set the pointer it is null, and the button does nothing.
      if (runShapeRouterDialog) runShapeRouterDialog();
    });
  }

 private:
  void ShowViaType() { SetChecked(420, GetChoice(122) == 1); }

  void BindPasses(RouterSettings& settings) {
    BindCheck(201, settings.PassPreRoute);
    BindCheck(202, settings.PassSmd);
    BindCheck(203, settings.PassMemory);
    BindCheck(204, settings.PassLineProbe);
    BindCheck(205, settings.PassMaze);
    BindCheck(206, settings.PassSmoothing);
    BindCheck(207, settings.PassMitre);
    BindCheck(208, settings.AddArcs);
    BindCheck(209, settings.PassSmdFanout);
    BindCheck(210, settings.AnyAngleSmoothing);
    BindCheck(211, settings.FixedRadius);
    BindCheck(212, settings.UseArcs);
    BindInt(302, settings.MazePasses, 0, 32767);
    BindInt(303, settings.SmoothingPasses, 0, 32767);
  }
};

}  // namespace

void (*runShapeRouterDialog)() = nullptr;

void RunSetupRouterDialog() {
  RouterSettings& settings = GetRouterSettings();
  // The dialog works on the live settings, so only this copy can tell whether anything changed and
  // which layers got another direction.
  const RouterSettings before = settings;
  if (TSetupRouterDialog(settings).Run() == ButtonCancel || settings == before) return;
  // Reached only when the dialog was confirmed and a value differs, so a plain OK doesn't mark the
  // board as modified.
  MarkBoardModified();
  for (int layer = TopLayer; layer <= BottomLayer; ++layer)  // where copper is to come
    if (settings.LayerDirection[layer] != before.LayerDirection[layer]) SetLayerVisible(layer, true);
}

}  // namespace kdx
