// clearance_check.cpp: what an edit with on-line checking costs, and the check of a whole board.
#include "netlist/clearance_check.h"

#include <vector>

#include "boarddb/flags.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "common/options.h"
#include "support/bench_board.h"
#include "support/measure.h"

using namespace kdx;

namespace {

// Both in seconds; main turns the edit into milliseconds.
struct Figures {
  double edit, whole;
};

Figures Measure(double scale) {
  Board* board = MakeBenchBoard(scale);
  std::vector<Track*> tracks;
  // The pointers are gathered before timing, so that the edit can pick tracks by index.
  ForEachTrack([&](Track* track) { tracks.push_back(track); });
  Options->LiveClearanceCheck = true;
  BeginUndoGroup("Move");
  Figures figures;
  figures.edit = BestOf(5, [&] {
    // Marks tracks 0, 500, 1000 up to 49,500, spread over the list, so the board needs at least
    // 49,501 tracks. Setting the marks is part of the timed work.
    for (std::size_t i = 0; i < 100; ++i) SetPrimitiveErrorMark(tracks[i * 500]);
    CheckClearance(tracks[tracks.size() / 2]);
  });
  // Three runs on the same board, which still carries the marks of the edits.
  figures.whole = BestOf(3, RunClearanceCheck);
  FreeBoard(board);
  return figures;
}

}  // namespace

int main() {
  const Figures one = Measure(1), two = Measure(2);
  bool kept = Report("Checking one edit, with 100 marks", one.edit * 1000, "ms", 20);
  kept &= Report("Checking the whole board", one.whole, "s", 1);
  // A ratio of the two sizes says how the check grows, whatever the speed of the machine.
  kept &= Report("Checking the whole board, twice the board", two.whole / one.whole, "times", 2.3);
  return kept ? 0 : 1;
}
