// print_run.cpp: scale, sheets and layers of a print job.
#include "output/print_run.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/settings.h"
#include "boarddb/walks.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/text_lookups.h"
#include "common/units.h"
#include "output/drill_legend.h"
#include "output/output_layers.h"
#include "output/output_status.h"
#include "output/plot_lists.h"
#include "output/print_items.h"
#include "output/print_shapes.h"
#include "output/special_strings.h"
#include "platform/io_result.h"

namespace kdx {

namespace {

using Mils = std::int64_t;  // whole mils of the board

// Prints the board on as many sheets as its scale and layout need. PrintBoard prepares the strings
// and primitives, lets one PrintRun do the job and then undoes the preparation. The run first
// works out the scale and the sheet's size in mils of the board, then either puts several layers
// on a sheet or tiles each picture over overlapping sheets. For each sheet or layer it sets the
// offsets in printPage that the shape functions read. OperationAborted stops the loops, and
// EndPrintJob then aborts the job instead of ending it.
constexpr Mils mostUnasked = 100;  // sheets: more are a lost text far outside, or a scale of ten for one

// Expects a of at least 0 and b above 0: 1001 over 500 gives 3, and 0 gives 0.
Mils CeilingOf(Mils a, Mils b) { return (a + b - 1) / b; }

// The sheets of one direction.
struct Tiling {
  Mils page, overlap, count;
  std::int64_t shift;  // brings the board to the middle of them, in database units

  Tiling(Mils boardSize, Length boardStart, Mils pageSize, double overlapWanted)
      : page(pageSize), overlap(std::min(std::llround(overlapWanted), static_cast<long long>(pageSize / 2))) {
    // An empty board still takes one sheet. The first count ignores the overlap, because a board
    // that fits on one sheet needs none. Limiting the overlap to half a page keeps the step
    // between sheets above zero.
    count = std::max<Mils>(1, CeilingOf(boardSize, page));
    if (count > 1)
      count = CeilingOf(boardSize, page - overlap);
    else
      overlap = 0;
    // Half of the spare space goes before the board. A board of 18000 on pages of 10000 with an
    // overlap of 500 takes 2 sheets with a total of 19500, so it starts 750 mils in.
    shift = (Total() - boardSize) / 2 * unitsPerMil - boardStart;
  }
  Mils Total() const { return count * page - (count - 1) * overlap; }
  Length End() const { return ToLength(Total() * unitsPerMil); }
  // Undoes the shift to give the board coordinate of a sheet's edge. In the same example sheet 0
  // starts 750 mils before the board and sheet 1 starts 8750 after its beginning.
  std::int64_t Start(Mils sheet) const { return sheet * (page - overlap) * unitsPerMil - shift; }
};

class PrintRun {
 public:
  PrintRun(bool composite, PrintSurface& surface)
      : composite_(composite), surface_(surface), settings_(GetPlotterSettings()) {
    // The difference is taken in 64 bits because it may exceed what a Length holds.
    width_ = UnitsToWholeMils(ToLength(std::int64_t{GetBoardMaxX()} - GetBoardMinX()));
    height_ = UnitsToWholeMils(ToLength(std::int64_t{GetBoardMaxY()} - GetBoardMinY()));
  }

  void Print() {
    // Must come first: it sets the page size and may clear the layer spacing, and both are read
    // below.
    SetupPrintPage();
    ChooseColours();
    SetPrintProcs(composite_);
    const Mils spacing = 2 * Mils{UnitsToWholeMils(std::max(0, settings_.PrintLayerSpacing))};
    const Mils spacedWidth = std::max<Mils>(1, width_ + spacing), spacedHeight = std::max<Mils>(1, height_ + spacing);
    // Needs room for at least one layer with its spacing, so columns and rows are at least 1. A
    // page of 10000 by 8000 and a spaced board of 3000 by 3500 give 3 by 2.
    if (!composite_ && settings_.PrintFinalLayout == 1 && spacedWidth <= pageWidth_ && spacedHeight <= pageHeight_)
      PrintSeveralOnASheet(pageWidth_ / spacedWidth, pageHeight_ / spacedHeight);
    else
      PrintTiled();
    EndPrintJob();
  }

