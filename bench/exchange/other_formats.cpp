// other_formats.cpp: files for other programs, of a large board, and reading a drawing of it.
// With the names of boards: writes theirs into the present directory, to be looked at with other programs.
#include <filesystem>
#include <string>

#include "boarddb/board.h"
#include "boarddb/undo.h"
#include "common/file_names.h"
#include "common/options.h"
#include "exchange/dxf_export.h"
#include "exchange/dxf_import.h"
#include "exchange/hyperlynx_export.h"
#include "files/board_files.h"
#include "support/bench_board.h"
#include "support/measure.h"

using namespace kdx;

namespace {

std::string ScratchFile(const char* name) { return std::filesystem::temp_directory_path() / name; }

struct Figures {
  double written, simulated, read;
};
Figures Measure(double scale) {
  Board* board = MakeBenchBoard(scale);
  const std::string drawing = ScratchFile("kdx-bench.dxf"), simulation = ScratchFile("kdx-bench.hyp");
  Figures figures;
  figures.written = BestOf(3, [&] { WriteDxfFile(drawing); });
  figures.simulated = BestOf(3, [&] { WriteHyperLynxFile(simulation); });
  FreeBoard(board);
  board = NewBoard();
  figures.read = SecondsOf([&] {
    BeginUndoGroup("Import DXF");
    ReadDxfFile(drawing);
  });
  FreeBoard(board);
  return figures;
}

void WriteAll(const std::string& boardFile) {
  bool fitView = false;
  Board* board = NewBoard();
  SetBoardFileName(boardFile);
  LoadBoardFile(boardFile, fitView);
  const std::string base = GetFileBaseName(boardFile);
  WriteDxfFile(base + ".dxf");
  WriteHyperLynxFile(base + ".hyp");
  FreeBoard(board);
}

}  // namespace

int main(int argc, char** argv) {
  for (int i = 1; i < argc; ++i) WriteAll(argv[i]);
  if (argc > 1) return 0;
  const Figures one = Measure(1), two = Measure(2);
  bool kept = Report("A drawing written", one.written, "s", 0.3);
  kept &= Report("The file for simulation", one.simulated, "s", 0.3);
  kept &= Report("A drawing read", one.read, "s", 0.5);
  kept &= Report("A drawing written, twice the board", two.written / one.written, "times", 2.3);
  kept &= Report("The file for simulation, twice the board", two.simulated / one.simulated, "times", 2.3);
  kept &= Report("A drawing read, twice the board", two.read / one.read, "times", 2.3);
  return kept ? 0 : 1;
}
