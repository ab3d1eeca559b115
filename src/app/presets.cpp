// presets.cpp: the table of preset values and the one routine that applies them.
#include "app/presets.h"

#include <cmath>
#include <initializer_list>

#include "app/command_table.h"
#include "app/status_line.h"
#include "boarddb/board.h"
#include "common/cursor.h"
#include "common/options.h"
#include "common/slots.h"
#include "common/units.h"
#include "common/value_prompts.h"
#include "edit/prompts.h"
#include "placer/commands/component_grid.h"
#include "view/layer_steps.h"
#include "view/location.h"
#include "view/repaint.h"
#include "view/zoom.h"

namespace kdx {

namespace {

// Maps command numbers to values through one table, which serves both ways: RunPreset finds the
// value of a command and hands it to Apply, while FindCurrentPresets goes from the values in force
// back to the commands that get a check mark. Lengths stand in the table in mil or mm and are
// converted to board units on the way. Each target has its own follow-up, such as a redraw, a new
// status line or moving the components. The origin commands and the choice of a layer stand beside
// the table, since other code calls them directly.
enum class Target {
  Layer,
  VisibleGrid1,
  VisibleGrid2,
  SnapGrid,
  ComponentGrid,
  TrackWidth,
  ViaSize,
  ViaHole,
  StringHeight,
  Font,
  Corner,
  ViaType,
  DragTracks,
  AskDrag,
  Cursor,
  Zoom,
};

// Mil and Mm values are converted before use. None marks codes and zoom factors, which are taken
// as they are, and Ask makes the setter prompt, starting from the value in force.
enum class Unit { Mil, Mm, None, Ask };

// Values of consecutive commands. `Ask` lets the user enter another value.
struct PresetRun {
  // The number of the first value; each further value has the next number, so the order of the
  // values must match the order of the commands.
  int first;
  Target target;
  Unit unit;
  std::initializer_list<double> values;
};

// Runs must not overlap, as RunPreset takes the first that holds the number. The entry that asks
// often sits between the two units: 466 to 470 are mil grids, 471 asks, 472 to 475 are mm grids.
const PresetRun presets[] = {
    {330, Target::Layer, Unit::None, {16, 18, 20, 22, 33, 27, 28, 29, 30, 31, 32}},
    {341, Target::Layer, Unit::None, {2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15}},
    {355, Target::Layer, Unit::None, {34, 23, 24, 25, 26, 1, 17, 19, 21}},
    {466, Target::VisibleGrid1, Unit::Mil, {10, 20, 25, 50, 100}},
    {472, Target::VisibleGrid1, Unit::Mm, {0.25, 0.5, 1, 2.5}},
    {471, Target::VisibleGrid1, Unit::Ask, {0}},
    {314, Target::VisibleGrid2, Unit::Mil, {10, 20, 25, 50, 100}},
    {320, Target::VisibleGrid2, Unit::Mm, {0.25, 0.5, 1, 2.5}},
    {319, Target::VisibleGrid2, Unit::Ask, {0}},
    {390, Target::SnapGrid, Unit::Mil, {1, 5, 10, 20, 25, 50, 100}},
    {398, Target::SnapGrid, Unit::Mm, {0.025, 0.1, 0.25, 0.5, 1, 2.5}},
    {397, Target::SnapGrid, Unit::Ask, {0}},
    {374, Target::ComponentGrid, Unit::Mil, {5, 10, 20, 25, 50, 100}},
    {381, Target::ComponentGrid, Unit::Mm, {0.1, 0.25, 0.5, 1, 2.5}},
    {380, Target::ComponentGrid, Unit::Ask, {0}},
    {422, Target::TrackWidth, Unit::Mil, {8, 10, 12, 24, 30, 50, 70, 100}},
    {431, Target::TrackWidth, Unit::Mm, {0.2, 0.25, 0.3, 0.75, 1, 1.5, 2, 2.5}},
    {430, Target::TrackWidth, Unit::Ask, {0}},
    {439, Target::ViaSize, Unit::Mil, {40, 50, 62, 70, 100, 150}},
    {446, Target::ViaSize, Unit::Mm, {1, 1.25, 1.5, 2, 3, 4}},
    {445, Target::ViaSize, Unit::Ask, {0}},
    {452, Target::ViaHole, Unit::Mil, {16, 20, 24, 28, 32, 36}},
    {459, Target::ViaHole, Unit::Mm, {0.4, 0.5, 0.6, 0.7, 0.8, 0.9}},
    {458, Target::ViaHole, Unit::Ask, {0}},
    {404, Target::StringHeight, Unit::Mil, {50, 60, 75, 85, 100, 120}},
    {411, Target::StringHeight, Unit::Mm, {1.25, 1.5, 2, 2.25, 2.5, 3}},
    {410, Target::StringHeight, Unit::Ask, {0}},
    {373, Target::Font, Unit::None, {1}},
    {386, Target::Font, Unit::None, {2, 3}},
    {418, Target::Corner, Unit::None, {4, 3, 2, 1}},
    {417, Target::ViaType, Unit::None, {0}},
    {324, Target::ViaType, Unit::None, {1}},
    {325, Target::DragTracks, Unit::None, {DragTracksUnderneath, DragConnectedTracks, DragNothing}},
    {328, Target::AskDrag, Unit::None, {1}},
    {369, Target::Cursor, Unit::None, {0, 2, 3, 1}},
    {477, Target::Zoom, Unit::None, {0.01, 0.02, 0.03, 0.05, 0.07, 0.1, 0.15, 0.3, 0.5, 1, 2, 4}},
    {476, Target::Zoom, Unit::Ask, {0}},
};

// Turns factors into scales and back: the preset 2 becomes a scale of 0.0002, and that scale is
// shown in the prompt as 2.
constexpr double unitZoom = 0.0001;  // of 1x: a pixel per mil

double InUnits(double value, Unit unit) {
  return unit == Unit::Mil ? MilsToRealUnits(value) : unit == Unit::Mm ? MmToRealUnits(value) : value;
}

// ---- Applying

void RedrawLayerIfWanted() {
  RedrawCurrentLayerIfWanted();
  RefreshStatusLayerList();
}

// Serves both grids, each with its own value and its own unit. A prompt that is given up leaves
// both as they were.
void SetVisibleGrid(Target target, double grid, Unit unit) {
  const bool first = target == Target::VisibleGrid1;
  const double old = first ? GetVisibleGrid1() : GetVisibleGrid2();
  bool inMil = unit == Unit::Mil;
  if (unit == Unit::Ask) {
    grid = old;
    inMil = IsDisplayImperial();
    if (!EnterVisibleGrid(grid, inMil)) return;
  } else if (grid == old) {
    // Spares the redraw when a preset is already in force. An entered value goes on even if it is
    // equal, since its unit may have changed.
    return;
  }
  (first ? SetVisibleGrid1Imperial : SetVisibleGrid2Imperial)(inMil);
  (first ? SetVisibleGrid1 : SetVisibleGrid2)(grid);
  CallRedrawViewHook();
}

// Stores the unit beside the value, because FindPresetOf later prefers the presets of that unit.
// This grid is only shown on the status line, so the view is not redrawn.
void SetSnapGridPreset(double grid, Unit unit) {
  bool inMil = unit == Unit::Mil;
  if (unit == Unit::Ask) {
    grid = GetSnapGrid();
    inMil = IsDisplayImperial();
    if (!EnterSnapGrid(grid, inMil)) return;
  }
  SetSnapGridImperial(inMil);
  SetSnapGrid(grid);
  UpdateStatusLine();
}

void SetZoomPreset(double factor, Unit unit) {
  if (unit == Unit::Ask) {
    factor = GetZoomScale() / unitZoom;
    if (!EnterZoomValue(factor)) return;
  }
  const double scale = factor * unitZoom;
  // Stops before RememberView, so choosing the zoom in force does not replace the remembered view
  // with the same one.
  if (scale == GetZoomScale()) return;
  // Has to come before the new scale is set, or the view remembered would no longer be the one
  // being left.
  RememberView();
  SetZoomScale(scale);
  CallViewChangedHook();
  TakePointerAlong();
}

// Setting this grid also moves the components onto it, even when the value stays the same. That is
// why ListPresets gives these commands other flags than the rest.
void SetComponentGridPreset(double value, Unit unit) {
  double grid = unit == Unit::Ask ? GetComponentGrid() : value;
  if (unit == Unit::Ask && !EnterComponentGrid(grid, IsDisplayImperial())) return;
  SetComponentGrid(grid);
  MoveComponentsToGridCommand();
}

// The prompt gets the option itself and writes to it directly, so its result is not looked at and
// the status line is refreshed either way.
void SetLength(Length& option, double value, Unit unit, bool (*enter)(Length&, bool)) {
  if (unit == Unit::Ask)
    enter(option, IsDisplayImperial());
  else
    option = ToLength(value);
  UpdateStatusLine();
}

void SetCursorPreset(int kind) {
  SetCursorKind(kind);
  if (kind != 1) RedrawLayerIfWanted();
}

// The grids count from the origin. Erasing them alone would leave dots on the objects.
void MoveOrigin(Length x, Length y) {
  // Without this, setting the origin where it already is would mark the board as modified.
  if (x == GetOriginX() && y == GetOriginY()) return;
  SetOrigin(x, y);
  MarkBoardModified();
  RedrawWholeView();
}

// Codes are whole numbers in the table, so the cast loses nothing; lengths, grids and zoom factors
// use the uncut value instead.
void Apply(Target target, double value, Unit unit) {
  const int code = static_cast<int>(value);
  switch (target) {
    case Target::Layer: return SelectLayerPreset(code);
    case Target::VisibleGrid1:
    case Target::VisibleGrid2: return SetVisibleGrid(target, value, unit);
    case Target::SnapGrid: return SetSnapGridPreset(value, unit);
    case Target::ComponentGrid: return SetComponentGridPreset(value, unit);
    case Target::TrackWidth: return SetLength(Options->CurrentTrackWidth, value, unit, EnterTrackWidth);
    case Target::ViaSize: return SetLength(Options->CurrentViaSize, value, unit, EnterViaSize);
    case Target::ViaHole: return SetLength(Options->CurrentViaHole, value, unit, EnterViaHole);
    case Target::StringHeight: return SetLength(Options->CurrentStringHeight, value, unit, EnterStringHeight);
    case Target::Font: Options->CurrentFont = code; return;
    case Target::Corner: Options->CornerMode = code; return;
    case Target::ViaType: Options->BlindVias = code; return;
    case Target::DragTracks: Options->DragTracksMode = code; return;
    case Target::AskDrag: Options->ConfirmDrag = code; return;
    case Target::Cursor: return SetCursorPreset(code);
    case Target::Zoom: return SetZoomPreset(value, unit);
  }
}

// ---- What is current

struct CurrentValue {
  Target target;
  double value;
  Unit unit;  // the one whose presets come first; None for codes and for the zoom
};

// Layer, track dragging, its confirmation and the cursor are not listed, so their entries get no
// check mark from here. The grids remember the unit they were set in; the sizes have none of their
// own and go by the display unit.
std::vector<CurrentValue> ListCurrentValues() {
  const auto unitOf = [](bool imperial) { return imperial ? Unit::Mil : Unit::Mm; };
  const Unit display = unitOf(IsDisplayImperial());
  return {
      {Target::VisibleGrid1, GetVisibleGrid1(), unitOf(IsVisibleGrid1Imperial())},
      {Target::VisibleGrid2, GetVisibleGrid2(), unitOf(IsVisibleGrid2Imperial())},
      {Target::SnapGrid, GetSnapGrid(), unitOf(IsSnapGridImperial())},
      {Target::ComponentGrid, GetComponentGrid(), display},
      {Target::TrackWidth, double(Options->CurrentTrackWidth), display},
      {Target::ViaSize, double(Options->CurrentViaSize), display},
      {Target::ViaHole, double(Options->CurrentViaHole), display},
      {Target::StringHeight, double(Options->CurrentStringHeight), display},
      {Target::Font, double(Options->CurrentFont), Unit::None},
      {Target::Corner, double(Options->CornerMode), Unit::None},
      {Target::ViaType, double(Options->BlindVias), Unit::None},
      {Target::Zoom, GetZoomScale() / unitZoom, Unit::None},
  };
}

// Lengths are compared in whole mils.
bool IsSameValue(double a, double b, bool isLength) {
  // Rounding on the way from mm to units and back would defeat an exact comparison.
  if (isLength) return UnitsToWholeMils(ToLength(a)) == UnitsToWholeMils(ToLength(b));
  // The tolerance is for zoom factors, which come out of a division and may miss 0.3 by a hair.
  // For a code of 0 it shrinks to nothing, so only 0 itself matches.
  return std::abs(a - b) <= 1e-6 * std::abs(a);
}

// Prefers a preset in the unit of the value, then an equal one in the other unit, then the entry
// that asks. A track width of 100 mil on a metric display matches no mm preset, so it gives 429
// from the mil run. The result is 0 when the target has no such entry either, as for an unlisted
// font.
int FindPresetOf(const CurrentValue& current) {
  int inOtherUnit = 0, ask = 0;
  for (const PresetRun& run : presets) {
    if (run.target != current.target) continue;
    int command = run.first;
    for (const double value : run.values) {
      if (run.unit == Unit::Ask)
        ask = command;
      else if (IsSameValue(InUnits(value, run.unit), current.value, current.unit != Unit::None)) {
        if (run.unit == current.unit) return command;
        inOtherUnit = command;
      }
      ++command;
    }
  }
  // The snap grid skips the other unit: 100 mil set as a metric grid checks the asking entry, 397,
  // and not the mil preset.
  return inOtherUnit && current.target != Target::SnapGrid ? inOtherUnit : ask;
}

}  // namespace

std::vector<PresetCommand> ListPresets() {
  std::vector<PresetCommand> commands;
  for (const PresetRun& run : presets) {
    const bool moves = run.target == Target::ComponentGrid;
    // Interactive marks the commands that may open a prompt, and all those of the component grid,
    // because they go on to move components.
    const unsigned flags = (moves ? NeedsComponent : 0u) | (moves || run.unit == Unit::Ask ? Interactive : 0u);
    for (int i = 0; i < static_cast<int>(run.values.size()); ++i) commands.push_back({run.first + i, flags});
  }
  return commands;
}

void RunPreset(int command) {
  for (const PresetRun& run : presets) {
    // For command 433 the run that starts at 431 gives place 2, thus 0.3 mm. A number outside
    // every run falls through and does nothing.
    const int place = command - run.first;
    if (place < 0 || place >= static_cast<int>(run.values.size())) continue;
    return Apply(run.target, InUnits(run.values.begin()[place], run.unit), run.unit);
  }
}

// Holds one number for each listed value, including a 0 where nothing fits.
std::vector<int> FindCurrentPresets() {
  std::vector<int> commands;
  for (const CurrentValue& current : ListCurrentValues()) commands.push_back(FindPresetOf(current));
  return commands;
}

void NewOriginCommand() {
  // The location is read after the prompt, so it is the point just picked.
  if (PromptNewRelativeOrigin()) MoveOrigin(GetLocationX(), GetLocationY());
}

void ResetOriginCommand() { MoveOrigin(0, 0); }

void SelectLayerPreset(int layer) {
  const int old = GetCurrentLayer();
  // With one layer on view, the old layer must be hidden while its number is still known, and a
  // real change alters the whole picture. Otherwise the other layers stay as they are and
  // redrawing the current one is enough, if the user wants that.
  if (IsSingleLayerView()) {
    SetLayerVisible(old, false);
    SetCurrentLayer(layer);
    ShowCurrentLayerAlone();
    if (layer != old) RedrawWholeView();
  } else {
    ChangeCurrentLayer(layer);
    RedrawCurrentLayerIfWanted();
  }
  RefreshStatusLayerList();
}

}  // namespace kdx
