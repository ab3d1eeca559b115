// placer_window.cpp: the run, its picture, and how its result comes onto the board.
#include "placer/commands/placer_window.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <memory>
#include <string>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/connection.h"
#include "boarddb/extents.h"
#include "boarddb/lists.h"
#include "boarddb/lookups.h"
#include "boarddb/settings.h"
#include "boarddb/transform.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "common/cursor.h"
#include "common/file_dialogs.h"
#include "common/file_names.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/slots.h"
#include "common/strings.h"
#include "common/value_scope.h"
#include "files/board_files.h"
#include "netlist/component_clearance.h"
#include "netlist/eco_log.h"
#include "netlist/net_topology.h"
#include "placer/commands/moved_components.h"
#include "placer/free_positions.h"
#include "placer/label_places.h"
#include "placer/statistical_placer.h"
#include "platform/menu.h"
#include "platform/windows.h"

namespace kdx {

namespace {

// At a pixel ratio of 1, three lines make a band of 20 + 3 * 17 = 71 pixels.
constexpr int lineHeight = 17, bandWithoutLines = 20;
using Clock = std::chrono::steady_clock;

// State that the run, the paint handler and the menu commands share. Number stays 0 until the
// window is open, and the window is looked up by it each time, so one that is gone is simply not
// found.
struct PlacerWindow {
  int Number = 0;  // of the window
  // Kept from the start, because another board may be current by the time the result is written or
  // the window closes.
  Board* OfBoard = CurrentBoard;
  StatisticalPlacer Placer;
  bool IsRunning = false, IsStopped = false;
  bool ShowComponents = true, ShowDensity = false, ShowKeepouts = true, ShowRatsnest = true, ShowLines = true;
  Clock::time_point Start = Clock::now();
  double Seconds = 0;

  void Paint(Canvas& canvas) const;
  std::vector<std::string> Lines() const;
  // Cut down, not rounded: 0.999 done still shows 99.
  int Percent() const { return int(100 * Placer.Done()); }
  void Refresh() const {
    if (BoardWindow* window = BoardWindow::Find(Number)) window->Invalidate();
  }
};

// Holds each placer from the opening of its window until Close. RunStatisticalPlacement has a hold
// of its own until it returns, so a close cannot destroy the placer under it.
std::vector<std::shared_ptr<PlacerWindow>> placers;

// Null when no window is active or the active one is not a placer's. The shared pointer keeps the
// placer alive for the caller, even if its window closes meanwhile.
std::shared_ptr<PlacerWindow> ActivePlacer() {
  const BoardWindow* active = BoardWindow::Active();
  for (const auto& placer : placers)
    if (active && placer->Number == active->GetNumber()) return placer;
  return nullptr;
}

std::vector<std::string> PlacerWindow::Lines() const {
  const StatisticalPlacer::Terms& cost = Placer.Cost();
  const auto number = [](double value) { return FormatFixed(value, 1); };
  const StatisticalPlacer::Counters& run = Placer.Counts();
  return {" Cost=" + number(cost.Total()) + "  CL=" + number(cost.Connections) + "  DN=" + number(cost.Crowding) +
              "  IR=" + number(cost.Leaders) + "  OL=" + number(cost.Overlaps),
          " Main Cycle>  Itns=" + LongToStr(run.Moves) + "  SMs=" + LongToStr(run.Accepted) +
              "  NOvL=" + LongToStr(Placer.CountOverlaps()) + "  Tmp=" + number(Placer.Temperature()) +
              "   Equ. Cycle>  Itns=" + LongToStr(run.LevelMoves) + "  SMs=" + LongToStr(run.LevelAccepted) +
              "  ChCst=" + number(run.Change) + "  Prob=" + FormatFixed(run.Probability, 2),
          "      Optimization: " + LongToStr(Percent()) + "%      Moves: " + LongToStr(run.Moves) + "  " +
              LongToStr(std::lround(Seconds)) + " s"};
}

// Where the placement area lies on the canvas: in the middle, above the band of the lines.
struct Picture {
  Canvas& On;
  int Height;
  const WorldBox& Area;
  // Pixels for one unit of the board: the tighter direction decides, and 0.96 leaves a margin. An
  // area of 1000 by 500 on 800 by 600 pixels gets min(0.8, 1.2) * 0.96 = 0.768. Taking at least
  // 1.0 avoids a division by zero for an area without extent.
  double Scale = std::min(On.Width() / std::max(double(Area.X2) - Area.X1, 1.0),
                          Height / std::max(double(Area.Y2) - Area.Y1, 1.0)) *
                 0.96;

