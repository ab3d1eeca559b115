// plot_run.cpp: sheets, layers and pens of a plot.
#include "output/plot_run.h"

#include <vector>

#include "boarddb/board.h"
#include "boarddb/settings.h"
#include "boarddb/walks.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/text_lookups.h"
#include "output/drill_legend.h"
#include "output/output_layers.h"
#include "output/output_status.h"
#include "output/plot_items.h"
#include "output/plot_lists.h"
#include "output/plotter.h"
#include "output/special_strings.h"

namespace kdx {

namespace {

// Takes a plot from the first checks to the closing of the channel. PlotBoard sets up the shared
// state (duplicates, holes, transform, output procedures), draws either one composite sheet or a
// sheet for each film, and then puts that state back. Both ways draw through DrawWithEachPen,
// which repeats the sheet for the pens that are present, while the procedures pass over what
// belongs to another pen.
constexpr int penCount = 8, plotFilePort = 4;

// The board's lower left corner comes to lie as far from that of the paper as layers lie apart on prints.
void SetPlotTransform() {
  const PlotterSettings& s = GetPlotterSettings();
  // A factor of zero or less counts as 1, so that an empty setting cannot shrink the plot to a
  // point.
  const auto orOne = [](double factor) { return factor > 0 ? factor : 1; };
  PlotTransform& t = plotTransform;
  t.PlotXScale = orOne(s.PlotScale) * orOne(s.PlotXCorrection);
  t.PlotYScale = orOne(s.PlotScale) * orOne(s.PlotYCorrection);
  const double shiftX = double(s.PrintLayerSpacing) - GetBoardMinX(),
               shiftY = double(s.PrintLayerSpacing) - GetBoardMinY();
  // The shift is in scaled units, and the offset setting is added unscaled. With a spacing of 500,
  // a board that starts at 1000 and a scale of 2, shiftX is -500 and the result is the offset
  // minus 1000.
  t.PlotXShift = ToLength(s.PlotXOffset + shiftX * t.PlotXScale);
  t.PlotYShift = ToLength(s.PlotYOffset + shiftY * t.PlotYScale);
  SetOutputOffset(ToLength(shiftX), ToLength(shiftY));
}

void ShowSheet(int number, int of, const std::string& item) {
  const Length margin = GetPlotterSettings().PrintLayerSpacing;
  // The margin counts on both sides: a board from 0 to 6000 with a margin of 500 gives 7000. The
  // sum is made in 64 bits, as the extent of a large board need not fit a Length.
  const std::int64_t width = std::int64_t{GetBoardMaxX()} - GetBoardMinX() + 2 * std::int64_t{margin};
  const std::int64_t height = std::int64_t{GetBoardMaxY()} - GetBoardMinY() + 2 * std::int64_t{margin};
  ResetPrintCounters();
  SetPrintPageText(number, of);
  SetPrintItemText(item);
  if (outputStatus.NewSheet) outputStatus.NewSheet(ToLength(width), ToLength(height));
}

int FirstPresentPen() {
  // The search has no upper end, so at least one pen must be present. PlotBoard makes sure of it
  // before anything is drawn.
  int pen = 1;
  while (!IsPenPresent(pen)) ++pen;
  return pen;
}

// What the first pen passes over tells which of the others have anything to draw.
void DrawWithEachPen(const std::function<void(int pen, bool hasWork)>& draw) {
  StartPenSurvey();
  const int first = FirstPresentPen();
  for (int pen = first; pen <= penCount && !OperationAborted; ++pen) {
    if (!IsPenPresent(pen)) continue;
    SelectPen(pen);
    // The first pen must always draw, since its pass feeds the survey. With pens 2, 5 and 7
    // present and records for 2 and 7, the callback gets true, false, true. It is called without
    // work too, so that it can still draw what it assigns to pens itself.
    draw(pen, pen == first || IsPenAskedFor(pen));
  }
}

void PlotFinalSheets(const PlotChannel& channel) {
  const bool waits = GetPlotterSettings().PlotWaitBetweenSheets;
  const std::vector<int> codes = ListPlottedCodes();
  if (!PreparePlotLists(1, true)) return;
  int sheet = 0;
  for (const int code : codes) {
    if (OperationAborted) return;
    // A refused sheet does not use up a number: if the second of three is passed over, the third
    // is shown as 2 of 3.
    if (waits && channel.newPaper && !channel.newPaper()) continue;
    ShowSheet(++sheet, static_cast<int>(codes.size()), GetPlotLayerName(code));
    OutputMirror = GetOutputMirror(code);
    ClearDrillSizeTable();
    DrawWithEachPen([&](int, bool hasWork) {
      if (hasWork) OutputLayer(code);
    });
    // Comes after all pen passes, so the legends are drawn once for each film and not once for
    // each pen.
    if (IsDrillDrawingCode(code)) DrawDrillLegendsWith(FirstPresentPen());
    EndSheet(waits || code != codes.back());
    ShowPrintCounters();
  }
}

// DMPL has no command for a new page. Only a person at the plotter can bring one.
bool CanChangePaper() {
  const PlotterSettings& s = GetPlotterSettings();
  const bool isFile = s.PlotPort == plotFilePort;
  // Refusal needs language 1, two or more films, and either no wait between sheets or a plot into
  // a file, where waiting brings no new paper.
  if (s.PlotLanguage != 1 || ListPlottedCodes().size() < 2 || (s.PlotWaitBetweenSheets && !isFile)) return true;
  ShowStopMessage("DMPL has no new page: all layers would lie on one sheet.\rPlot one layer at a time, or in HPGL");
  return false;
}

// The record type comes from the list alone, so a plain function such as PlotComponent can be
// passed as well as a stored procedure.
template <typename Records>
void PlotAll(const Records& records, const std::function<void(typename Records::value_type)>& plot) {
  for (const auto record : records) {
    if (OperationAborted) return;
    plot(record);
  }
}

template <typename T>
void PlotOwned(const ListOf<T>& list, const std::function<void(T*)>& plot) {
  // Primitives of components are not in PlotLists, so their layers have to be tested here, one by
  // one.
  for (T* record = list; record && !OperationAborted; record = static_cast<T*>(record->Next))
    if (GetPlotterSettings().PrintLayerIncluded[record->Layer]) plot(record);
}

void PlotComponent(Component* component) {
  const OutputProcs& procs = GetOutputProcs();
  PlotOwned(component->Arcs, procs.ArcProc);
  PlotOwned(component->Fills, procs.FillProc);
  PlotOwned(component->Pads, procs.PadProc);
  PlotOwned(component->Strings, procs.StringProc);
  PlotOwned(component->Tracks, procs.TrackProc);
  PlotOwned(component->Vias, procs.ViaProc);
  const auto plotText = [&](TextString* text) {
    // A component may lack either text, hence the test for null before its layer is read.
    if (text && GetPlotterSettings().PrintLayerIncluded[text->Layer]) procs.StringProc(text);
  };
  if (component->ShowComment) plotText(component->Comment);
  if (component->ShowDesignator) plotText(component->Designator);
}

void PlotCompositeSheet() {
  if (!PreparePlotLists(0, true)) return;
  OutputMirror = false;
  ShowSheet(1, 1, "Composite");
  const OutputProcs& procs = GetOutputProcs();
  DrawWithEachPen([&](int pen, bool hasWork) {
    for (int layer = 1; layer <= layerCount && !OperationAborted; ++layer) {
      // Each layer is drawn in the pass of its one pen. An unplotted layer has -1, which matches
      // none, as pens count from 1.
      if (LayerPen(layer) != pen) continue;
      SetPrintItemText(GetLayerName(layer));
      const LayerPlotLists& lists = PlotLists[layer];
      PlotAll(lists.Pads, procs.PadProc);
      PlotAll(lists.Tracks, procs.TrackProc);
      PlotAll(lists.Fills, procs.FillProc);
      PlotAll(lists.Strings, procs.StringProc);
      PlotAll(lists.Arcs, procs.ArcProc);
    }
    // Components and vias can need several pens, so they go through every pass that has work, and
    // the procedures sort out the pens. The first pass meets them all, which tells the survey
    // about the later ones.
    if (hasWork) {
      SetPrintItemText("Components");
      PlotAll(PlotComponents, PlotComponent);
      SetPrintItemText("Vias");
      PlotAll(PlotVias, procs.ViaProc);
    }
    if (LayerPen(ConnectionLayer) != pen) return;
    SetPrintItemText(GetLayerName(ConnectionLayer));
    ForEachConnection(UntilAborted(PlotConnection));
  });
}

}  // namespace

bool PlotBoard(bool composite, const PlotChannel& channel) {
  if (!AnyPenPresent()) {
    ShowNoPlotterPensMessage();
    return false;
  }
  // These checks come before the channel is opened, so a refusal leaves nothing to undo.
  if (!HasOutput(composite) || (!composite && !CanChangePaper())) return false;
  if (!channel.open()) return false;
  // Must precede both branches, since each builds its plot lists from the marks set here.
  RemoveDuplicatePrimitives();
  PrepareSpecialStrings();
  BuildHoleList();
  SetPlotTransform();
  SetPlotProcs(composite);
  StartPlot(GetPlotterSettings().PlotLanguage);
  if (composite)
    PlotCompositeSheet();
  else
    PlotFinalSheets(channel);
  EndSheet(GetPlotterSettings().PlotWaitBetweenSheets);
  // The result is kept while the shared state is reset below, which also happens after an abort.
  const bool isWhole = ClosePlotChannel();
  RestorePlotLists();
  RestoreDuplicatePrimitives();
  FreeHoleList();
  OutputMirror = false;
  SetOutputOffset(0, 0);
  SetOutputProcs({});
  return isWhole;
}

}  // namespace kdx
