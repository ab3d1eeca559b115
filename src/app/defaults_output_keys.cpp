// defaults_output_keys.cpp: the keys for the outside router, printing, plotting and films.
#include "app/defaults_keys.h"
#include "boarddb/settings.h"
#include "common/file_names.h"
#include "common/options.h"
#include "common/units.h"
#include "output/aperture_files.h"
#include "output/aperture_table.h"
#include "output/plotter.h"
#include "shaperouter/do_commands.h"

namespace kdx {

namespace {

// The switch of a setback and its length.
template <auto on, auto length>
void Setback(DefaultsValues& v) {
  // The line holds the switch, then the length. The length isn't wrapped in OldMils, so it is
  // taken as it stands, without the mil conversion and the hold to the board that OneLength
  // brings.
  ShapeRouterSettings& settings = GetShapeRouterSettings();
  v.Line(settings.*on, settings.*length);
  if (!v.Reading()) return;
  // A length beyond the limits gets a fixed value, not the one it had before: Mil(2500) and
  // -Mil(2500) both become Mil(1000), while exactly Mil(2000) stays. The switch keeps what was
  // read.
  if (settings.*length > Mil(2000) || settings.*length < -Mil(2000)) settings.*length = Mil(1000);
}

// A setback and its switch share one line, and so do the seed via switch and its distance. The two
// tables of layer costs use indexes 1 to 16, so entry 0 is neither read nor written.
const DefaultsKey shapeRouterKeys[] = {
    {"[Shape_Based Bus Pass]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::BusPass>},
    {"[Shape_Based Seed Vias]",
     [](DefaultsValues& v) { v.Line(GetShapeRouterSettings().SeedVias, GetShapeRouterSettings().SeedViaDistance); }},
    {"[Shape_Based Route Passes]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::RoutePasses>},
    {"[Shape_Based Clean Passes]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::CleanPasses>},
    {"[Shape_Based Pin Setback]", Setback<&ShapeRouterSettings::PinSetbackOn, &ShapeRouterSettings::PinSetback>},
    {"[Shape_Based Slant Setback]", Setback<&ShapeRouterSettings::SlantSetbackOn, &ShapeRouterSettings::SlantSetback>},
    {"[Shape_Based Bend Setback]", Setback<&ShapeRouterSettings::BendSetbackOn, &ShapeRouterSettings::BendSetback>},
    {"[Shape_Based TJunction Setback]",
     Setback<&ShapeRouterSettings::TJunctionSetbackOn, &ShapeRouterSettings::TJunctionSetback>},
    {"[Shape_Based Quit When Done]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::QuitWhenDone>},
    {"[Shape_Based Wire Grid]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::WireGrid>},
    {"[Shape_Based Via Grid]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::ViaGrid>},
    {"[Shape_Based Layer Costs]", [](DefaultsValues& v) { v.Entries(GetShapeRouterSettings().LayerCosts, 1, 16); }},
    {"[Shape_Based Layer Wrong Way Costs]",
     [](DefaultsValues& v) { v.Entries(GetShapeRouterSettings().LayerWrongWayCosts, 1, 16); }},
    {"[Shape_Based Wrong Way Cost]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::WrongWayCost>},
    {"[Shape_Based Crossover Cost]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::CrossoverCost>},
    {"[Shape_Based Via Cost]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::ViaCost>},
    {"[Shape_Based Off Grid Cost]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::OffGridCost>},
    {"[Shape_Based Off Center Cost]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::OffCenterCost>},
    {"[Shape_Based Side Exit Cost]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::SideExitCost>},
    {"[Shape_Based Squeeze Cost]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::SqueezeCost>},
    {"[Shape_Based Bus Diagonal]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::BusDiagonal>},
    {"[Shape_Based Do Critic Pass]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::CriticPass>},
    {"[Shape_Based Do Miter Pass]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::MiterPass>},
    {"[Shape_Based Do Recorner Pass]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::RecornerPass>},
    {"[Shape_Based Fanout Pass]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::FanoutPass>},
    {"[Shape_Based Fanout Power Pins]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::FanoutPowerPins>},
    {"[Shape_Based Fanout Signal Pins]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::FanoutSignalPins>},
    {"[Shape_Based Fanout In]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::FanoutIn>},
    {"[Shape_Based Fanout Out]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::FanoutOut>},
    {"[Shape_Based Fanout Share Vias]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::FanoutShareVias>},
    {"[Shape_Based Fanout Share Pads]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::FanoutSharePads>},
    {"[Shape_Based Fanout Passes]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::FanoutPasses>},
    {"[Shape_Based Force Vias]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::ForceVias>},
    {"[Shape_Based Remove Conflicts]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::RemoveConflicts>},
    {"[Shape_Based Filter Passes]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::FilterPasses>},
    {"[Shape_Based Spread Pass]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::SpreadPass>},
    {"[Shape_Based Sort Method]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::SortMethod>},
    {"[Shape_Based Sort Direction]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::SortDirection>},
    {"[Shape_Based Use Advanced Do]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::UseAdvancedDo>},
    {"[Shape_Based Reorder Nets]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::ReorderNets>},
    {"[Shape_Based Protect PreRoutes]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::ProtectPreRoutes>},
    {"[Shape_Based Minimize Pins]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::MinimizePins>},
    {"[Shape_Based ADV10]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::Adv10>},
    {"[Shape_Based HYB10]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::Hyb10>},
    {"[Shape_Based DFM10]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::Dfm10>},
    {"[Shape_Based SP Name]", OneValue<GetShapeRouterSettings, &ShapeRouterSettings::RouterProgram>},
    {"[Shape_Based Advanced Do File]",
     [](DefaultsValues& v) {
       // A command list has no fixed number of lines, so Block hands the reader the rest of the
       // file and goes on where the reader leaves the span. The first argument is worked out
       // before Block runs, so the list is turned into lines on reading too, where they go unused.
       v.Block(WriteDoCommandList(DoCommandList),
               [](std::span<const std::string>& lines) { return ReadDoCommandList(lines, DoCommandList); });
     }},
};

// One line of three colour parts for each display layer. The member is a template argument, so the
// grey and the colour tables share this code under two keys.
template <auto colours>
void PrinterColours(DefaultsValues& v) {
  // Layers count from 1 and the last is displayLayerCount, so the arrays need a slot with that
  // index; slot 0 stays out of the file.
  for (int layer = 1; layer <= displayLayerCount; ++layer) {
    std::uint32_t colour = (GetPlotterSettings().*colours)[layer];
    // The low byte goes first: 0x00FF8040 gives 64, 128, 255. What stands above the low 24 bits is
    // dropped, and since the store below isn't tied to Reading(), writing drops it from the
    // setting too.
    v.Line(ColourParts{colour});
    (GetPlotterSettings().*colours)[layer] = static_cast<std::int32_t>(colour);
  }
}

// The layer is a template argument because DefaultsKey holds a plain function pointer, with no
// room for an index. Four instances serve the four keys.
template <int layer>
void MechanicalLayer(DefaultsValues& v) {
  v.Line(GetOutputSettings().IncludeMechWithPlots[layer]);
}

// The number in the key is also the index in SerialSettings, so ports run from 1 to 4 and slot 0
// isn't used here.
template <int port>
void SerialPort(DefaultsValues& v) {
  SerialPortSettings& settings = SerialSettings[port];
  // Each setting has a line of its own, so an unreadable number spoils only that setting. The
  // order in the braces is the file's order. All five are bytes, so the baud rate line holds a
  // code and not a rate like 9600.
  for (std::uint8_t* value :
       {&settings.Parity, &settings.DataBits, &settings.StopBits, &settings.BaudRate, &settings.Handshake})
    v.Line(*value);
}

// PlotLanguage appears twice, under [Plot Language] and again as the first line of [Plot Pens].
// The second can't be left out: the pen numbers would then be read one line too early.
const DefaultsKey printPlotKeys[] = {
    {"[COM1 Setup]", SerialPort<1>},
    {"[COM2 Setup]", SerialPort<2>},
    {"[COM3 Setup]", SerialPort<3>},
    {"[COM4 Setup]", SerialPort<4>},
    {"[Print Device]", [](DefaultsValues& v) { v.Text(GetPlotterSettings().PrinterDevice); }},
    {"[Print Driver]", [](DefaultsValues& v) { v.Text(GetPlotterSettings().PrinterDriver); }},
    {"[Print Output]", [](DefaultsValues& v) { v.Text(GetPlotterSettings().PrinterPort); }},
    {"[Print Show Holes]", OneValue<GetPlotterSettings, &PlotterSettings::PrintHoles>},
    {"[Print Scale to Fit]", OneValue<GetPlotterSettings, &PlotterSettings::PrintFitToPage>},
    {"[Print Printer Fonts]", OneValue<GetPlotterSettings, &PlotterSettings::PrintPrinterFonts>},
    {"[Print Software Arcs]", OneValue<GetPlotterSettings, &PlotterSettings::PrintSoftwareArcs>},
    {"[Print Batch Type]", OneValue<GetPlotterSettings, &PlotterSettings::PrintFinalLayout>},
    {"[Print Composite Type]", OneValue<GetPlotterSettings, &PlotterSettings::PrintMonochrome>},
    {"[Print Border]", OneLength<GetPlotterSettings, &PlotterSettings::PrintLayerSpacing>},
    {"[Print Scale]", [](DefaultsValues& v) { v.Line(Fixed{GetPlotterSettings().PrintScale}); }},
    {"[Print X&Y Correct]",
     [](DefaultsValues& v) {
       // X comes first. Each number is stored as soon as it is read, so a damaged Y leaves the new
       // X in place.
       v.Line(Fixed{GetPlotterSettings().PrintXCorrection}, Fixed{GetPlotterSettings().PrintYCorrection});
     }},
    {"[Primitive Plot Modes]",
     [](DefaultsValues& v) {
       // Six modes on one line without labels: moving one in this call would give the numbers in
       // existing files to other primitives.
       PlotterSettings& s = GetPlotterSettings();
       v.Line(s.ArcPlotMode, s.FillPlotMode, s.PadPlotMode, s.StringPlotMode, s.TrackPlotMode, s.ViaPlotMode);
     }},
    {"[Plot Pad Net Name]", OneValue<GetPlotterSettings, &PlotterSettings::PlotPadNetName>},
    {"[Plot Pad Name]", OneValue<GetPlotterSettings, &PlotterSettings::PlotPadName>},
    {"[Monochrome Printer Layers]", PrinterColours<&PlotterSettings::PrintGreyColours>},
    {"[Color Printer Layers]", PrinterColours<&PlotterSettings::PrintColours>},
    {"[Composite Printer Layer Settings]",
     [](DefaultsValues& v) { v.Entries(GetPlotterSettings().PrintLayerIncluded, 1, displayLayerCount); }},
    {"[Composite Plot Layer Settings]",
     [](DefaultsValues& v) { v.Entries(GetPlotterSettings().PlotLayerPens, 1, displayLayerCount); }},
    {"[Plot Scale]", [](DefaultsValues& v) { v.Line(Fixed{GetPlotterSettings().PlotScale}); }},
    {"[Plot X&Y Correct]",
     [](DefaultsValues& v) {
       v.Line(Fixed{GetPlotterSettings().PlotXCorrection}, Fixed{GetPlotterSettings().PlotYCorrection});
     }},
    {"[Plot X&Y Offset]",
     [](DefaultsValues& v) {
       // Both offsets are lengths, so a number from an old file is scaled by unitsPerMil, and each
       // is held to the board whatever the file's age.
       v.Line(OldMils{GetPlotterSettings().PlotXOffset}, OldMils{GetPlotterSettings().PlotYOffset});
     }},
    {"[Plot Show Holes]", OneValue<GetPlotterSettings, &PlotterSettings::PlotHoles>},
    {"[Plot Use Software Arcs]", OneValue<GetPlotterSettings, &PlotterSettings::PlotSoftwareArcs>},
    {"[Plot Wait Between Sheets]", OneValue<GetPlotterSettings, &PlotterSettings::PlotWaitBetweenSheets>},
    {"[Plot Output Port]", OneValue<GetPlotterSettings, &PlotterSettings::PlotPort>},
    {"[Plot Language]", OneValue<GetPlotterSettings, &PlotterSettings::PlotLanguage>},
    {"[Plot Pens]",
     [](DefaultsValues& v) {
       // The settings keep speed and thickness together for each pen, while the file has one run
       // of sixteen numbers. They are spread into a flat array and gathered again afterwards.
       PlotterSettings& s = GetPlotterSettings();
       v.Line(s.PlotLanguage);
       // Even places hold speeds and odd ones thicknesses, for pen i / 2 + 1: places 0 and 1
       // belong to pen 1, place 5 is the thickness of pen 3, place 15 that of pen 8.
       std::array<std::int32_t, 16> pens;
       for (int i = 0; i < 16; ++i)
         pens[i] = i % 2 ? s.PlotterPens[i / 2 + 1].PenThickness : s.PlotterPens[i / 2 + 1].PenSpeed;
       v.Entries(pens, 0, 15);
       // This runs on writing too, where it puts the same values back. The order in the braces,
       // speed before thickness, has to match the order of the pen's members.
       for (int i = 0; i < 16; i += 2) s.PlotterPens[i / 2 + 1] = {static_cast<std::int16_t>(pens[i]), pens[i + 1]};
     }},
    {"[Print Drill Guide Size]", OneLength<GetOutputSettings, &OutputSettings::DrillGuideSize>},
    {"[Print DrillDrawing Symbol Size]", OneLength<GetOutputSettings, &OutputSettings::DrillDrawingSymbolSize>},
    {"[Flip Layers 2.0]", [](DefaultsValues& v) { v.Entries(GetOutputSettings().FlipLayers, 1, outputLayerCodes); }},
    {"[Plot Layers 2.0]", [](DefaultsValues& v) { v.Entries(GetOutputSettings().PlotLayers, 1, outputLayerCodes); }},
    {"[Print Symbol Kind]", OneValue<GetOutputSettings, &OutputSettings::SymbolKind>},
    {"[Include Mech 1 With Plots]", MechanicalLayer<1>},
    {"[Include Mech 2 With Plots]", MechanicalLayer<2>},
    {"[Include Mech 3 With Plots]", MechanicalLayer<3>},
    {"[Include Mech 4 With Plots]", MechanicalLayer<4>},
    {"[Include Unconnected Pads]", OneValue<GetOutputSettings, &OutputSettings::IncludeUnconnectedPads>},
    {"[Vias In Solder Mask]", OneValue<GetOutputSettings, &OutputSettings::ViasInSolderMask>},
};

// Its apertures are there again at once.
void ApertureFile(DefaultsValues& v) {
  std::string& name = GetPhotoplotSettings().ApertureFileName;
  v.Text(name);
  if (!v.Reading()) return;
  // The table is emptied before it is known whether the new file exists, so apertures of an
  // earlier file don't stay behind under a new name. If the name's line was damaged, the old name
  // is still there and its file is loaded afresh.
  ClearApertureTable();
  // An empty name is not looked up. When no file is found the name is cleared to match the emptied
  // table, and the next write puts out an empty line.
  if (!name.empty() && LocateFile(name))
    LoadApertureFile(name);
  else
    name.clear();
}

// [Gerber Options] has an empty function: the key is in the list, but no value is read or written
// under it.
const DefaultsKey gerberKeys[] = {
    {"[Gerber Options]", [](DefaultsValues&) {}},
    {"[Gerber Vector Plot]", OneValue<GetPhotoplotSettings, &PhotoplotSettings::VectorPlot>},
    {"[Gerber Software Arcs]", OneValue<GetPhotoplotSettings, &PhotoplotSettings::SoftwareArcs>},
    {"[Gerber Centre On Film]", OneValue<GetPhotoplotSettings, &PhotoplotSettings::CentreOnFilm>},
    {"[Gerber Panelize]", OneValue<GetPhotoplotSettings, &PhotoplotSettings::Panelize>},
    {"[Gerber G54]", OneValue<GetPhotoplotSettings, &PhotoplotSettings::UseG54>},
    {"[Gerber Relief Shapes Allowed]", OneValue<GetPhotoplotSettings, &PhotoplotSettings::GenerateReliefApertures>},
    {"[Gerber Embedded Apertures]", OneValue<GetPhotoplotSettings, &PhotoplotSettings::EmbeddedApertures>},
    {"[Gerber Tolerances]",
     [](DefaultsValues& v) {
       v.Line(OldMils{GetPhotoplotSettings().TolerancePlus}, OldMils{GetPhotoplotSettings().ToleranceMinus});
     }},
    {"[Gerber Film Size]",
     [](DefaultsValues& v) {
       // X, then Y. In an old file 12000 means mils and is multiplied by unitsPerMil; otherwise it
       // is taken as board units.
       v.Line(OldMils{GetPhotoplotSettings().FilmSizeX}, OldMils{GetPhotoplotSettings().FilmSizeY});
     }},
    {"[Gerber Border]", OneLength<GetPhotoplotSettings, &PhotoplotSettings::FilmBorder>},
    {"[Gerber Format]",
     [](DefaultsValues& v) {
       // Only the decimals are a setting. The whole digits are written as 2, and on reading their
       // word has to be taken off the line to reach the second number: "2 4" sets GerberDecimals
       // to 4, and so does "3 4".
       int wholeDigits = 2;
       v.Line(wholeDigits, GetPhotoplotSettings().GerberDecimals);
     }},
    {"[Gerber Aperture File]", ApertureFile},
    {"[Gerber Maximum Generated Aperture]", OneValue<GetPhotoplotSettings, &PhotoplotSettings::LargestAperture>},
    {"[Gerber Pad Apertures Flash Only]", OneValue<GetPhotoplotSettings, &PhotoplotSettings::FlashPadShapes>},
};

}  // namespace

// These three return views of constant arrays with static life, so a caller may keep the span, and
// its length follows the rows.
std::span<const DefaultsKey> ListShapeRouterKeys() { return shapeRouterKeys; }
std::span<const DefaultsKey> ListPrintPlotKeys() { return printPlotKeys; }
std::span<const DefaultsKey> ListGerberKeys() { return gerberKeys; }

}  // namespace kdx
