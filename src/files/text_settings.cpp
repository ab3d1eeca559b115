// text_settings.cpp: one list of the section's lines, walked by a writer and by a reader.
#include "files/text_settings.h"

#include <utility>

#include "boarddb/settings.h"
#include "files/text_fields.h"

namespace kdx {
namespace {

constexpr size_t NameLength = 80;
constexpr size_t NetNameLength = 255;

// A real written with all its digits.
struct Floating {
  double& value;
};

// Both walk the same lines: `Line` has blanks between its values, `Spaced` and `Entries` one behind each.
class SettingsWriter {
 public:
  explicit SettingsWriter(TextFile& file) : fields(file) {}

  template <typename... Values>
  void Line(const Values&... values) {
    fields.Line(Form(values)...);
  }

  template <typename... Values>
  void Spaced(const Values&... values) {
    (fields.Spaced(Form(values)), ...);
    fields.EndLine();
  }

  template <typename Table>
  void Entries(const Table& table, size_t first, size_t last) {
    for (size_t i = first; i <= last; ++i) fields.Spaced(Form(table[i]));
    fields.EndLine();
  }

  void Pens(const PlotterSettings& settings) {
    for (int pen = 1; pen <= 8; ++pen) {
      fields.Spaced(settings.PlotterPens[pen].PenSpeed);
      fields.Spaced(settings.PlotterPens[pen].PenThickness);
    }
    fields.EndLine();
  }

  void Text(const std::string& text, size_t) { fields.Text(text); }

  void Colour(std::int32_t colour) { Line(colour & 255, colour >> 8 & 255, colour >> 16 & 255); }

 private:
  static FloatingReal Form(const Floating& real) { return {real.value}; }
  static FixedReal Form(double real) { return {real, 5}; }
  template <typename Integer>
  requires std::is_integral_v<Integer>
  static Integer Form(Integer value) { return value; }

  FieldWriter fields;
};

class SettingsReader {
 public:
  explicit SettingsReader(TextFile& file) : fields(file) {}

  template <typename... Values>
  void Line(Values&&... values) {
    (Read(values), ...);
    fields.SkipLine();
  }

  template <typename... Values>
  void Spaced(Values&... values) {
    Line(values...);
  }

  template <typename Table>
  void Entries(Table& table, size_t first, size_t last) {
    for (size_t i = first; i <= last; ++i) Read(table[i]);
    fields.SkipLine();
  }

  void Pens(PlotterSettings& settings) {
    for (int pen = 1; pen <= 8; ++pen) {
      Read(settings.PlotterPens[pen].PenSpeed);
      Read(settings.PlotterPens[pen].PenThickness);
    }
    fields.SkipLine();
  }

  void Text(std::string& text, size_t length) { Store(text, fields.Text(length)); }

  void Colour(std::int32_t& colour) {
    std::uint8_t red = 0, green = 0, blue = 0;
    Line(red, green, blue);
    Store(colour, red | green << 8 | blue << 16);
  }

 private:
  // What was there before stays when the file has no more values.
  template <typename Value, typename Read>
  void Store(Value& value, Read&& read) {
    if (fields.Complete()) value = static_cast<Value>(std::forward<Read>(read));
  }

  void Read(double& value) { Store(value, fields.Real()); }
  void Read(Floating& real) { Store(real.value, fields.Real()); }
  void Read(bool& value) { Store(value, fields.Flag()); }
  template <typename Integer>
  requires std::is_integral_v<Integer>
  void Read(Integer& value) { Store(value, fields.Integer()); }

