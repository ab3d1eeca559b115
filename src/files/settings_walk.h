// settings_walk.h: the settings blocks in the order in which every board file holds them. Readers and writers of the
// text and the binary form are the `lines` that are led along.
#pragma once

#include <cstddef>

#include "boarddb/settings_blocks.h"

namespace kdx {

// Leads a reader or a writer through the settings of a board in one fixed order. WalkSettings
// calls one walk for each block, and these pass the fields themselves to `lines`, so a reader can
// fill them and a writer can take them from the same code. The order of calls and arguments is the
// layout of the file: moving, adding or dropping one shifts what follows and breaks files already
// written. `lines` can be any type that has the members called here.
inline constexpr std::size_t settingsNameLength = 80;
inline constexpr std::size_t settingsNetNameLength = 255;

// A real that the text form writes with all its digits.
struct Floating {
  // A type of its own lets `lines` tell such a value from other doubles. It holds a reference, so
  // what is read through a temporary Floating still lands in the settings.
  double& value;
};

// Two flags in the place of one, a byte for each. Readers that know only the first take the low byte.
struct TwoFlags {
  bool& first;
  bool& second;
  // The shift binds tighter than the or: first alone gives 1, second alone 256, both 257.
  int Value() const { return first | second << 8; }
  // Undoes Value: 257 sets both flags, 256 only the second. Any bit in a byte sets its flag, and a
  // plain 1 leaves the second one off.
  void Set(int value) {
    first = value & 255;
    second = value >> 8 & 255;
  }
};

template <typename Lines>
void WalkOutput(Lines& lines, OutputSettings& s) {
  // The four mechanical layers are passed one by one because they stand amid other values of the
  // same line. Index 0 is not part of the file.
  lines.Line(s.DrillGuideSize, s.DrillDrawingSymbolSize, s.SymbolKind, s.IncludeMechWithPlots[1],
             s.IncludeMechWithPlots[2], s.IncludeMechWithPlots[3], s.IncludeMechWithPlots[4], s.IncludeUnconnectedPads,
             s.ViasInSolderMask);
  // Entries takes the first and the last index, both included, as the split of CostFactors further
  // down shows.
  lines.Entries(s.FlipLayers, 1, outputLayerCodes);
  lines.Entries(s.PlotLayers, 1, outputLayerCodes);
}

template <typename Lines>
void WalkPlotter(Lines& lines, PlotterSettings& s) {
  lines.Text(s.PrinterDevice, settingsNameLength);
  lines.Text(s.PrinterDriver, settingsNameLength);
  lines.Text(s.PrinterPort, settingsNameLength);
  lines.Line(s.PrintHoles, s.PrintFitToPage, s.PrintPrinterFonts, s.PrintSoftwareArcs, s.PrintFinalLayout,
             s.PrintMonochrome, s.PrintLayerSpacing, s.PrintScale, s.PrintXCorrection, s.PrintYCorrection);
  lines.Line(s.ArcPlotMode, s.FillPlotMode, s.PadPlotMode, s.StringPlotMode, s.TrackPlotMode, s.ViaPlotMode,
             s.PlotPadNetName, s.PlotPadName);
  // All greys come before the first colour, so the two loops can't be joined into one without
  // changing the order in the file.
  for (int layer = 1; layer <= 42; ++layer) lines.Colour(s.PrintGreyColours[layer]);
  for (int layer = 1; layer <= 42; ++layer) lines.Colour(s.PrintColours[layer]);
  lines.Entries(s.PrintLayerIncluded, 1, 42);
  lines.Entries(s.PlotLayerPens, 1, 42);
  lines.Line(s.PlotScale, s.PlotXCorrection, s.PlotYCorrection, s.PlotXOffset, s.PlotYOffset, s.PlotHoles,
             s.PlotSoftwareArcs, s.PlotWaitBetweenSheets, s.PlotPort, s.PlotLanguage);
  // Gets the whole block, so which pen fields are held, and how, is up to `lines`.
  lines.Pens(s);
}

template <typename Lines>
void WalkPhotoplot(Lines& lines, PhotoplotSettings& s) {
  // Panelize and CentreOnFilm share the third place. Passing them as two arguments would move all
  // later values of the line by one.
  lines.Line(s.VectorPlot, s.SoftwareArcs, TwoFlags{s.Panelize, s.CentreOnFilm}, s.UseG54, s.GenerateReliefApertures,
             s.EmbeddedApertures, s.TolerancePlus, s.ToleranceMinus, s.FilmSizeX, s.FilmSizeY, s.FilmBorder,
             s.GerberDecimals, s.GerberScale, s.LargestAperture, s.FlashPadShapes);
  lines.Text(s.ApertureFileName, settingsNameLength);
}

template <typename Lines>
void WalkRouter(Lines& lines, RouterSettings& s) {
  lines.Line(s.TrackWidth, s.ViaSize, s.ViaHole, s.ArcRadius, s.FixedRadius, s.UseArcs, s.MazePasses, s.SmoothingPasses,
             s.RouteGrid);
  // Spaced is a separate call from Line, so the two forms may differ in `lines`; don't merge these
  // values into a neighbouring Line.
  lines.Spaced(s.PassPreRoute, s.PassSmd, s.PassMemory, s.PassLineProbe, s.PassMaze, s.PassSmoothing, s.PassMitre,
               s.AddArcs, s.PassSmdFanout);
  lines.Entries(s.LayerDirection, 1, 16);
  lines.Line(s.BlindBuriedVias, s.AnyAngleSmoothing, s.HuggingBefore, s.HuggingAfter, s.ViaType);
  lines.RouterFiles(s);
}

template <typename Lines>
void WalkPlacement(Lines& lines, PlacementSettings& s) {
  lines.Line(s.PlacementGrid, s.LargeComponentClearance, s.SmallComponentClearance, s.RotateComponents, s.UseLayerSwap,
             s.GlobalPlacement, s.GroupComponents);
  // Net names have the longer limit of 255, where device and file names have 80.
  lines.Text(s.BypassNet1, settingsNetNameLength);
  lines.Text(s.BypassNet2, settingsNetNameLength);
}

template <typename Lines>
void WalkDesignRules(Lines& lines, DesignRuleSettings& s) {
  lines.Line(s.ArcClearance, s.FillClearance, s.PadClearance, s.TrackClearance, s.TextClearance, s.ViaClearance);
  lines.Line(s.WriteReport, s.MarkComponentClearanceErrors, s.MissingComponentErrors, s.ExtraUnnamedPinErrors,
             s.MissingPinErrors, s.ExtraPinErrors, s.SplitNetErrors, s.ClearanceErrors, s.ExtraNetErrors,
             s.ExtraComponentErrors, s.ComponentPatternErrors, s.ComponentClearances, s.SplitNetDetails,
             s.ComponentValueErrors);
}

template <typename Lines>
void WalkPolygonPour(Lines& lines, PolygonPourSettings& s) {
  lines.Line(s.GridSize, s.TrackWidth, s.Layer, s.NetIndex, s.HatchHorizontal, s.HatchVertical, s.RemoveDeadCopper,
             s.ConnectToNet, s.SurroundWithOctagons, s.HatchAsFills, s.PourOverSameNet);
}

template <typename Lines>
void WalkShapeRouter(Lines& lines, ShapeRouterSettings& s) {
  // The setbacks come first and then their switches in the same order, so that the second switch
  // belongs to the second setback. A new setback has to go into both calls at the same position.
  lines.Spaced(s.PinSetback, s.SlantSetback, s.BendSetback, s.TJunctionSetback);
  lines.Spaced(s.PinSetbackOn, s.SlantSetbackOn, s.BendSetbackOn, s.TJunctionSetbackOn);
  // The two grids are wrapped in Floating to keep their digits in the text form; a bare double
  // would be handled like the other numbers.
  lines.Line(s.BusPass, s.BusDiagonal, s.QuitWhenDone, Floating{s.WireGrid}, Floating{s.ViaGrid}, s.SeedVias,
             s.RemoveConflicts, s.UseAdvancedDo, s.ReorderNets, s.ProtectPreRoutes, s.SeedViaDistance, s.RoutePasses,
             s.CleanPasses, s.FilterPasses);
  lines.Entries(s.LayerCosts, 1, 16);
  lines.Entries(s.LayerWrongWayCosts, 1, 16);
  lines.Line(s.WrongWayCost, s.CrossoverCost, s.ViaCost, s.OffGridCost, s.OffCenterCost, s.SideExitCost, s.SqueezeCost);
  // The 39 factors are spread over three calls: 0 to 15, 16 to 31, and 32 to 38 at the head of the
  // next line, where other settings follow them.
  lines.Entries(s.CostFactors, 0, 15);
  lines.Entries(s.CostFactors, 16, 31);
  // Has to be a reference: with a copy, a reader would fill the copy and the last seven factors
  // would be lost.
  auto& f = s.CostFactors;
  lines.Line(f[32], f[33], f[34], f[35], f[36], f[37], f[38], s.CriticPass, s.MiterPass, s.RecornerPass, s.FanoutPass,
             s.FanoutPowerPins, s.FanoutSignalPins, s.FanoutIn, s.FanoutOut, s.FanoutShareVias, s.FanoutSharePads,
             s.FanoutPasses, s.ForceVias, s.SpreadPass, s.SortMethod, s.SortDirection, s.Adv10, s.Dfm10, s.Hyb10,
             s.RouterProgram, s.MinimizePins);
}

// The walks pass no name or length for a block, so the place of each one follows from those before
// it. A new block inserted between two others would move all the later ones.
template <typename Lines>
void WalkSettings(Lines& lines, SettingsBlocks& blocks) {
  WalkOutput(lines, blocks.Output);
  WalkPlotter(lines, blocks.Plotter);
  WalkPhotoplot(lines, blocks.Photoplot);
  WalkRouter(lines, blocks.Router);
  WalkPlacement(lines, blocks.Placement);
  WalkDesignRules(lines, blocks.DesignRules);
  WalkPolygonPour(lines, blocks.PolygonPour);
  WalkShapeRouter(lines, blocks.ShapeRouter);
}

}  // namespace kdx
