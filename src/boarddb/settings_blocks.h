// settings_blocks.h: the eight settings blocks that every board carries, with their factory values.
#pragma once

#include <array>
#include <cstdint>
#include <string>

namespace kdx {

// Lengths are database units; the digits before the separator are mils (20'0000 is 20 mil).
// A table with one entry per layer, output layer code or pen is indexed by that number, from 1 on.
// Texts are UTF-8 and hold at most 80 bytes of code page 936, net names 255.

inline constexpr int outputLayerCodes = 51;

struct OutputSettings {
  std::int32_t DrillGuideSize = 30'0000;
  std::int32_t DrillDrawingSymbolSize = 50'0000;
  std::uint8_t SymbolKind = 0;  // 0 graphic symbols, 1 the hole size as text, 2 letters
  bool ViasInSolderMask = true;
  std::array<bool, 5> IncludeMechWithPlots{};  // mechanical layers 1..4
  bool IncludeUnconnectedPads = true;
  std::array<bool, outputLayerCodes + 1> PlotLayers{};  // none: whatever the board uses (GetPlottedLayers)
  std::array<bool, outputLayerCodes + 1> FlipLayers{};

  bool operator==(const OutputSettings&) const = default;
};

struct PhotoplotSettings {
  bool VectorPlot = false;
  bool SoftwareArcs = true;
  bool CentreOnFilm = false;  // so that films and drill files lie upon each other
  bool EmbeddedApertures = false;
  bool Panelize = false;
  bool UseG54 = false;
  std::int32_t TolerancePlus = 50;
  std::int32_t ToleranceMinus = 50;
  std::int32_t FilmSizeX = 20000'0000;
  std::int32_t FilmSizeY = 16000'0000;
  std::int32_t FilmBorder = 1000'0000;
  std::string ApertureFileName;
  std::int32_t LargestAperture = 250'0000;
  bool GenerateReliefApertures = true;
  bool FlashPadShapes = true;
  std::int16_t GerberScale = 100;   // 10 to the power GerberDecimals - 3
  std::int16_t GerberDecimals = 5;  // 3, 4 or 5

  bool operator==(const PhotoplotSettings&) const = default;
};

struct PlotterPen {
  std::int16_t PenSpeed = 3;
  std::int32_t PenThickness = 13'0000;  // 0 or less: the pen is not there

  bool operator==(const PlotterPen&) const = default;
};

using LayerColours = std::array<std::int32_t, 43>;  // 0x00BBGGRR of display layers 1..42

// Greys from dark to light, with fixed values for the layers that stand out on paper.
constexpr LayerColours FactoryGreyColours() {
  LayerColours colours{};
  for (int layer = 1; layer <= 42; ++layer) colours[layer] = (layer - 1) * 6 * 0x010101;
  colours[1] = 32 * 0x010101;
  colours[16] = 64 * 0x010101;
  colours[17] = 192 * 0x010101;
  colours[34] = 0;
  colours[35] = 255 * 0x010101;
  return colours;
}

// One value for every display layer 1..42.
template <typename Value>
constexpr std::array<Value, 43> ForAllDisplayLayers(Value value) {
  std::array<Value, 43> values{};
  for (int layer = 1; layer <= 42; ++layer) values[layer] = value;
  return values;
}

struct PlotterSettings {
  std::string PrinterDevice;
  std::string PrinterDriver;
  std::string PrinterPort;
  bool PrintHoles = false;
  bool PrintFitToPage = false;
  bool PrintPrinterFonts = false;
  bool PrintSoftwareArcs = false;
  std::uint8_t PrintFinalLayout = 0;  // 0 every layer on its own sheets, 1 several layers per sheet
  std::uint8_t PrintMonochrome = 0;   // 0 colour or grey, 1 everything black
  std::int32_t PrintLayerSpacing = 1000'0000;
  double PrintScale = 1.0;
  double PrintXCorrection = 1.0;
  double PrintYCorrection = 1.0;
  LayerColours PrintGreyColours = FactoryGreyColours();
  LayerColours PrintColours{};  // start-up fills in the screen colours
  std::array<bool, 43> PrintLayerIncluded = ForAllDisplayLayers(true);
  std::array<std::int16_t, 43> PlotLayerPens = ForAllDisplayLayers<std::int16_t>(1);  // outside 1..8: not plotted
  std::uint8_t FillPlotMode = 0;  // the six modes: 0 final, 1 draft, 2 hidden
  std::uint8_t TrackPlotMode = 0;
  std::uint8_t PadPlotMode = 0;
  std::uint8_t ViaPlotMode = 0;
  std::uint8_t StringPlotMode = 0;
  std::uint8_t ArcPlotMode = 0;
  bool PlotPadNetName = true;
  bool PlotPadName = true;
  double PlotScale = 1.0;
  double PlotXCorrection = 1.0;
  double PlotYCorrection = 1.0;
  std::int32_t PlotXOffset = 0;
  std::int32_t PlotYOffset = 0;
  bool PlotHoles = false;
  bool PlotSoftwareArcs = false;
  bool PlotWaitBetweenSheets = false;
  std::uint8_t PlotPort = 0;      // 0..3 COM1..COM4, 4 a plot file
  std::uint8_t PlotLanguage = 0;  // 0 HPGL, 1 DMPL
  std::array<PlotterPen, 9> PlotterPens{};

