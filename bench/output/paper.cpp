// paper.cpp: what a layer on paper costs. With arguments it prints a board file into a PDF file, to be looked at:
//   bench_paper BOARD.pcb FILE.pdf [option=value ...] [output layer code ...], without a code all layers in one picture
#include <cstdlib>
#include <cstring>
#include <string>

#include "boarddb/settings.h"
#include "files/board_files.h"
#include "output/print_run.h"
#include "platform/event_loop.h"
#include "platform/files.h"
#include "support/bench_board.h"
#include "support/measure.h"

using namespace kdx;

namespace {

void Set(const std::string& name, double value) {
  PlotterSettings& settings = GetPlotterSettings();
  if (name == "holes") settings.PrintHoles = value;
  if (name == "fit") settings.PrintFitToPage = value;
  if (name == "scale") settings.PrintScale = value;
  if (name == "together") settings.PrintFinalLayout = static_cast<std::uint8_t>(value);
  if (name == "spacing") settings.PrintLayerSpacing = static_cast<Length>(value * unitsPerMil);
  if (name == "black") settings.PrintMonochrome = static_cast<std::uint8_t>(value);
  if (name == "mode")
    settings.FillPlotMode = settings.TrackPlotMode = settings.PadPlotMode = settings.ViaPlotMode =
        settings.StringPlotMode = settings.ArcPlotMode = static_cast<std::uint8_t>(value);
  if (name == "symbols") GetOutputSettings().SymbolKind = static_cast<std::uint8_t>(value);
  if (name == "mirror") GetOutputSettings().FlipLayers.fill(value);
}

void Print(bool composite, const std::string& fileName) {
  PrintBoard(composite, *OpenPrinter(std::string(pdfPrinter), fileName));
}

int PrintFile(int count, char** arguments) {
  NewBoard();
  bool hasBoardRecord = false, composite = true;
  if (LoadBoardFile(arguments[1], hasBoardRecord) == LoadFailed) return 1;
  GetOutputSettings().PlotLayers.fill(false);
  for (int i = 3; i < count; ++i) {
    if (const char* equals = std::strchr(arguments[i], '=')) {
      Set({arguments[i], static_cast<std::size_t>(equals - arguments[i])}, std::atof(equals + 1));
    } else {
      GetOutputSettings().PlotLayers.at(std::atoi(arguments[i])) = true;
      composite = false;
    }
  }
  Print(composite, arguments[2]);
  return 0;
}

double SecondsForALayer(double scale) {
  Board* board = MakeBenchBoard(scale);
  GetOutputSettings().PlotLayers.fill(false);
  GetOutputSettings().PlotLayers[1] = true;
  Set("fit", 1);
  const std::string name = RuntimeDirectory() + "bench.pdf";
  const double seconds = BestOf(3, [&] { Print(false, name); });
  DeleteFileIfExists(name);
  FreeBoard(board);
  return seconds;
}

}  // namespace

int main(int argc, char** argv) {
  StartApplication(argc, argv);
  if (argc > 2) return PrintFile(argc, argv);
  const double one = SecondsForALayer(1), two = SecondsForALayer(2);
  bool isKept = Report("one layer to PDF, 100,000 tracks", one, "s", 1);
  isKept &= Report("  twice the board", two / one, "times", 2.3);
  return isKept ? 0 : 1;
}
