// films.cpp: what the films of a board cost. With arguments it writes those of a board file instead, with the apertures
// that the board needs, to be looked at or compared:
//   bench_films BOARD.pcb BASE [option=value ...] [output layer code ...]
#include <cstdlib>
#include <cstring>
#include <string>

#include "boarddb/settings.h"
#include "files/board_files.h"
#include "output/gerber_numbers.h"
#include "output/gerber_run.h"
#include "output/plot_shapes.h"
#include "platform/dialog.h"
#include "platform/event_loop.h"
#include "platform/files.h"
#include "support/bench_board.h"
#include "support/measure.h"

using namespace kdx;

namespace {

// Compares the name with one option after the other. A name that is not among them changes nothing
// and is not reported.
void Set(const std::string& name, int value) {
  PhotoplotSettings& settings = GetPhotoplotSettings();
  if (name == "embedded") settings.EmbeddedApertures = value;
  if (name == "chords") settings.SoftwareArcs = value;
  if (name == "panels") settings.Panelize = value;
  if (name == "centre") settings.CentreOnFilm = value;
  if (name == "sorted") settings.VectorPlot = value;
  if (name == "g54") settings.UseG54 = value;
  if (name == "decimals") SetGerberDecimals(value);
  // Given in mil and kept in units of the board.
  if (name == "largest") settings.LargestAperture = value * unitsPerMil;
  if (name == "reliefs") settings.GenerateReliefApertures = value;
  if (name == "unconnected") GetOutputSettings().IncludeUnconnectedPads = value;
  if (name == "symbols") GetOutputSettings().SymbolKind = static_cast<std::uint8_t>(value);
  if (name == "mirror") GetOutputSettings().FlipLayers.fill(value);
  // Turned round: mm=1 switches the imperial display off, mm=0 switches it on.
  if (name == "mm") SetDisplayImperial(!value);
}

// Expects the board in arguments[1] and the base name of the films in arguments[2]; options and
// layer codes follow in any order. The result is the exit code.
int WriteFilms(int count, char** arguments) {
  NewBoard();
  if (LoadBoardFile(arguments[1]) == LoadFailed) return 1;
  // The default, set before the options are read, so that embedded=0 can still turn it off.
  Set("embedded", 1);
  for (int i = 3; i < count; ++i) {
    // Splits at the first equals sign: decimals=4 calls Set with "decimals" and 4. A word without
    // one is a layer code.
    if (const char* equals = std::strchr(arguments[i], '='))
      Set({arguments[i], static_cast<std::size_t>(equals - arguments[i])}, std::atoi(equals + 1));
    else
      GetOutputSettings().PlotLayers.at(std::atoi(arguments[i])) = true;
  }
  // Comes after the options, which may change what has to be plotted, and before the films, which
  // use the apertures.
  CreateApertureListFromShapes();
  return WriteGerberFiles(arguments[2]) == GerberResult::Finished ? 0 : 1;
}

double SecondsForTenFilms(double scale, bool sorted) {
  Board* board = MakeBenchBoard(scale);
  // Output layers 1 to 10 make the ten films.
  for (int code = 1; code <= 10; ++code) GetOutputSettings().PlotLayers[code] = true;
  // As large as coordinates go, so the size of the film does not limit the larger board.
  GetPhotoplotSettings().FilmSizeX = GetPhotoplotSettings().FilmSizeY = maxCoordinate;
  Set("embedded", 1);
  Set("sorted", sorted);
  CreateApertureListFromShapes();
  const std::string base = RuntimeDirectory() + "bench";
  const double seconds = BestOf(3, [&] {
    if (WriteGerberFiles(base) != GerberResult::Finished) std::exit(1);
  });
  // Code 1 ends in .GTL, code 2 in .G1 and code 10 in .G9. The names have to follow those that the
  // films were written under.
  for (int code = 1; code <= 10; ++code)
    DeleteFileIfExists(base + ".G" + (code == 1 ? "TL" : std::to_string(code - 1)));
  FreeBoard(board);
  return seconds;
}

}  // namespace

int main(int argc, char** argv) {
  StartApplication(argc, argv);
  // Set before any board is made, so that a complaint ends the program with code 1.
  whenScriptFails = [](const std::string& complaint) {  // nobody is there to answer a message
    std::fprintf(stderr, "%s\n", complaint.c_str());
    std::exit(1);
  };
  ScriptDialog("OK_STOP", ButtonOk);  // the one about octagons
  if (argc > 2) return WriteFilms(argc, argv);
  const double one = SecondsForTenFilms(1, false), two = SecondsForTenFilms(2, false);
  bool isKept = Report("ten copper films, 100,000 tracks", one, "s", 1);
  isKept &= Report("  twice the board", two / one, "times", 2.3);
  // The same board with the sorted option, compared by its time alone and not with the larger
  // board.
  isKept &= Report("  ordered for short travel", SecondsForTenFilms(1, true), "s", 3);
  return isKept ? 0 : 1;
}