  FieldReader fields;
};

template <typename Lines>
void WalkOutput(Lines& lines, OutputSettings& s) {
  lines.Line(s.DrillGuideSize, s.DrillDrawingSymbolSize, s.SymbolKind, s.IncludeMechWithPlots[1],
             s.IncludeMechWithPlots[2], s.IncludeMechWithPlots[3], s.IncludeMechWithPlots[4], s.IncludeUnconnectedPads,
             s.ViasInSolderMask);
  lines.Entries(s.FlipLayers, 1, OutputLayerCodes);
  lines.Entries(s.PlotLayers, 1, OutputLayerCodes);
}

template <typename Lines>
void WalkPlotter(Lines& lines, PlotterSettings& s) {
  lines.Text(s.PrinterDevice, NameLength);
  lines.Text(s.PrinterDriver, NameLength);
  lines.Text(s.PrinterPort, NameLength);
  lines.Line(s.PrintHoles, s.PrintFitToPage, s.PrintPrinterFonts, s.PrintSoftwareArcs, s.PrintFinalLayout,
             s.PrintMonochrome, s.PrintLayerSpacing, s.PrintScale, s.PrintXCorrection, s.PrintYCorrection);
  lines.Line(s.ArcPlotMode, s.FillPlotMode, s.PadPlotMode, s.StringPlotMode, s.TrackPlotMode, s.ViaPlotMode,
             s.PlotPadNetName, s.PlotPadName);
  for (int layer = 1; layer <= 42; ++layer) lines.Colour(s.PrintGreyColours[layer]);
  for (int layer = 1; layer <= 42; ++layer) lines.Colour(s.PrintColours[layer]);
  lines.Entries(s.PrintLayerIncluded, 1, 42);
  lines.Entries(s.PlotLayerPens, 1, 42);
  lines.Line(s.PlotScale, s.PlotXCorrection, s.PlotYCorrection, s.PlotXOffset, s.PlotYOffset, s.PlotHoles,
             s.PlotSoftwareArcs, s.PlotWaitBetweenSheets, s.PlotPort, s.PlotLanguage);
  lines.Pens(s);
}

template <typename Lines>
void WalkPhotoplot(Lines& lines, PhotoplotSettings& s) {
  lines.Line(s.VectorPlot, s.SoftwareArcs, s.Panelize, s.UseG54, s.GenerateReliefApertures, s.EmbeddedApertures,
             s.TolerancePlus, s.ToleranceMinus, s.FilmSizeX, s.FilmSizeY, s.FilmBorder, s.GerberDecimals, s.GerberScale,
             s.LargestAperture, s.FlashPadShapes);
  lines.Text(s.ApertureFileName, NameLength);
}

template <typename Lines>
void WalkRouter(Lines& lines, RouterSettings& s) {
  lines.Line(s.TrackWidth, s.ViaSize, s.ViaHole, s.ArcRadius, s.FixedRadius, s.UseArcs, s.MazePasses, s.SmoothingPasses,
             s.RouteGrid);
  lines.Spaced(s.PassPreRoute, s.PassSmd, s.PassMemory, s.PassLineProbe, s.PassMaze, s.PassSmoothing, s.PassMitre,
               s.AddArcs, s.PassSmdFanout);
  lines.Entries(s.LayerDirection, 1, 16);
  lines.Line(s.BlindBuriedVias, s.AnyAngleSmoothing, s.HuggingBefore, s.HuggingAfter, s.ViaType);
  lines.Text(s.LogFileName, NameLength);
  lines.Text(s.ResultsFileName, NameLength);
}

template <typename Lines>
void WalkPlacement(Lines& lines, PlacementSettings& s) {
  lines.Line(s.PlacementGrid, s.LargeComponentClearance, s.SmallComponentClearance, s.RotateComponents, s.UseLayerSwap,
             s.GlobalPlacement, s.GroupComponents);
  lines.Text(s.BypassNet1, NetNameLength);
  lines.Text(s.BypassNet2, NetNameLength);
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
  lines.Spaced(s.PinSetback, s.SlantSetback, s.BendSetback, s.TJunctionSetback);
  lines.Spaced(s.PinSetbackOn, s.SlantSetbackOn, s.BendSetbackOn, s.TJunctionSetbackOn);
  lines.Line(s.BusPass, s.BusDiagonal, s.QuitWhenDone, Floating{s.WireGrid}, Floating{s.ViaGrid}, s.SeedVias,
             s.RemoveConflicts, s.UseAdvancedDo, s.ReorderNets, s.ProtectPreRoutes, s.SeedViaDistance, s.RoutePasses,
             s.CleanPasses, s.FilterPasses);
  lines.Entries(s.LayerCosts, 1, 16);
  lines.Entries(s.LayerWrongWayCosts, 1, 16);
  lines.Line(s.WrongWayCost, s.CrossoverCost, s.ViaCost, s.OffGridCost, s.OffCenterCost, s.SideExitCost, s.SqueezeCost);
  lines.Entries(s.CostFactors, 0, 15);
  lines.Entries(s.CostFactors, 16, 31);
  auto& f = s.CostFactors;
  lines.Line(f[32], f[33], f[34], f[35], f[36], f[37], f[38], s.CriticPass, s.MiterPass, s.RecornerPass, s.FanoutPass,
             s.FanoutPowerPins, s.FanoutSignalPins, s.FanoutIn, s.FanoutOut, s.FanoutShareVias, s.FanoutSharePads,
             s.FanoutPasses, s.ForceVias, s.SpreadPass, s.SortMethod, s.SortDirection, s.Adv10, s.Dfm10, s.Hyb10,
             s.RouterProgram, s.MinimizePins);
}

template <typename Lines>
void WalkSettings(Lines lines, SettingsBlocks& blocks) {
  WalkOutput(lines, blocks.Output);
  WalkPlotter(lines, blocks.Plotter);
  WalkPhotoplot(lines, blocks.Photoplot);
  WalkRouter(lines, blocks.Router);
  WalkPlacement(lines, blocks.Placement);
  WalkDesignRules(lines, blocks.DesignRules);
  WalkPolygonPour(lines, blocks.PolygonPour);
  WalkShapeRouter(lines, blocks.ShapeRouter);
}

}  // namespace

void WriteTextOptions(TextFile& file) {
  file.WriteLine("OPTIONS");
  WalkSettings(SettingsWriter(file), GetSettingsBlocks());
}

void ReadTextOptions(TextFile& file) { WalkSettings(SettingsReader(file), GetSettingsBlocks()); }

}  // namespace kdx
