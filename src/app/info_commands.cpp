// info_commands.cpp: lists of components, nets and pins, kept in a file when wanted; distances and lengths.
#include "app/info_commands.h"

#include <cstdlib>
#include <string>

#include "boarddb/board.h"
#include "boarddb/flags.h"
#include "boarddb/pad.h"
#include "boarddb/text_string.h"
#include "boarddb/view_lengths.h"
#include "boarddb/walks.h"
#include "common/cursor.h"
#include "common/file_dialogs.h"
#include "common/file_names.h"
#include "common/file_viewer.h"
#include "common/info_lists.h"
#include "common/messages.h"
#include "common/status_line.h"
#include "common/strings.h"
#include "common/texts.h"
#include "common/units.h"
#include "common/value_scope.h"
#include "edit/component_choice.h"
#include "edit/prompts.h"
#include "edit/setting_popups.h"
#include "geometry/distances.h"
#include "netlist/net_utilities.h"
#include "platform/input.h"
#include "platform/text_file.h"
#include "view/draw_state.h"
#include "view/location.h"
#include "view/point_input.h"
#include "view/rubber_bands.h"
#include "view/shapes.h"

namespace kdx {

namespace {

// Lists names from the board and measures lengths on it. The list commands share the info lists
// and their title: they are filled, sorted and shown, and WriteNameList then reads the same lines
// back to put them in a file, so nothing may refill them in between. Measuring follows the cursor
// from a start point to an end point, which the drawing of the line reads from shared variables,
// while MeasuringGrid holds the fine snap grid.
constexpr double finestGrid = 10;

// The subjects of the lists are the titles that they are shown under.
enum Subject { ComponentsPlaced = 159, SelectedPins = 160, NetsLoaded = 162, PinsOnPlane1 = 163 };

// Keeps the list that the user has just seen, three names to a line.
void WriteNameList(Subject subject) {
  // Offers the board's name with the extension DMP; the dialog may change it, and without consent
  // no file is made.
  std::string name = ChangeFileExtension(GetBoardFileName(), "DMP");
  if (!AskDumpFileName(name)) return;
  TextFile file(TextEncoding::Utf8);
  if (file.Create(name)) {
    file.WriteLine();
    for (int n = 1; n <= GetInfoLineCount(); ++n) {
      // A new line begins before the 4th, 7th and 10th name, as 4 % 3 is 1. The first needs none,
      // since an empty line already stands above it.
      if (n > 1 && n % 3 == 1) file.WriteLine();
      file.Write(PadTo(GetInfoLine(n), 20));
    }
    // A subject doubles as the number of its message, so the title of the list also words the note
    // that it is empty.
    if (!GetInfoLineCount()) file.WriteLine("NO " + GetMessageText(subject));
  }
  if (CloseWrittenFile(file)) LaunchFileViewer(name);
}

template <class Wanted>
void ListPins(Wanted wanted) {
  // Clears before it fills, so a caller that wants a second list must add to it after this call,
  // as ListPlanePins does.
  ClearInfoLists();
  ForEachComponent([&](Component* component) {
    const std::string& designator = GetStringText(component->Designator);
    ForEachPadInList(
        [&](Pad* pad) {
          // Pins read as designator and pad name, such as U1-3. They come in board order, and the
          // callers sort them.
          if (wanted(pad)) AddInfoLine(designator + "-" + GetPadName(pad));
        },
        component->Pads);
  });
}

// The snap grid is as fine as can be while distances are measured; one that the user chose meanwhile stays.
class MeasuringGrid {
 public:
  MeasuringGrid() { SetSnapGrid(finestGrid); }
  ~MeasuringGrid() {
    if (GetSnapGrid() == finestGrid) SetSnapGrid(before_);
  }
  MeasuringGrid(const MeasuringGrid&) = delete;
  MeasuringGrid& operator=(const MeasuringGrid&) = delete;