 private:
  // The sheet, measured in mils of the board.
  void SetupPrintPage() {
    constexpr double fitMargin = 0.95;
    // There are 0.0254 mm to a mil, so 254 mm are 10000. The minimum of 1 keeps the divisions
    // below from meeting zero.
    const double pageWidth = std::max(1.0, std::nearbyint(surface_.WidthMm() / 0.0254));
    const double pageHeight = std::max(1.0, std::nearbyint(surface_.HeightMm() / 0.0254));
    const double correctionX = settings_.PrintXCorrection > 0 ? settings_.PrintXCorrection : 1;
    const double correctionY = settings_.PrintYCorrection > 0 ? settings_.PrintYCorrection : 1;
    double scale = std::clamp(settings_.PrintScale, smallestPrintScale, largestPrintScale);
    if (settings_.PrintFitToPage) {
      // Changes the plotter settings themselves, not a copy.
      settings_.PrintLayerSpacing = 0;
      const auto ratio = [](Mils board, double page) { return board ? board / page : 0.1; };
      // The tighter direction decides. A board of 20000 by 5000 on 10000 by 8000 has ratios 2 and
      // 0.625, so the scale is 0.475. An empty direction counts as 0.1, and dividing by the larger
      // correction keeps the corrected picture within the page.
      scale = fitMargin / std::max(ratio(width_, pageWidth), ratio(height_, pageHeight)) /
              std::max(correctionX, correctionY);
    }
    printPage.Surface = &surface_;
    printPage.PrintXScale = scale * correctionX;
    printPage.PrintYScale = scale * correctionY;
    // A larger scale leaves room for less of the board: 10000 mils at scale 2 hold 5000.
    pageWidth_ = std::max(1ll, std::llround(pageWidth / printPage.PrintXScale));
    pageHeight_ = std::max(1ll, std::llround(pageHeight / printPage.PrintYScale));
  }

  void ChooseColours() {
    // Layer sheets and monochrome composites keep this cleared table, so their layers share one
    // colour.
    printPage.PrintColourTable = {};
    if (composite_ && !settings_.PrintMonochrome)
      printPage.PrintColourTable = surface_.ColourCount() <= 2 ? settings_.PrintGreyColours : settings_.PrintColours;
  }

  // False, and the end of the run, when the printer refuses.
  bool StartPrintSheet(Mils pages, const std::string& item) {
    SetPrintItemText(item);
    SetPrintPageText(static_cast<int>(++page_), static_cast<int>(pages));
    if (outputStatus.NewSheet) outputStatus.NewSheet(covered_.X, covered_.Y);
    // The first sheet begins the job and later ones continue it. The page is counted even when
    // this fails, so EndPrintJob still aborts the surface.
    const bool isStarted = page_ == 1 ? surface_.Begin("KDX " + GetBoardFileName()) : surface_.NewSheet();
    if (!isStarted) {
      ShowStopMessage("Print Job Could Not Be Started");
      OperationAborted = true;
    }
    return isStarted;
  }

  void EndPrintJob() {
    // No sheet was started, so there is no job to end or abort.
    if (!page_) return;
    ShowPrintCounters();
    if (OperationAborted) return surface_.Abort();
    if (surface_.End()) return;
    if (PendingIoResult())
      CheckIoError();
    else
      ShowStopMessage("Print Job Could Not Be Started");
  }

  void PrintTiled() {
    constexpr double overlapAcross = 500, overlapUp = 1000;  // mils of the sheet
    // The overlap is fixed on paper, so it is divided by the scale to get mils of the board: 500
    // at scale 2 are 250.
    const Tiling x(width_, GetBoardMinX(), pageWidth_, overlapAcross / printPage.PrintXScale);
    const Tiling y(height_, GetBoardMinY(), pageHeight_, overlapUp / printPage.PrintYScale);
    SetOutputOffset(ToLength(x.shift), ToLength(y.shift));
    covered_ = {x.End(), y.End()};
    if (!PreparePlotLists(composite_ ? 0 : 1, false)) return;
    // A composite is one picture, so a single code 0 stands for all its layers.
    const std::vector<int> codes = composite_ ? std::vector{0} : ListPlottedCodes();
    const Mils pages = x.count * y.count * static_cast<Mils>(codes.size());
    if (pages > mostUnasked &&
        !AskYesNoBox("This takes " + std::to_string(pages) + " sheets. Print them all?", ButtonNo))
      return;
    // One layer covers all its sheets before the next begins, and its counters run across them.
    for (const int code : codes) {
      ResetPrintCounters();
      for (Mils i = 0; i < x.count; ++i)
        for (Mils j = 0; j < y.count; ++j) {
          if (OperationAborted) return;
          PlaceSheet(x.Start(i), y.Start(j));
          if (!StartPrintSheet(pages, composite_ ? "Composite" : GetPlotLayerName(code))) return;
          if (composite_)
            PrintCompositePicture();
          else
            PrintOutputLayer(code);
        }
    }
  }

