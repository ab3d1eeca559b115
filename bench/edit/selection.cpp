// selection.cpp: what a person waits for who selects, copies, pastes and clears a whole large board.
#include "boarddb/board.h"
#include "boarddb/undo.h"
#include "edit/clipboard.h"
#include "edit/clipboard_commands.h"
#include "edit/select_commands.h"
#include "platform/input.h"
#include "support/bench_board.h"
#include "support/bench_window.h"
#include "support/measure.h"
#include "view/zoom.h"

using namespace kdx;

namespace {

// Times select all, copy, paste and clear in turn on a generated board, at scale 1 and at scale 2,
// and reports each pair. The order matters: copy needs the selection, and paste needs what copy
// put on the clipboard. The fields start at 1e9 so that the first run replaces them through
// std::min.
struct Figures {
  double selectAll = 1e9, copy = 1e9, paste = 1e9, clear = 1e9;
};

// All in turn, with their repaints.
Figures Measure(BoardWindow& window, double scale) {
  Board* const board = MakeBenchBoard(scale);
  MarkBoardReady();
  SetBoardWindow(window.GetNumber());
  ZoomToBoard();
  const HeldInput held;
  const auto time = [&](double& best, auto work) {
    best = std::min(best, SecondsOf([&] {
                      work();
                      window.PaintNow();
                    }));
  };
  Figures figures;
  for (int run = 0; run < 3; ++run) {
    time(figures.selectAll, SelectAllCommand);
    InputEvent enter;
    enter.kind = InputEvent::KeyPress;
    enter.key = KeyEnter;
    // The Enter is queued ahead, outside the timed work, so that it is already waiting if
    // CopySelection asks for input.
    WaitingInput().push_back(enter);
    time(figures.copy, CopySelection);
    DeselectAllCommand();
    BeginUndoGroup("Paste");
    time(figures.paste, [] {
      const auto [x, y] = GetClipboardReference();
      PasteRun run;
      // One mil to the right of the clipboard reference, so that the pasted objects don't coincide
      // with their originals.
      run.PasteObjects({{x + Mil(1), y}});
      run.JoinNewPins();
    });
    time(figures.clear, ClearSelectionCommand);
  }
  // The window still exists after this, so the next call of Measure has to make its own board and
  // attach it again.
  FreeBoard(board);
  return figures;
}

}  // namespace

int main(int argc, char** argv) {
  BoardWindow* window = OpenBenchWindow(argc, argv);
  const Figures once = Measure(*window, 1), twice = Measure(*window, 2);
  bool kept = ReportBoth("select all of 100,000 tracks with 1000 components", once.selectAll, twice.selectAll, 0.5);
  kept &= ReportBoth("copy them", once.copy, twice.copy, 0.5);
  kept &= ReportBoth("paste them", once.paste, twice.paste, 0.5);
  kept &= ReportBoth("clear them", once.clear, twice.clear, 0.5);
  return kept ? 0 : 1;
}