  int X(double x) const { return int((x - (double(Area.X1) + Area.X2) / 2) * Scale + On.Width() / 2.0); }
  // Upright coordinates grow upwards on the board and downwards on the canvas, hence the swapped
  // difference. In the example above with Y from 0 to 500, y = 500 comes to (250 - 500) * 0.768 +
  // 300 = 108. Box and Outline therefore pass the upper edge first.
  int Y(double y) const { return int(((double(Area.Y1) + Area.Y2) / 2 - y) * Scale + Height / 2.0); }
  void Box(double x1, double y1, double x2, double y2) const { On.Box(X(x1), Y(y2), X(x2), Y(y1)); }
  void Outline(const WorldBox& box) const { On.BoxOutline(X(box.X1), Y(box.Y2), X(box.X2), Y(box.Y1)); }
};

// The more pins a cell holds, the redder it is.
void PaintDensity(const Picture& picture, const StatisticalPlacer& placer) {
  constexpr int cells = 40;
  const WorldBox& area = picture.Area;
  const double areaWidth = double(area.X2) - area.X1, areaHeight = double(area.Y2) - area.Y1;
  std::vector<int> counts(cells * cells);
  for (const auto& part : placer.Parts())
    for (const auto& pin : part.Pins) {
      const int column = int((double(part.X) + pin.DX - area.X1) / std::max(areaWidth, 1.0) * cells);
      const int row = int((double(part.Y) + pin.DY - area.Y1) / std::max(areaHeight, 1.0) * cells);
      // Parts may reach beyond the area. Without this check a column of 40 would be counted in the
      // next row, and a row of 40 would lie past the end of the counts.
      if (column >= 0 && row >= 0 && column < cells && row < cells) ++counts[row * cells + column];
    }
  const double width = areaWidth / cells, height = areaHeight / cells;
  for (int cell = 0; cell < cells * cells; ++cell) {
    if (counts[cell] == 0) continue;
    // One pin gives a red of 80, five give 240; from six on it stays at 255.
    picture.On.SetColour(Rgb(std::min(40 + 40 * counts[cell], 255), 0, 40));
    // Rows are stored from the lower edge up: cell 83 is column 3 of row 2.
    const double left = area.X1 + cell % cells * width, low = area.Y1 + cell / cells * height;
    picture.Box(left, low, left + width, low + height);
  }
}

void PaintRatsnest(const Picture& picture, const StatisticalPlacer& placer) {
  picture.On.SetColour(Rgb(90, 110, 90));
  // A pin of a net is the index of its part and the index of the pin within that part.
  const auto place = [&](const std::pair<int, int>& pin) {
    const auto& part = placer.Parts()[pin.first];
    return Pixel{picture.X(double(part.X) + part.Pins[pin.second].DX),
                 picture.Y(double(part.Y) + part.Pins[pin.second].DY)};
  };
  // Each pin is joined to the one before it in the net, so n pins give n - 1 lines, and a net with
  // one pin or none gives nothing.
  for (const auto& net : placer.Nets())
    for (std::size_t n = 1; n < net.size(); ++n) {
      const Pixel from = place(net[n - 1]), to = place(net[n]);
      picture.On.Line(from.x, from.y, to.x, to.y);
    }
}

void PaintParts(const Picture& picture, const StatisticalPlacer& placer) {
  for (const auto& part : placer.Parts()) {
    // Yellow parts may be moved, red ones stay where they are.
    picture.On.SetColour(part.IsMovable ? Rgb(255, 255, 0) : Rgb(255, 80, 80));
    picture.Outline(part.Box());
    // The designator is left out where the part is too small on the canvas to hold it.
    if (part.Width * picture.Scale > 20 && part.Height * picture.Scale > 10)
      picture.On.Text(picture.X(part.X), picture.Y(part.Y), part.Designator);
  }
}

// What is drawn later covers what came before: density lies lowest, then keepouts, the outline of
// the area, the ratsnest and the parts.
void PlacerWindow::Paint(Canvas& canvas) const {
  canvas.SetMode(PixelMode::Copy);
  canvas.SetColour(Rgb(0, 0, 0));
  canvas.Box(0, 0, canvas.Width() - 1, canvas.Height() - 1);
  canvas.SetPenWidth(1);
  canvas.SetTextHeight(11);
  const double ratio = Canvas::PixelRatio();
  const std::vector<std::string> lines = ShowLines ? Lines() : std::vector<std::string>();
  const int band = int((bandWithoutLines + lineHeight * int(lines.size())) * ratio);
  const Picture picture{canvas, canvas.Height() - band, Placer.Area()};
  if (ShowDensity) PaintDensity(picture, Placer);
  if (ShowKeepouts) {
    canvas.SetColour(Rgb(160, 0, 160));
    for (const WorldBox& keepout : Placer.Keepouts()) picture.Box(keepout.X1, keepout.Y1, keepout.X2, keepout.Y2);
  }
  canvas.SetColour(Rgb(255, 0, 255));
  picture.Outline(Placer.Area());
  if (ShowRatsnest) PaintRatsnest(picture, Placer);
  if (ShowComponents) PaintParts(picture, Placer);
  canvas.SetColour(Rgb(220, 220, 220));
  int row = canvas.Height() - band + int(lineHeight * ratio / 2);
  for (const std::string& line : lines) {
    canvas.Text(canvas.TextSize(line).x / 2 + 4, row, line);
    row += int(lineHeight * ratio);
  }
}

// The caller must have begun an undo group; it is completed here. The placer's parts are only
// read, so this may be done repeatedly, also in the middle of a run.
void UpdateBoard(PlacerWindow& window) {
  const BusyCursor busy;
  const BoardScope scope(window.OfBoard);
  MovedComponents moved;
  std::vector<const StatisticalPlacer::Part*> parts;
  std::vector<Component*> components;
  for (const StatisticalPlacer::Part& part : window.Placer.Parts()) {
    // The board can change while the window is open. If the component of a part is no longer
    // linked, the one with the same designator stands in for it; without one the part is skipped.
    // Both lists grow together, so that one index serves them.
    Component* const component = IsLinked(part.Component) ? part.Component : FindComponentByDesignator(part.Designator);
    if (!component) continue;
    parts.push_back(&part);
    components.push_back(component);
  }
  moved.PlaceAll(components, [&] {
    for (std::size_t n = 0; n < parts.size(); ++n) {
      Component* const component = components[n];
      // Fixed components are handed to PlaceAll with the others but are not touched here.
      if (!parts[n]->IsMovable) continue;
      const WorldPoint place = OnExactGrid(window.Placer.PlaceOf(*parts[n]));
      // Quarter turns that are missing from how the component stands now, so a second update does
      // not turn it again. They come before the move, which then takes the component to its final
      // place.
      const int turns = StatisticalPlacer::TurnsLeft(*parts[n], component);
      if (turns != 0) RotateComponentBy(component, turns * 90, component->X, component->Y, false);
      MoveComponentTo(component, place.X, place.Y);
      component->PlacerGroup = nullptr;
    }
    // Only after the loop, when all components stand where they belong.
    PlaceLabels();
  });
  CompleteUndoGroup();  // nets with routes keep their connections
  ForEachNet(OrderConnectionsOfPlacedNet);
  MarkBoardModified();
}

// Without an outline the parts move within the box around them, which has no room when they lie on a heap.
bool NeedsOutline(const StatisticalPlacer& placer) {
  if (ComputeKeepOutExtents()) return false;
  // Summed as double, since areas in board units soon exceed an int. Ten parts of 100 by 100 need
  // 100000, so a box of 300 by 300, which has 90000, calls for an outline.
  double parts = 0;
  for (const StatisticalPlacer::Part& part : placer.Parts()) parts += double(part.Width) * part.Height;
  const WorldBox& area = placer.Area();
  return parts > (double(area.X2) - area.X1) * (double(area.Y2) - area.Y1);
}

// The erase may destroy the placer, so its board is read before; afterwards the pointer must not
// be used.
void Close(PlacerWindow* closed) {
  const BoardScope scope(closed->OfBoard);
  ClearAutoPlacerOpen();
  std::erase_if(placers, [=](const auto& placer) { return placer.get() == closed; });
}

bool MayClose(PlacerWindow& window) {
  if (!window.IsRunning) return true;
  // Consent only sets the flag. The run sees it after its next pumped messages, and
  // RunStatisticalPlacement then discards the window.
  if (ConfirmAbortAutoPlace()) window.IsStopped = true;
  return false;  // the end of the run closes it
}

// What can be chosen while the placer is at work.
void RunAtWork(int command) {
  // These arrive through PumpMessages, from within Placer.Run. Command 14 is not passed on, as it
  // would start Reoptimize on a placer that is still in its run.
  if (command == 15) ClosePlacerWindowCommand();
  if (command >= 23 && command <= 27) TogglePlacerViewCommand(command);
  if (command == 28) UpdateBoardFromPlacerCommand();
}

// True when the schedule has come to its end.
bool RunSchedule(PlacerWindow& window) {
  const WorkMenuBar menus("PlacerMenu", RunAtWork);
  const ProgressPhase phase("Auto Place", 100);
  int percent = 0;
  auto shown = Clock::now();
  // Set back however the run ends; otherwise MayClose would go on refusing to close the window.
  const ValueScope running(window.IsRunning, true);
  return window.Placer.Run([&] {
    const auto now = Clock::now();
    // Redraws at most ten times a second, since the callback may come far more often.
    if (now - shown > std::chrono::milliseconds(100)) {
      shown = now;
      window.Seconds = std::chrono::duration<double>(now - window.Start).count();
      window.Refresh();
    }
    // Catches up when several percent have passed at once: from 3 to 7 makes four steps.
    for (; percent < window.Percent(); ++percent) StepProgress();
    // Lets the window paint and the user choose or close. The flags are read afterwards, so a stop
    // asked for here ends the run without another round.
    PumpMessages();
    return !window.IsStopped && !OperationAborted;
  });
}

}  // namespace

void RunStatisticalPlacement() {
  BoardWindow* const boardWindow = BoardWindow::Find(GetBoardWindow());
  // One placer at a time; a second call does nothing.
  if (!boardWindow || IsAutoPlacerOpen()) return;
  const auto placer = std::make_shared<PlacerWindow>();
  if (!placer->Placer.Build()) {
    // A build that the user aborted needs no message.
    if (!OperationAborted) ShowNoUnlockedComponentsMessage();
    return;
  }
  if (NeedsOutline(placer->Placer)) return ShowNoKeepOutOutlineMessage();
  const SplitPath board = SplitFileName(GetBoardFileName());
  // The suggested name: a board with the base name "amp" gives "ampP.PCB" in the same directory.
  std::string results = board.directory + board.baseName + "P.PCB";
  if (!AskAutoPlaceResultsFileName(results)) return;
  // Set anew, so that the time spent on building and in the file dialog does not count.
  placer->Start = Clock::now();
  BoardWindowEvents events;
  // The window outlives its close by a moment, the board perhaps not: only `placers` keeps hold of the parts.
  const std::weak_ptr<PlacerWindow> own = placer;
  events.paint = [own](const PixelBox&) {
    const auto open = own.lock();
    if (BoardWindow* window = open ? BoardWindow::Find(open->Number) : nullptr) open->Paint(window->GetCanvas());
    return true;
  };
  events.resized = [own] {
    if (const auto open = own.lock()) open->Refresh();
  };
  events.mayClose = [own] {
    const auto open = own.lock();
    return !open || MayClose(*open);
  };
  // A plain pointer is enough: `placers` holds the placer until Close takes it out.
  events.closed = [closed = placer.get()] { Close(closed); };
  events.menuBar = "PlacerMenu";
  BoardWindow* const window =
      BoardWindow::OpenBeside(*boardWindow, "Auto-Place : " + GetBoardFileName(), boardWindow->GetPlace(), events);
  if (!window) return;
  placer->Number = window->GetNumber();
  placers.push_back(placer);
  SetAutoPlacerOpen();
  // The paint handler finds its window by Number, which is known only now.
  window->Invalidate();

  // After a stop the result is not written to the board. What command 28 wrote during the run
  // stays.
  if (!RunSchedule(*placer)) {
    if (BoardWindow* open = BoardWindow::Find(placer->Number)) open->Discard();
    return;
  }
  BeginUndoGroup("Autoplace Final Update");
  UpdateBoard(*placer);
  placer->Refresh();
  CallRedrawViewHook();
  // The scope within UpdateBoard has ended, and saving and checking need the placer's board again.
  const BoardScope scope(placer->OfBoard);
  const bool isSaved = SaveBoardWithLog(SavedBoardFileName(results), FormOfBoardFile());
  std::vector<std::string> withoutRoom;
  for (const StatisticalPlacer::Part& part : placer->Placer.Parts())
    if (!part.HasPlace) withoutRoom.push_back(part.Designator);
  const std::vector<std::string> tooNear = NameMovableTooNear();
  // Faults are named even if the file was saved; the message of success needs both a clean
  // placement and a saved file.
  if (!withoutRoom.empty() || !tooNear.empty())
    ShowFaultsOfPlacementMessage(withoutRoom, tooNear);
  else if (isSaved)
    ShowAutoPlaceFinishedMessage();
}

void ReoptimizePlacementCommand() {
  const auto placer = ActivePlacer();
  if (!placer) return;
  const BusyCursor busy;
  const ProgressPhase phase("Auto Place");
  // Changes the placer's parts only; command 28 brings the result onto the board.
  placer->Placer.Reoptimize([] {
    PumpMessages();
    return !OperationAborted;
  });
  placer->Refresh();
}

void ClosePlacerWindowCommand() {
  const auto placer = ActivePlacer();
  BoardWindow* const window = placer ? BoardWindow::Find(placer->Number) : nullptr;
  if (window) window->Close();
}

void TogglePlacerViewCommand(int command) {
  const auto placer = ActivePlacer();
  if (!placer) return;
  // A reference, so that the flag itself is switched. Whatever is not 23 to 26 switches the lines,
  // so callers must pass 23 to 27 only.
  bool& shown = command == 23   ? placer->ShowComponents
                : command == 24 ? placer->ShowDensity
                : command == 25 ? placer->ShowKeepouts
                : command == 26 ? placer->ShowRatsnest
                                : placer->ShowLines;
  shown = !shown;
  placer->Refresh();
}

void UpdateBoardFromPlacerCommand() {
  const auto placer = ActivePlacer();
  if (!placer) return;
  BeginUndoGroup("Update Board");
  UpdateBoard(*placer);
  CallRedrawViewHook();
}

}  // namespace kdx
