// polygon_dialogs.cpp: the settings of copper pours.
#include "pour/commands/polygon_dialogs.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/layers.h"
#include "boarddb/lookups.h"
#include "boarddb/settings.h"
#include "boarddb/walks.h"
#include "common/commands.h"
#include "common/program_dialog.h"
#include "common/strings.h"
#include "view/layer_steps.h"

namespace kdx {

namespace {

// Lets the user edit the board's pour settings in one dialog with two variants, one for a polygon
// about to be poured and one that goes on to place a polygon. The controls are bound to a working
// copy, which EditPourSettings writes to the board only when the dialog was not cancelled and
// something differs. Both entry points number the nets first, because the settings and the net
// list refer to a net by its number.
constexpr int placePolygon = 229;

enum Control { LayerChoice = 301, NetChoice = 172, SplitPlane = 110, ConnectToNetBox = 103 };

class TPolygonSettingsDialog : public TProgramDialog {
 public:
  explicit TPolygonSettingsDialog(PolygonPourSettings& settings) : TProgramDialog("SETUP_BACKPLANE") {
    BindLength(407, settings.GridSize, IsDisplayImperial(), Mil(1), Mil(9999));  // no pour goes below these
    BindLength(408, settings.TrackWidth, IsDisplayImperial(), 10, Mil(9999));
    // The list counts from zero and layers from one, so entry 0 stands for layer 1;
    // ShowWhetherSplit adds the same 1.
    BindChoice(LayerChoice, settings.Layer, 1);
    BindCheck(104, settings.RemoveDeadCopper);
    BindRadio({106, 105}, settings.SurroundWithOctagons);
    BindRadio({108, 107}, settings.HatchAsFills);
    BindCheck(109, settings.PourOverSameNet);
    SetVisible(ConnectToNetBox, false);
    SetEnabled(SplitPlane, false);  // the layer says it

    std::vector<std::pair<std::string, int>> nets;  // with their numbers
    ForEachNet([&](Net* net) { nets.emplace_back(net->Name, net->Number); });
    std::ranges::sort(nets, {}, [](const auto& net) { return std::pair(UpperCase(net.first), net.second); });
    // Put in after sorting, so that entry 0 is always No Net, whatever the nets are called.
    nets.emplace(nets.begin(), "No Net", 0);
    Bind(
        [this, &settings, nets] {
          std::vector<std::string> names;
          for (const auto& [name, number] : nets) names.push_back(name);
          SetEntries(NetChoice, names);
          const auto chosen = std::ranges::find(nets, settings.NetIndex, &std::pair<std::string, int>::second);
          // A number that no net has shows as No Net: with NetIndex 7 gone from the list, entry 0
          // is shown, and reading it back sets NetIndex to 0.
          SetChoice(NetChoice, chosen == nets.end() ? 0 : int(chosen - nets.begin()));
          ShowWhetherSplit();
          SetChecked(101, settings.HatchVertical);
          SetChecked(102, settings.HatchHorizontal);
        },
        [this, &settings, nets] {
          // ConnectToNet follows the net only when another one is chosen; otherwise it keeps its
          // value.
          if (const int chosen = GetChoice(NetChoice); chosen >= 0 && nets[chosen].second != settings.NetIndex) {
            settings.NetIndex = nets[chosen].second;
            settings.ConnectToNet = settings.NetIndex != 0;
          }
          const bool split = IsChecked(SplitPlane);
          // A split plane gets neither hatch, whatever the two boxes say.
          settings.HatchVertical = IsChecked(101) && !split;
          settings.HatchHorizontal = IsChecked(102) && !split;
        });
    OnChange(LayerChoice, [this] { ShowWhetherSplit(); });
  }

 private:
  // On a plane every line takes copper away.
  void ShowWhetherSplit() { SetChecked(SplitPlane, IsPlaneLayer(GetChoice(LayerChoice) + 1)); }
};

class TPolygonPlaneDialog : public TPolygonSettingsDialog {
 public:
  explicit TPolygonPlaneDialog(PolygonPourSettings& settings) : TPolygonSettingsDialog(settings) {
    SetVisible(ConnectToNetBox, true);
    SetEnabled(ConnectToNetBox, false);  // choosing a net is enough
    Bind([this] { ShowWhetherConnected(); }, [] {});
    OnChange(NetChoice, [this] { ShowWhetherConnected(); });
  }

 private:
  void ShowWhetherConnected() { SetChecked(ConnectToNetBox, GetChoice(NetChoice) > 0); }
};

template <class SettingsDialog>
bool EditPourSettings(PolygonPourSettings settings) {
  if (SettingsDialog(settings).Run() == ButtonCancel) return false;
  if (PolygonPourSettings& stored = GetPolygonPourSettings(); settings != stored) {
    stored = settings;
    MarkBoardModified();
  }
  return true;
}

}  // namespace

bool RunPolygonSettingsDialog() {
  NumberNets();
  return EditPourSettings<TPolygonSettingsDialog>(GetPolygonPourSettings());
}

void RunPolygonPlaneDialog() {
  NumberNets();
  PolygonPourSettings settings = GetPolygonPourSettings();
  settings.Layer = GetCurrentLayer();
  if (!EditPourSettings<TPolygonPlaneDialog>(settings)) return;
  // Read from the board again: EditPourSettings took its own copy, so `settings` still holds the
  // layer from before the dialog.
  ChangeCurrentLayer(GetPolygonPourSettings().Layer);
  PostCommand(placePolygon);
}

}  // namespace kdx