  bool operator==(const PlotterSettings&) const = default;
};

struct PlacementSettings {
  std::int32_t PlacementGrid = 20'0000;
  std::int32_t LargeComponentClearance = 50'0000;  // more than 7 pads
  std::int32_t SmallComponentClearance = 20'0000;
  std::string BypassNet1;
  std::string BypassNet2;
  bool RotateComponents = true;
  bool UseLayerSwap = false;
  bool GlobalPlacement = true;  // the statistical placer instead of the cluster placer
  bool GroupComponents = true;

  bool operator==(const PlacementSettings&) const = default;
};

// Two things keep the sum of their clearances. That of new boards fits between leads half a millimetre apart, which
// leave 7.9 mil.
struct DesignRuleSettings {
  std::int32_t ArcClearance = 3'5000;
  std::int32_t FillClearance = 3'5000;
  std::int32_t PadClearance = 3'5000;
  std::int32_t TrackClearance = 3'5000;
  std::int32_t TextClearance = 3'5000;
  std::int32_t ViaClearance = 3'5000;
  bool WriteReport = true;
  bool MarkComponentClearanceErrors = true;
  bool MissingComponentErrors = true;
  bool ExtraUnnamedPinErrors = true;
  bool MissingPinErrors = true;
  bool ExtraPinErrors = true;
  bool SplitNetErrors = true;
  bool ClearanceErrors = true;
  bool ExtraNetErrors = true;
  bool ExtraComponentErrors = true;
  bool ComponentPatternErrors = true;
  bool ComponentClearances = true;
  bool SplitNetDetails = true;
  bool ComponentValueErrors = true;

  bool operator==(const DesignRuleSettings&) const = default;
};

struct PolygonPourSettings {
  std::int32_t GridSize = 20'0000;
  std::int32_t TrackWidth = 10'0000;
  std::int16_t Layer = 1;
  std::int32_t NetIndex = 0;  // position in the net list, from 1; 0 no net
  bool HatchHorizontal = true;
  bool HatchVertical = true;
  bool RemoveDeadCopper = true;
  bool ConnectToNet = true;
  bool SurroundWithOctagons = false;  // else with arcs
  bool HatchAsFills = false;          // else as tracks
  bool PourOverSameNet = true;

