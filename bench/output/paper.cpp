// paper.cpp: what a layer on paper costs, printed and plotted. With arguments it brings a board file into a PDF or a
// plot file, to be looked at:
//   bench_paper BOARD.pcb FILE.pdf|FILE.plt [option=value ...] [output layer code ...]
// Without a code all layers are in one picture.
#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <string>

#include "boarddb/settings.h"
#include "files/board_files.h"
#include "output/plot_run.h"
#include "output/plotter.h"
#include "output/print_run.h"
#include "platform/event_loop.h"
#include "platform/files.h"
#include "support/bench_board.h"
#include "support/measure.h"

using namespace kdx;

namespace {

// Takes fractions, as scale=1.5 needs them; where a whole number is stored the rest is cut off.
// Unknown names are passed over.
void Set(const std::string& name, double value) {
  PlotterSettings& settings = GetPlotterSettings();
  if (name == "holes") settings.PrintHoles = value;
  if (name == "fit") settings.PrintFitToPage = value;
  if (name == "scale") settings.PrintScale = value;
  if (name == "together") settings.PrintFinalLayout = static_cast<std::uint8_t>(value);
  // From mil to units of the board, then cut to a whole number of units.
  if (name == "spacing") settings.PrintLayerSpacing = static_cast<Length>(value * unitsPerMil);
  if (name == "black") settings.PrintMonochrome = static_cast<std::uint8_t>(value);
  // One value for all six kinds of shapes, from fills to arcs.
  if (name == "mode")
    settings.FillPlotMode = settings.TrackPlotMode = settings.PadPlotMode = settings.ViaPlotMode =
        settings.StringPlotMode = settings.ArcPlotMode = static_cast<std::uint8_t>(value);
  if (name == "pen")
    for (PlotterPen& pen : settings.PlotterPens) pen.PenThickness = static_cast<Length>(value * unitsPerMil);
  if (name == "open") settings.PlotHoles = value;
  if (name == "language") settings.PlotLanguage = static_cast<std::uint8_t>(value);
  if (name == "symbols") GetOutputSettings().SymbolKind = static_cast<std::uint8_t>(value);
  if (name == "mirror") GetOutputSettings().FlipLayers.fill(value);
}

// The ending alone chooses: .plt in small letters goes to the plotter, any other name to the PDF
// printer. The plotter gets a function that opens the file, not an open file.
void Print(bool composite, const std::string& fileName) {
  if (fileName.ends_with(".plt"))
    PlotBoard(composite, {[&] { return OpenPlotFile(fileName); }, {}});
  else
    PrintBoard(composite, *OpenPrinter(std::string(pdfPrinter), fileName));
}

int PrintFile(int count, char** arguments) {
  NewBoard();
  // Stays true until a layer code is met, so options alone still give the one picture with all
  // layers.
  bool composite = true;
  if (LoadBoardFile(arguments[1]) == LoadFailed) return 1;
  // Clears the layers that are already chosen, so that only codes from the command line count.
  GetOutputSettings().PlotLayers.fill(false);
  for (int i = 3; i < count; ++i) {
    // With an equals sign it is an option, split at the first one: pen=10 calls Set with "pen" and
    // 10. Anything else is read as a layer code.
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

// The extension comes with its dot. It completes the file name, and through Print it also decides
// between printing and plotting.
double SecondsForALayer(double scale, const char* extension) {
  Board* board = MakeBenchBoard(scale);
  GetOutputSettings().PlotLayers.fill(false);
  // The only layer left on, so that one layer is what gets timed.
  GetOutputSettings().PlotLayers[1] = true;
  // Fitted to the page, so that both sizes of board find room on it.
  Set("fit", 1);
  const std::string name = RuntimeDirectory() + "bench" + extension;
  double seconds = 1e9;  // of the processor, which others may use as well
  // All five runs write the same file, and the lowest time is kept. The large starting value gives
  // way to the first run.
  for (int run = 0; run < 5; ++run) {
    const std::clock_t start = std::clock();
    Print(false, name);
    // std::clock counts ticks of processor time, which CLOCKS_PER_SEC turns into seconds.
    seconds = std::min(seconds, double(std::clock() - start) / CLOCKS_PER_SEC);
  }
  DeleteFileIfExists(name);
  FreeBoard(board);
  return seconds;
}

}  // namespace

int main(int argc, char** argv) {
  StartApplication(argc, argv);
  if (argc > 2) return PrintFile(argc, argv);
  bool isKept = true;
  // Each kind of output is judged on its own, with a ratio between its two board sizes.
  for (const char* extension : {".pdf", ".plt"}) {
    const double one = SecondsForALayer(1, extension), two = SecondsForALayer(2, extension);
    isKept &= Report((std::string("one layer to ") + extension + ", 100,000 tracks").c_str(), one, "s", 1);
    isKept &= Report("  twice the board", two / one, "times", 2.3);
  }
  return isKept ? 0 : 1;
}
