// text_board.cpp: what opening, checking and saving a text board file cost.
#include "files/text_board.h"

#include <cstdlib>

#include "boarddb/constructors.h"
#include "files/board_check.h"
#include "platform/event_loop.h"
#include "platform/files.h"
#include "support/bench_board.h"
#include "support/measure.h"

using namespace kdx;

namespace {

// Seconds, each the shortest of five runs.
struct Figures {
  double save, open, check;
};

Figures Measure(double scale) {
  const std::string path = RuntimeDirectory() + "bench.pcb";
  Figures figures{};
  Board* board = MakeBenchBoard(scale);
  // The board just made is written here and freed below, so the runs that follow get their board
  // from the file alone.
  figures.save = BestOf(5, [&] {
    if (!WriteTextBoardFile(path)) std::exit(1);
  });
  FreeBoard(board);
  // Each run reads into a board of its own, because the check works on what the reading just
  // before it left in memory. Both are timed in the same run.
  for (int run = 0; run < 5; ++run) {
    board = NewBoard();
    const double open = SecondsOf([&] {
      if (!ReadTextBoardFile(path).Read) std::exit(1);
    });
    const double check = SecondsOf([] {
      if (CheckAndRepairBoard() != NothingRepaired) std::exit(1);
    });
    // The fields start at 0, which std::min would keep for good, so the first run sets them and
    // later runs can only lower them.
    figures.open = run ? std::min(figures.open, open) : open;
    figures.check = run ? std::min(figures.check, check) : check;
    FreeBoard(board);
  }
  DeleteFileIfExists(path);
  return figures;
}

}  // namespace

int main(int argc, char** argv) {
  StartApplication(argc, argv);
  const Figures one = Measure(1), two = Measure(2);
  bool ok = Report("Text board file, 100,000 tracks: open", one.open, "s", 0.3);
  // &= does not stop at a false value, so the remaining figures are still reported after one has
  // failed.
  ok &= Report("  save", one.save, "s", 0.3);
  ok &= Report("  check and repair after opening", one.check, "s", 0.1);
  // Work that grows in step with the board gives a ratio near 2, quadratic work one near 4.
  ok &= Report("Twice the board: open", two.open / one.open, "times", 2.3);
  ok &= Report("  save", two.save / one.save, "times", 2.3);
  ok &= Report("  check and repair", two.check / one.check, "times", 2.3);
  return ok ? 0 : 1;
}