  bool operator==(const PolygonPourSettings&) const = default;
};

struct RouterSettings {
  std::int32_t TrackWidth = 10'0000;
  std::int32_t ViaSize = 50'0000;
  std::int32_t ViaHole = 28'0000;
  std::int32_t ArcRadius = 100'0000;
  bool FixedRadius = false;
  bool UseArcs = true;
  std::int16_t MazePasses = 5;
  std::int16_t SmoothingPasses = 5;
  double RouteGrid = 20'0000;
  bool PassPreRoute = false;
  bool PassSmd = false;
  bool PassMemory = true;
  bool PassLineProbe = false;
  bool PassMaze = true;
  bool PassSmoothing = false;
  bool PassMitre = false;
  bool AddArcs = false;
  bool PassSmdFanout = false;
  // Signal layers 1..16: 0 not routed, 1 horizontal, 2 vertical, 3 any direction.
  std::array<std::uint8_t, 17> LayerDirection = {0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 2};
  bool BlindBuriedVias = false;  // a via may span one layer pair
  bool AnyAngleSmoothing = false;
  std::uint8_t HuggingBefore = 0;  // before all is routed: 0 none, 1 hugging, 2 spreading
  std::uint8_t HuggingAfter = 0;
  std::uint8_t ViaType = 0;  // 0 through holes only, 1 blind and buried, 2 none
  std::string LogFileName = "KDX.LOG";
  std::string ResultsFileName = "KDX.PCB";

  bool operator==(const RouterSettings&) const = default;
};

using SignalLayerCosts = std::array<std::uint8_t, 17>;

struct ShapeRouterSettings {
  std::int32_t PinSetback = 1000'0000;
  std::int32_t SlantSetback = 1000'0000;
  std::int32_t BendSetback = 1000'0000;
  std::int32_t TJunctionSetback = 1000'0000;
  bool PinSetbackOn = true;
  bool SlantSetbackOn = true;
  bool BendSetbackOn = true;
  bool TJunctionSetbackOn = true;
  bool BusPass = true;
  bool BusDiagonal = false;
  bool QuitWhenDone = true;
  double WireGrid = 0;
  double ViaGrid = 0;
  bool SeedVias = false;
  bool RemoveConflicts = true;
  bool UseAdvancedDo = false;
  bool ReorderNets = true;
  bool ProtectPreRoutes = false;
  std::int32_t SeedViaDistance = 1000'0000;
  std::int16_t RoutePasses = 25;
  std::int16_t CleanPasses = 2;
  std::int16_t FilterPasses = 0;
  SignalLayerCosts LayerCosts = {0, 5, 5, 5, 5, 5, 5, 5, 5, 5, 5, 5, 5, 5, 5, 5, 5};
  SignalLayerCosts LayerWrongWayCosts = {0, 5, 5, 5, 5, 5, 5, 5, 5, 5, 5, 5, 5, 5, 5, 5, 5};
  std::uint8_t WrongWayCost = 5;
  std::uint8_t CrossoverCost = 5;
  std::uint8_t ViaCost = 5;
  std::uint8_t OffGridCost = 5;
  std::uint8_t OffCenterCost = 5;
  std::uint8_t SideExitCost = 5;
  std::uint8_t SqueezeCost = 5;
  // From 0: 16 factors per layer, 16 wrong-way factors per layer, 7 general ones.
  std::array<double, 39> CostFactors = {1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1,
                                        1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1};
  bool CriticPass = false;
  bool MiterPass = false;
  bool RecornerPass = false;
  bool FanoutPass = false;
  bool FanoutPowerPins = false;
  bool FanoutSignalPins = false;
  bool FanoutIn = false;
  bool FanoutOut = false;
  bool FanoutShareVias = false;
  bool FanoutSharePads = false;
  std::int16_t FanoutPasses = 1;
  bool ForceVias = false;
  bool SpreadPass = false;
  std::uint8_t SortMethod = 0;     // 0 smart, 1 random, 2 length, 3 area
  std::uint8_t SortDirection = 0;  // 0 up, 1 down
  bool Adv10 = true;
  bool Dfm10 = true;
  bool Hyb10 = true;
  std::int16_t RouterProgram = 4;  // 0 sp4p, 1 sp10, 2 sp20, 3 sp50, 4 spDOS
  bool MinimizePins = false;

  bool operator==(const ShapeRouterSettings&) const = default;
};

// One set of the eight blocks: each board holds one, and one serves while no board is open.
struct SettingsBlocks {
  OutputSettings Output;
  PhotoplotSettings Photoplot;
  PlotterSettings Plotter;
  PlacementSettings Placement;
  DesignRuleSettings DesignRules;
  PolygonPourSettings PolygonPour;
  RouterSettings Router;
  ShapeRouterSettings ShapeRouter;

  bool operator==(const SettingsBlocks&) const = default;
};

}  // namespace kdx