 private:
  // Member initialisers run before the constructor's body, so this still catches the user's grid
  // and not the fine one.
  const double before_ = GetSnapGrid();
  // Destroyed only after the destructor's body, so work counts as in progress until the old grid
  // is back.
  const ValueScope<bool> work_{Options->WorkInProgress, true};  // no backup holds the fine grid
};

// Shared at file level because DrawMeasuringLine, which the rubber band calls, takes no arguments.
WorldPoint measureStart, measureEnd;

void DrawMeasuringLine() {
  // The end may lie left of the start or below it; the overlap test needs the corners in order.
  const WorldBox line = NormaliseBox(WorldBox{measureStart.X, measureStart.Y, measureEnd.X, measureEnd.Y});
  if (!BoxesOverlap(line, GetViewRect())) return;
  SetDrawMode(HighlightMode);
  SelectLayerColour(SelectionLayer);
  DrawTrackLine(measureStart.X, measureStart.Y, measureEnd.X, measureEnd.Y, 1);
}

void MeasureDistance(WorldPoint start) {
  // Both ends start at the same point, so the band begins without length.
  measureStart = measureEnd = start;
  SetStatusMessage("Select Measure End Point");
  int key = 0;
  {
    RubberBand line(DrawMeasuringLine);
    while (key != KeyEnter && key != KeyEscape) {
      key = TrackCursor();
      // The end point moves inside Around, and also for the key that ends the loop, so the result
      // belongs to the location at which Enter was pressed.
      line.Around([] { measureEnd = GetLocationXY(); });
    }
  }
  // Escape ends without a result. From (1000, 1000) to (4000, 5000) the distance is 5000, with
  // 3000 in X and 4000 in Y, the last two without a sign.
  if (key == KeyEnter) {
    const auto apart = [](Length a, Length b) { return FormatViewLength(std::abs(a - b)); };
    const std::string distance =
        "Distance Measured = " +
        FormatViewLength(ToLength(Distance(measureStart.X, measureStart.Y, measureEnd.X, measureEnd.Y)));
    SetStatusMessage(distance);  // the grid for measuring is nobody's setting
    ShowInfoMessage(distance + "\rX Distance = " + apart(measureEnd.X, measureStart.X) +
                    "\rY Distance = " + apart(measureEnd.Y, measureStart.Y));
  }
  ClearStatusMessage();
}

}  // namespace

void ListComponentsCommand() {
  // The chosen component itself is of no interest: an empty answer skips the file, and any other
  // one writes the list that the picker has left.
  if (!PickComponentFromList().empty()) WriteNameList(ComponentsPlaced);
}

void ListSelectedPinsCommand() {
  {
    const BusyCursor busy;
    ListPins([](Pad* pad) { return IsPrimitiveSelected(pad); });
    SortInfoLines();
  }
  SetInfoTitle(GetMessageText(SelectedPins));
  if (!GetInfoLineCount())
    ShowNoPinsSelectedMessage();
  else if (ShowInfoDialog())
    WriteNameList(SelectedPins);
}

void ListNetsCommand() {
  if (!RequireNetsLoaded()) return;
  {
    const BusyCursor busy;
    ClearInfoLists();
    ForEachNet([](Net* net) { AddInfoLine(net->Name); });
    SortInfoLines();
  }
  SetInfoTitle(GetMessageText(NetsLoaded));
  if (ShowInfoDialog()) WriteNameList(NetsLoaded);
}

void ListPlanePins(int command) {
  constexpr int firstPlaneCommand = 146;
  // Command 146 gives plane 0 and title 163, command 149 gives plane 3 and title 166.
  const int plane = command - firstPlaneCommand;  // from 0
  // Titles 164 to 166 have no enumerator but are valid values: an enum that reaches 163 covers all
  // of 0 to 255.
  const Subject subject = Subject(PinsOnPlane1 + plane);
  {
    const BusyCursor busy;
    ListPins([=](Pad* pad) { return PlaneLayerOfCode(pad->PlaneConnection) == FirstPlaneLayer + plane; });
    SortInfoLines();
    ForEachNet([=](Net* net) {
      if (net->PlaneLayer == FirstPlaneLayer + plane) AddInfoLine2(net->Name);
    });
  }
  SetInfoTitle(GetMessageText(subject));
  // Only the pins count here. A plane that has nets assigned but no pins gets the message and not
  // the two lists.
  if (!GetInfoLineCount())
    ShowNoPowerPlanePinsMessage();
  else if (ShowInfoDoubleDialog())
    WriteNameList(subject);
}

void MeasureDistanceCommand() {
  // Lives through the whole loop, so the fine grid holds from one measurement to the next and the
  // old one returns when no start point is given any more.
  const MeasuringGrid grid;
  while (GetLocation("Select Measure Start Point", SnapGridPopupCommand)) MeasureDistance(GetLocationXY());
}

void MeasureOnceCommand() {
  const MeasuringGrid grid;
  MeasureDistance(MouseToWorld());
}

void SelectedLengthCommand() {
  double total = 0;
  // Tells an empty selection from selected copper whose lengths add up to zero.
  bool isAny = false;
  const auto measure = [&](const PrimitiveHeader* copper) {
    if (!IsPrimitiveSelected(copper)) return;
    isAny = true;
    total += GetCopperLength(copper);
  };
  ForEachTrack(measure);
  ForEachOwnedTrack(measure);
  ForEachArc(measure);
  ForEachOwnedArc(measure);
  if (!isAny) return ShowNoneSelectedMessage("Tracks Or Arcs");
  // A thousandth of the mils is inches: a total of 2500 mil gives 2.5 Inch, or 2.5 * 25.4 = 63.5
  // mm.
  const double inches = RealUnitsToMils(total / 1000);
  ShowInfoMessage("Distance Measured = " +
                  (IsDisplayImperial() ? RealToStr(inches) + " Inch" : RealToStr(inches * 25.4) + " mm"));
}

}  // namespace kdx