  void PlaceSheet(std::int64_t left, std::int64_t bottom) {
    const std::int64_t width = pageWidth_ * unitsPerMil, height = pageHeight_ * unitsPerMil;
    printPage.PrintOffsetX = ToLength(left);
    printPage.PrintOffsetY = ToLength(bottom);
    // The window reaches a quarter of a sheet beyond each edge. It only decides which shapes are
    // skipped, not where they lie.
    printPage.PrintWindow = {ToLength(left - width / 4), ToLength(bottom - height / 4), ToLength(left + width * 5 / 4),
                             ToLength(bottom + height * 5 / 4)};
  }

  void PrintSeveralOnASheet(Mils columns, Mils rows) {
    // The spare width is shared so that each board has the same gap on both sides: three boards of
    // 2800 on 10000 get 266 each.
    const Mils gapX = (pageWidth_ - columns * width_) / (2 * columns);
    const Mils gapY = (pageHeight_ - rows * height_) / (2 * rows);
    if (!PreparePlotLists(1, false)) return;
    printPage.PrintWindow = {-maxCoordinate, -maxCoordinate, maxCoordinate, maxCoordinate};  // drill legends reach out
    covered_ = {ToLength(pageWidth_ * unitsPerMil), ToLength(pageHeight_ * unitsPerMil)};
    const std::vector<int> codes = ListPlottedCodes();
    const Mils perSheet = columns * rows, sheets = CeilingOf(static_cast<Mils>(codes.size()), perSheet);
    for (Mils i = 0; i < static_cast<Mils>(codes.size()) && !OperationAborted; ++i) {
      ResetPrintCounters();
      // With 3 columns and 2 rows, layer 5 goes to column 2, row 1, and layer 7 to column 1, row 0
      // of the second sheet.
      const Mils column = i % columns, row = i % perSheet / columns;
      const std::int64_t x = (gapX + column * (width_ + 2 * gapX)) * unitsPerMil;
      const std::int64_t y = (gapY + row * (height_ + 2 * gapY)) * unitsPerMil;
      printPage.PrintOffsetX = ToLength(GetBoardMinX() - x);
      printPage.PrintOffsetY = ToLength(GetBoardMinY() - y);
      SetOutputOffset(ToLength(x - GetBoardMinX()), ToLength(y - GetBoardMinY()));
      // Only the first layer of a sheet starts one, and the sheet's title names that layer.
      if (i % perSheet == 0 && !StartPrintSheet(sheets, GetPlotLayerName(codes[i]))) return;
      PrintOutputLayer(codes[i]);
    }
  }

  void PrintOutputLayer(int code) {
    SetPrintItemText(GetPlotLayerName(code));
    OutputMirror = GetOutputMirror(code);
    // The drill sizes are counted while the layer is output, so the table is emptied before it and
    // the legends follow after it.
    ClearDrillSizeTable();
    OutputLayer(code);
    if (IsDrillDrawingCode(code)) DrawDrillLegends();
  }

  void PrintCompositePicture() {
    OutputMirror = false;
    for (int layer = 1; layer <= layerCount; ++layer) {
      if (!settings_.PrintLayerIncluded[layer]) continue;
      SetPrintItemText(GetLayerName(layer));
      CompositeOutputBoardLayer(layer);
    }
    SetPrintItemText("Components");
    CompositeOutputComponents();
    SetPrintItemText("Vias");
    CompositeOutputVias();
    // Connections come last, so they lie over the rest.
    if (!settings_.PrintLayerIncluded[ConnectionLayer]) return;
    SetPrintItemText(GetLayerName(ConnectionLayer));
    ForEachConnection(UntilAborted(PrintConnectionItem));
  }

  const bool composite_;
  PrintSurface& surface_;
  PlotterSettings& settings_;
  Mils width_, height_;  // of the board
  Mils pageWidth_ = 1, pageHeight_ = 1;
  Mils page_ = 0;       // sheets started
  WorldPoint covered_;  // by all sheets together
};

}  // namespace

void PrintBoard(bool composite, PrintSurface& surface) {
  if (!HasOutput(composite)) return;
  PrepareSpecialStrings();
  RemoveDuplicatePrimitives();
  PrintRun(composite, surface).Print();
  // Print returns normally after an abort too, so this restoring also follows an aborted run.
  RestorePlotLists();
  RestoreDuplicatePrimitives();
  OutputMirror = false;
  SetOutputOffset(0, 0);
  SetOutputProcs({});
  // The surface belongs to the caller, so no pointer to it is kept after the run.
  printPage.Surface = nullptr;
}

}  // namespace kdx
