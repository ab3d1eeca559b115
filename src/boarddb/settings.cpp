// settings.cpp: the default settings blocks, and the legal range of every choice in them.
#include "boarddb/settings.h"

#include <algorithm>
#include <cmath>

#include "boarddb/board.h"

namespace kdx {
namespace {

// Finds the settings blocks in force and brings values that are out of range back into it. Every
// getter goes through `GetSettingsBlocks`, which looks at `CurrentBoard` on each call: a reference
// from it belongs to the board current at that moment, or to `defaultBlocks` if there was none,
// and does not follow a later change of board. `CheckSettingsBlocks` edits those same blocks in
// place, one `Check` overload per block type, and takes most replacements from `factory`.
SettingsBlocks defaultBlocks;

// Filled by the member initialisers alone and const, so it stays a sound source of replacements
// whatever is done to `defaultBlocks`.
const SettingsBlocks factory;

// Both limits are legal values. One outside is replaced, not moved to the nearest limit: a
// `PlotPort` of 9 becomes 0, not 4. `value` and `otherwise` must have the same type, or `Value`
// cannot be deduced.
template <typename Value>
void Hold(Value& value, int first, int last, Value otherwise) {
  if (value < first || value > last) value = otherwise;
}

void HoldGrid(double& grid) {
  // A NaN compares false with everything, so the size test alone would let it through. 10 units
  // are 0.001 mil.
  if (!std::isfinite(grid) || grid < 10) grid = 10;
}

void HoldFinite(double& value, double otherwise) {
  if (!std::isfinite(value)) value = otherwise;
}

void Check(PhotoplotSettings& settings) {
  Hold(settings.GerberDecimals, 3, 5, factory.Photoplot.GerberDecimals);
  // Derived after the decimals were held, since the last branch takes everything but 3 and 4 for
  // 5. With 4 decimals the scale is 10; whatever the blocks held before is overwritten.
  settings.GerberScale = settings.GerberDecimals == 3 ? 1 : settings.GerberDecimals == 4 ? 10 : 100;
}

void Check(PlotterSettings& settings) {
  // The same member pointer picks the setting and its factory value, so the two cannot get out of
  // step.
  for (std::uint8_t PlotterSettings::*mode :
       {&PlotterSettings::FillPlotMode, &PlotterSettings::TrackPlotMode, &PlotterSettings::PadPlotMode,
        &PlotterSettings::ViaPlotMode, &PlotterSettings::StringPlotMode, &PlotterSettings::ArcPlotMode})
    Hold(settings.*mode, 0, 2, factory.Plotter.*mode);
  for (std::uint8_t PlotterSettings::*choice :
       {&PlotterSettings::PrintFinalLayout, &PlotterSettings::PrintMonochrome, &PlotterSettings::PlotLanguage})
    Hold(settings.*choice, 0, 1, factory.Plotter.*choice);
  Hold(settings.PlotPort, 0, 4, factory.Plotter.PlotPort);
  for (double PlotterSettings::*factor :
       {&PlotterSettings::PrintScale, &PlotterSettings::PrintXCorrection, &PlotterSettings::PrintYCorrection,
        &PlotterSettings::PlotScale, &PlotterSettings::PlotXCorrection, &PlotterSettings::PlotYCorrection})
    HoldFinite(settings.*factor, factory.Plotter.*factor);
  // A bad pen becomes 0, which leaves the layer unplotted, and not the factory's pen 1. The
  // literal needs its type to match the table's entries.
  for (int layer = 1; layer <= 42; ++layer) Hold(settings.PlotLayerPens[layer], 0, 8, std::int16_t{0});
}

void Check(DesignRuleSettings& settings) {
  for (Length DesignRuleSettings::*clearance :
       {&DesignRuleSettings::ArcClearance, &DesignRuleSettings::FillClearance, &DesignRuleSettings::PadClearance,
        &DesignRuleSettings::TrackClearance, &DesignRuleSettings::TextClearance, &DesignRuleSettings::ViaClearance})
    settings.*clearance = std::clamp(settings.*clearance, 0, Mil(1000));  // as where they are entered
}

void Check(PolygonPourSettings& settings) {
  constexpr Length most = Mil(9999);  // as in polygons
  Hold(settings.GridSize, 1, most, factory.PolygonPour.GridSize);
  Hold(settings.TrackWidth, 1, most, factory.PolygonPour.TrackWidth);
  Hold(settings.Layer, 1, layerCount, factory.PolygonPour.Layer);
  // Only the lower end is checked, as the net list is not consulted here.
  if (settings.NetIndex < 0) settings.NetIndex = 0;
}

void Check(RouterSettings& settings) {
  HoldGrid(settings.RouteGrid);
  for (int layer = 1; layer <= BottomLayer; ++layer)
    Hold(settings.LayerDirection[layer], 0, 3, factory.Router.LayerDirection[layer]);
  for (std::uint8_t RouterSettings::*choice :
       {&RouterSettings::HuggingBefore, &RouterSettings::HuggingAfter, &RouterSettings::ViaType})
    Hold(settings.*choice, 0, 2, factory.Router.*choice);
}

void Check(ShapeRouterSettings& settings) {
  for (double ShapeRouterSettings::*grid : {&ShapeRouterSettings::WireGrid, &ShapeRouterSettings::ViaGrid})
    if (settings.*grid != 0) HoldGrid(settings.*grid);  // 0 is no grid
  for (double& factor : settings.CostFactors) HoldFinite(factor, 1);
  Hold(settings.SortMethod, 0, 3, factory.ShapeRouter.SortMethod);
  Hold(settings.SortDirection, 0, 1, factory.ShapeRouter.SortDirection);
  Hold(settings.RouterProgram, 0, 4, factory.ShapeRouter.RouterProgram);
}

}  // namespace

SettingsBlocks& GetSettingsBlocks() { return CurrentBoard ? CurrentBoard->Settings : defaultBlocks; }
OutputSettings& GetOutputSettings() { return GetSettingsBlocks().Output; }
PhotoplotSettings& GetPhotoplotSettings() { return GetSettingsBlocks().Photoplot; }
PlotterSettings& GetPlotterSettings() { return GetSettingsBlocks().Plotter; }
PlacementSettings& GetPlacementSettings() { return GetSettingsBlocks().Placement; }
DesignRuleSettings& GetDesignRuleSettings() { return GetSettingsBlocks().DesignRules; }
PolygonPourSettings& GetPolygonPourSettings() { return GetSettingsBlocks().PolygonPour; }
RouterSettings& GetRouterSettings() { return GetSettingsBlocks().Router; }
ShapeRouterSettings& GetShapeRouterSettings() { return GetSettingsBlocks().ShapeRouter; }

Length GetLargestClearance() {
  const DesignRuleSettings& rules = GetDesignRuleSettings();
  return std::max({rules.ArcClearance, rules.FillClearance, rules.PadClearance, rules.TrackClearance,
                   rules.TextClearance, rules.ViaClearance});
}

// Overwrites the blocks in place, so references to them stay valid. `PrintColours` turn to zeros
// as well, because `factory` holds no screen colours.
void SetDefaultSettingsValues() { GetSettingsBlocks() = factory; }

void CheckSettingsBlocks() {
  SettingsBlocks& blocks = GetSettingsBlocks();
  Hold(blocks.Output.SymbolKind, 0, 2, factory.Output.SymbolKind);
  Check(blocks.Photoplot);
  Check(blocks.Plotter);
  // This grid is an integer: it cannot be a NaN, nor bind to the `double&` of `HoldGrid`.
  if (blocks.Placement.PlacementGrid < 10) blocks.Placement.PlacementGrid = 10;
  Check(blocks.DesignRules);
  Check(blocks.PolygonPour);
  Check(blocks.Router);
  Check(blocks.ShapeRouter);
}

}  // namespace kdx
