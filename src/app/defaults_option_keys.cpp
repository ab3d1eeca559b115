// defaults_option_keys.cpp: the keys for checks, placement and the user's options, and earlier spellings.
#include <algorithm>

#include "app/defaults_keys.h"
#include "app/setup_dialogs.h"
#include "boarddb/board.h"
#include "boarddb/settings.h"
#include "boarddb/templates.h"
#include "boarddb/walks.h"
#include "common/options.h"
#include "edit/setting_popups.h"
#include "files/board_check.h"
#include "files/pad_types.h"

namespace kdx {

namespace {

// Gives OneValue a block function for the options, of the same shape as GetRouterSettings. Options
// is followed only when a key is handled, so the table below can be built earlier, but it must
// point to a record by then.
OptionsRecord& TheOptions() { return *Options; }

// For text members, which fill a whole line and may be empty. The member is a template argument,
// so each instance is a plain function that fits the pointer in DefaultsKey.
template <auto field>
void OptionText(DefaultsValues& v) {
  v.Text((*Options).*field);
}

// A choice outside its range keeps what was there.
template <auto field>
void Choice(DefaultsValues& v, int first, int last) {
  // The file's value goes straight into the option, so the old one has to be saved before Line
  // runs. With CornerMode at 2 and limits 1 to 4, a 7 in the file is stored first and then put
  // back to 2, while a 4 stays.
  auto& choice = (*Options).*field;
  const int before = choice;
  v.Line(choice);
  if (v.Reading() && (choice < first || choice > last)) choice = before;
}

// Serves comments and designators alike: one line of seven values, whose order is the format. A
// bad value is given back singly, so a line with a fit height and font 7 changes the height and
// keeps the old font.
void Texts(DefaultsValues& v, ComponentTextDefaults& texts) {
  const ComponentTextDefaults before = texts;
  v.Line(texts.VerticalAlign, texts.HorizontalAlign, OldMils{texts.Height}, texts.Vertical, texts.OnCopperLayer,
         texts.Visible, texts.Font);
  if (!v.Reading()) return;
  const auto outside = [](int value, int first, int last) { return value < first || value > last; };
  // Height is compared after OldMils has turned it into board units, hence Mil(9999) and not 9999.
  // Zero and negative heights are refused. Vertical, OnCopperLayer and Visible have no check here.
  if (outside(texts.Height, 1, Mil(9999))) texts.Height = before.Height;
  if (outside(texts.VerticalAlign, 0, 2)) texts.VerticalAlign = before.VerticalAlign;
  if (outside(texts.HorizontalAlign, 0, 2)) texts.HorizontalAlign = before.HorizontalAlign;
  if (outside(texts.Font, 1, 3)) texts.Font = before.Font;
}

// A size that no board file can hold keeps what was there.
template <auto field, auto defaults, auto target>
void CurrentLength(DefaultsValues& v) {
  Length& value = (*Options).*field;
  const Length before = value;
  v.Line(OldMils{value});
  if (!v.Reading()) return;
  // The new size is tried in a copy of the default object, so a refused one never reaches the
  // default. The copy carries the other members too: the trial for a via hole sees the diameter
  // that the via default has at that moment.
  auto image = *defaults;
  image.*target = value;
  // A true result refuses the size, and the option gets its old value. The default takes the
  // option's value in either case, so the two agree after each read.
  if (HoldMemberToRange(image)) value = before;
  (*defaults).*target = value;
}

// One line holds the modes in the order of DisplayModes(): seven under [Display Mode 2], six under
// the earlier [Display Mode]. The numbers go through a copy, so that a bad one doesn't reach the
// live modes.
void TakeDisplayModes(DefaultsValues& v, bool withPolygons) {
  const std::array<int*, 7> modes = DisplayModes();
  std::array<int, 7> read;
  // Starting from the present modes gives Line something to write, and leaves a mode as it was
  // where its word is missing or damaged.
  for (int i = 0; i < 7; ++i) read[i] = *modes[i];
  if (withPolygons)
    v.Line(read[0], read[1], read[2], read[3], read[4], read[5], read[6]);
  else
    v.Line(read[0], read[1], read[2], read[3], read[4], read[5]);
  if (!v.Reading()) return;
  // The short form has no seventh value, so it follows the fifth. This comes before the range
  // check: a fifth value out of range leaves both modes as they were.
  if (!withPolygons) read[6] = read[4];
  for (int i = 0; i < 7; ++i)
    if (read[i] >= DisplayFinal && read[i] <= DisplayHidden) *modes[i] = read[i];
}

// Before the last output layer had a place of its own it followed the one before it.
void FiftyLayers(DefaultsValues& v, std::array<bool, outputLayerCodes + 1>& layers) {
  // Reads entry 1 up to the last but one and copies that one into the last; index 0 is not in the
  // file. The copy is made without asking Reading(), which suits only keys that are never written.
  v.Entries(layers, 1, outputLayerCodes - 1);
  layers[outputLayerCodes] = layers[outputLayerCodes - 1];
}

// Each function serves both directions: the same Line or Text call reads or writes, so the order
// of the values can't differ between them. A step that belongs to reading alone has to ask
// Reading(). The lambdas capture nothing, or they wouldn't convert to the function pointer.
const DefaultsKey optionKeys[] = {
    {"[DRC Report File]", OneValue<GetDesignRuleSettings, &DesignRuleSettings::WriteReport>},
    {"[DRC Error Markers]", OneValue<GetDesignRuleSettings, &DesignRuleSettings::MarkComponentClearanceErrors>},
    {"[DRC Missing Comp Errors]", OneValue<GetDesignRuleSettings, &DesignRuleSettings::MissingComponentErrors>},
    {"[DRC Extra UnNamed Pin Errors]", OneValue<GetDesignRuleSettings, &DesignRuleSettings::ExtraUnnamedPinErrors>},
    {"[DRC Missing Pin Errors]", OneValue<GetDesignRuleSettings, &DesignRuleSettings::MissingPinErrors>},
    {"[DRC Extra Pin Errors]", OneValue<GetDesignRuleSettings, &DesignRuleSettings::ExtraPinErrors>},
    {"[DRC Split Net Errors]", OneValue<GetDesignRuleSettings, &DesignRuleSettings::SplitNetErrors>},
    {"[DRC Clearance Errors]", OneValue<GetDesignRuleSettings, &DesignRuleSettings::ClearanceErrors>},
    {"[DRC Extra Net Errors]", OneValue<GetDesignRuleSettings, &DesignRuleSettings::ExtraNetErrors>},
    {"[DRC Extra Comp Errors]", OneValue<GetDesignRuleSettings, &DesignRuleSettings::ExtraComponentErrors>},
    {"[DRC Pattern Errors]", OneValue<GetDesignRuleSettings, &DesignRuleSettings::ComponentPatternErrors>},
    {"[DRC Value Errors]", OneValue<GetDesignRuleSettings, &DesignRuleSettings::ComponentValueErrors>},
    {"[DRC Split Net Details]", OneValue<GetDesignRuleSettings, &DesignRuleSettings::SplitNetDetails>},
    {"[DRC Component Clearances]", OneValue<GetDesignRuleSettings, &DesignRuleSettings::ComponentClearances>},
    {"[Route Via Kind]",
     [](DefaultsValues& v) {
       // ViaType decides BlindBuriedVias: 1 turns it on, another value turns it off. A write
       // leaves the switch alone.
       RouterSettings& router = GetRouterSettings();
       v.Line(router.ViaType);
       if (v.Reading()) router.BlindBuriedVias = router.ViaType == 1;
     }},
    {"[By-Pass Net 1]", [](DefaultsValues& v) { v.Text(GetPlacementSettings().BypassNet1); }},
    {"[By-Pass Net 2]", [](DefaultsValues& v) { v.Text(GetPlacementSettings().BypassNet2); }},
    {"[Place Use Rotation]", OneValue<GetPlacementSettings, &PlacementSettings::RotateComponents>},
    {"[Place Use Layer Swap]", OneValue<GetPlacementSettings, &PlacementSettings::UseLayerSwap>},
    {"[Place Use Setwell]", OneValue<GetPlacementSettings, &PlacementSettings::GlobalPlacement>},
    {"[Place Use Grouping]", OneValue<GetPlacementSettings, &PlacementSettings::GroupComponents>},
    {"[Place Shove Depth]",
     [](DefaultsValues& v) {
       // The clamp runs after Line, so it corrects what was read: 0 becomes 1 and 5000 becomes
       // 1000. On writing, the number goes out before it is clamped.
       v.Line(ShoveDepth);
       ShoveDepth = std::clamp(ShoveDepth, 1, 1000);
     }},
    {"[Place Grid]", OneLength<GetPlacementSettings, &PlacementSettings::PlacementGrid>},
    {"[Place Large Clear]", OneLength<GetPlacementSettings, &PlacementSettings::LargeComponentClearance>},
    {"[Place Small Clear]", OneLength<GetPlacementSettings, &PlacementSettings::SmallComponentClearance>},
    {"[Board Cursor Type]",
     [](DefaultsValues& v) { Choice<&OptionsRecord::CrosshairStyle>(v, CrosshairSmall, CrosshairDiagonal); }},
    {"[Pad Name]",
     [](DefaultsValues& v) {
       // The text is read into a copy, and the choice is left to SelectPadTypeByName. If the line
       // is damaged, the copy still holds the present name and that type is selected again.
       std::string name = Options->CurrentPadTypeName;
       v.Text(name);
       if (v.Reading()) SelectPadTypeByName(name);
     }},
    {"[Arcs In Track Edit]", OneValue<TheOptions, &OptionsRecord::ArcsInTrackEdit>},
    {"[Online DRC]",
     [](DefaultsValues& v) {
       // Reading the check as on also makes ErrorLayer visible. Reading it as off doesn't hide the
       // layer again.
       v.Line(Options->LiveClearanceCheck);
       if (v.Reading() && Options->LiveClearanceCheck) SetLayerVisible(ErrorLayer, true);
     }},
    {"[Clean Redraw]", OneValue<TheOptions, &OptionsRecord::InvalidateInsteadOfDraw>},
    {"[Dynamic Reconnect]", OneValue<TheOptions, &OptionsRecord::DynamicReconnect>},
    {"[Loop Removal]", OneValue<TheOptions, &OptionsRecord::LoopRemoval>},
    {"[Select Hidden Primitives]", [](DefaultsValues& v) { v.Line(RegionVisibleOnly); }},
    {"[Lock Cursor]", OneValue<TheOptions, &OptionsRecord::LockCursor>},
    {"[Text As Rectangle]", OneValue<TheOptions, &OptionsRecord::TextDraftThreshold>},
    {"[Nearest Component]", OneValue<TheOptions, &OptionsRecord::NearestComponent>},
    {"[Display Special Strings]", OneValue<TheOptions, &OptionsRecord::ShowSpecialStrings>},
    {"[Question Delete]", OneValue<TheOptions, &OptionsRecord::ConfirmDelete>},
    {"[Question Global Change]", OneValue<TheOptions, &OptionsRecord::ConfirmGlobalChange>},
    {"[Tab Pops Dialog]", OneValue<TheOptions, &OptionsRecord::TabPopsDialog>},
    {"[Remove Duplicates On Output]", OneValue<TheOptions, &OptionsRecord::RemoveDuplicatesOnOutput>},
    {"[Duplicate Designators Allowed]", OneValue<TheOptions, &OptionsRecord::DuplicateDesignatorsAllowed>},
    {"[Redraw Current Layer On Toggle]", OneValue<TheOptions, &OptionsRecord::RedrawCurrentLayerOnToggle>},
    {"[Redraw MultiLayer in Current Layer Color]", OneValue<TheOptions, &OptionsRecord::MultiLayerInCurrentColour>},
    {"[Blind Vias]", OneValue<TheOptions, &OptionsRecord::BlindVias>},
    {"[Transparent]", OneValue<TheOptions, &OptionsRecord::TransparentDrawing>},
    {"[Dithered]", OneValue<TheOptions, &OptionsRecord::NoNearestColor>},
    {"[Dot Grid]", OneValue<TheOptions, &OptionsRecord::DotGrid>},
    {"[Snap To Centre]", OneValue<TheOptions, &OptionsRecord::SnapToCentre>},
    {"[CSV Reports]", OneValue<TheOptions, &OptionsRecord::CsvReports>},
    {"[Netlist Load Check Patterns]", OneValue<TheOptions, &OptionsRecord::NetlistLoadCheckPatterns>},
    {"[Netlist Load Delete Unconnected Comps]",
     OneValue<TheOptions, &OptionsRecord::NetlistLoadDeleteUnconnectedComponents>},
    {"[Netlist Load Delete Invalid Primitives]",
     OneValue<TheOptions, &OptionsRecord::NetlistLoadDeleteInvalidPrimitives>},
    {"[Netlist Load Report File]", OneValue<TheOptions, &OptionsRecord::NetlistLoadReportFile>},
    {"[Netlist Load Report Dialog]", OneValue<TheOptions, &OptionsRecord::NetlistLoadReportDialog>},
    {"[Show Pad Nets]", OneValue<TheOptions, &OptionsRecord::ShowPadNets>},
    {"[Show Pad Names]", OneValue<TheOptions, &OptionsRecord::ShowPadNames>},
    {"[Comment Defaults]", [](DefaultsValues& v) { Texts(v, Options->CommentTextDefaults); }},
    {"[Designator Defaults]", [](DefaultsValues& v) { Texts(v, Options->DesignatorTextDefaults); }},
    {"[Place Track Mode]", [](DefaultsValues& v) { Choice<&OptionsRecord::CornerMode>(v, 1, 4); }},
    {"[Track Width]", CurrentLength<&OptionsRecord::CurrentTrackWidth, &TrackDefaults, &Track::Width>},
    {"[String Size]", CurrentLength<&OptionsRecord::CurrentStringHeight, &StringDefaults, &TextString::Height>},
    {"[Font]",
     [](DefaultsValues& v) {
       // Choice comes first, so StringDefaults gets a font from 1 to 3 or the one kept from
       // before, not the refused number.
       Choice<&OptionsRecord::CurrentFont>(v, 1, 3);
       if (v.Reading()) StringDefaults.Font = static_cast<std::int16_t>(Options->CurrentFont);
     }},
    {"[Via Size]", CurrentLength<&OptionsRecord::CurrentViaSize, &ViaDefaults, &Via::Diameter>},
    {"[Via Hole Size]", CurrentLength<&OptionsRecord::CurrentViaHole, &ViaDefaults, &Via::HoleSize>},
    {"[Drag Tracks Mode]",
     [](DefaultsValues& v) { Choice<&OptionsRecord::DragTracksMode>(v, DragNothing, DragConnectedTracks); }},
    {"[Question Drag]", OneValue<TheOptions, &OptionsRecord::ConfirmDrag>},
    {"[Deselect Before Selecting]", OneValue<TheOptions, &OptionsRecord::DeselectBeforeSelecting>},
    {"[Auto Backup]",
     [](DefaultsValues& v) {
       // Two numbers on one line, interval first. A line with -5 and 20 ends as interval 0 and 10
       // slots; the interval has no upper limit here.
       v.Line(Options->AutoBackupInterval, Options->AutoBackupSlots);
       Options->AutoBackupInterval = std::max(Options->AutoBackupInterval, 0);
       Options->AutoBackupSlots = std::clamp(Options->AutoBackupSlots, 0, 10);
     }},
    {"[Rotation Step Size]", OneValue<TheOptions, &OptionsRecord::RotationStep>},
    {"[CSV Editor Name]", OptionText<&OptionsRecord::CsvEditorName>},
    {"[Marlix Format (ASCII) Editor Name]", OptionText<&OptionsRecord::AsciiEditorName>},
    {"[Auto Via]", OneValue<TheOptions, &OptionsRecord::AutoVia>},
    {"[Auto Pan]", OneValue<TheOptions, &OptionsRecord::AutoPan>},
    {"[Place Array]",
     [](DefaultsValues& v) {
       // This key owns two lines: eight numbers, then the text increment. Text takes a whole line,
       // so the increment can't share the first, and its line must be there even when it is empty.
       OptionsRecord& o = *Options;
       v.Line(Fixed{o.ArraySpacingX, 4, 3}, Fixed{o.ArraySpacingY, 4, 3}, o.ArrayCount, Fixed{o.ArrayAngle, 4, 3},
              o.ArraySpacingXImperial, o.ArraySpacingYImperial, o.ArrayCircular, o.ArrayRotateItems);
       v.Text(o.ArrayTextIncrement);
     }},
    {"[Display Mode 2]", [](DefaultsValues& v) { TakeDisplayModes(v, true); }},
    {"[Draft Track Threshold]", [](DefaultsValues& v) { v.Line(Options->DraftTrackThreshold); }},
    {"[PADS Loader Layers]",
     [](DefaultsValues& v) {
       // One line for each layer from 1 to 30; index 0 isn't in the file. If the lines run out
       // early, Begin stops at the next key without taking it, so the remaining layers keep their
       // values.
       for (int layer = 1; layer <= 30; ++layer) v.Line(Options->PadsLoaderLayers[layer]);
     }},
    {"[Place Pad Start Value]", OptionText<&OptionsRecord::PlacePadStartValue>},
    {"[Place Pad Increment]", OptionText<&OptionsRecord::PlacePadIncrement>},
    {"[Default Directories]",
     [](DefaultsValues& v) {
       // The lines carry no labels, so their order alone says which directory is which. An empty
       // directory still writes its empty line, or those after it would move up one.
       for (std::string* directory :
            {&Options->PcbDirectory, &Options->LibraryDirectory, &Options->NetlistDirectory, &Options->ReportDirectory})
         v.Text(*directory);
     }},
};

// These rows fill fields that may have a newer key as well, such as CrosshairStyle, which [Board
// Cursor Type] also fills. A row with an empty function takes nothing and changes nothing.
const DefaultsKey earlierKeys[] = {
    {"[Route Via]", OneLength<GetRouterSettings, &RouterSettings::ViaSize>},
    {"[BackPlaneHorizontals]", OneValue<GetPolygonPourSettings, &PolygonPourSettings::HatchHorizontal>},
    {"[BackPlaneVerticals]", OneValue<GetPolygonPourSettings, &PolygonPourSettings::HatchVertical>},
    {"[BackPlaneRemoveDeadCopper]", OneValue<GetPolygonPourSettings, &PolygonPourSettings::RemoveDeadCopper>},
    {"[BackPlaneConnectToNet]", OneValue<GetPolygonPourSettings, &PolygonPourSettings::ConnectToNet>},
    {"[BackPlaneUseOctagons]", OneValue<GetPolygonPourSettings, &PolygonPourSettings::SurroundWithOctagons>},
    {"[BackPlaneGridSize]", OneLength<GetPolygonPourSettings, &PolygonPourSettings::GridSize>},
    {"[BackPlaneTrackSize]", OneLength<GetPolygonPourSettings, &PolygonPourSettings::TrackWidth>},
    {"[Cursor Type]",
     [](DefaultsValues& v) { Choice<&OptionsRecord::CrosshairStyle>(v, CrosshairSmall, CrosshairDiagonal); }},
    {"[Display Mode]", [](DefaultsValues& v) { TakeDisplayModes(v, false); }},
    {"[Smart Redraw]", [](DefaultsValues&) {}},
    {"[Place Array Settings]", [](DefaultsValues&) {}},
    {"[Plotter Pen Width]",
     [](DefaultsValues& v) {
       // One thickness serves eight pens: pen 1 is read and pens 2 to 8 copy it, while their
       // speeds stay. With a damaged number pen 1 keeps its thickness and the others still take
       // that.
       auto& pens = GetPlotterSettings().PlotterPens;
       v.Line(OldMils{pens[1].PenThickness});
       for (int pen = 2; pen <= 8; ++pen) pens[pen].PenThickness = pens[1].PenThickness;
     }},
    {"[Flip Layers]", [](DefaultsValues& v) { FiftyLayers(v, GetOutputSettings().FlipLayers); }},
    {"[Plot Layers]", [](DefaultsValues& v) { FiftyLayers(v, GetOutputSettings().PlotLayers); }},
};

}  // namespace

std::span<const DefaultsKey> ListOptionKeys() { return optionKeys; }
// Kept apart from the keys that are written. The pen and FiftyLayers rows change settings without
// asking Reading(), so walking this list to write would alter them.
std::span<const DefaultsKey> ListEarlierKeys() { return earlierKeys; }

}  // namespace kdx
