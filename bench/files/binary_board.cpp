// binary_board.cpp: what opening and saving a binary board file cost, as the commands do it.
#include <cstdlib>

#include "files/board_files.h"
#include "platform/event_loop.h"
#include "platform/files.h"
#include "support/bench_board.h"
#include "support/measure.h"

using namespace kdx;

namespace {

// Saves a generated board and opens it again, at two scales, and reports the times and how they
// grow. Measure has to save first, because the opening reads that file; if either fails, the
// program ends with code 1.
struct Figures {
  double save, open;
};

Figures Measure(double scale) {
  const std::string path = RuntimeDirectory() + "bench.PCB";
  Figures figures{};
  Board* board = MakeBenchBoard(scale);
  figures.save = BestOf(5, [&] {
    if (!SaveBoardFile(path, SaveBinary)) std::exit(1);
  });
  FreeBoard(board);
  for (int run = 0; run < 5; ++run) {
    // The empty board is made outside the timed part, so only the loading counts.
    board = NewBoard();
    const double open = SecondsOf([&] {
      if (LoadBoardFile(path) != Loaded) std::exit(1);
    });
    // The field starts at 0, so run 0 must store its time outright: a minimum with 0 would stay 0.
    figures.open = run ? std::min(figures.open, open) : open;
    FreeBoard(board);
  }
  DeleteFileIfExists(path);
  DeleteFileIfExists(RuntimeDirectory() + "bench.BAK");
  return figures;
}

}  // namespace

int main(int argc, char** argv) {
  StartApplication(argc, argv);
  const Figures one = Measure(1), two = Measure(2);
  bool isKept = Report("binary board file, 100,000 tracks: open", one.open * 1e3, "ms", 100);
  isKept &= Report("  save", one.save * 1e3, "ms", 100);
  isKept &= Report("twice the board: open", two.open / one.open, "times", 2.3);
  isKept &= Report("  save", two.save / one.save, "times", 2.3);
  return isKept ? 0 : 1;
}
