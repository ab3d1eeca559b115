// global_change.cpp: what a change of all matching objects costs, from OK in the dialog to the finished picture.
#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/text_string.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "edit/change_component.h"
#include "edit/change_records.h"
#include "platform/event_loop.h"
#include "support/bench_board.h"
#include "support/bench_window.h"
#include "support/measure.h"

using namespace kdx;

namespace {

// Times changes of all matching tracks, pads and designators, each with the repaint after it, on a
// board and on one twice as large. TimeOf sets up the shared dialog data and repeats the change
// ten times. The new values live outside the lambdas in Measure, so every round has something to
// change.
struct Figures {
  double widths, layers, pads, designators;
};

// Everything matches, and the box of this property is ticked.
template <class Change>
double TimeOf(int copyBox, Change change) {
  // Reset first, as the data still holds the tick of the measurement before.
  ResetChangeDialogData();
  ChangeDialogData.FlagOf(copyBox) = true;
  return BestOf(10, [&] {
    BeginUndoGroup("Change");
    change();
    RepaintWindows();
  });
}

Figures Measure(double scale) {
  Board* const board = MakeBenchBoard(scale);
  Figures figures{};
  Track track;
  figures.widths = TimeOf(315, [&] {
    // Widens by 10 more in each round; the same width again would leave nothing to do. The fresh
    // Track is the pattern, the other one holds the new values.
    track.Width += 10;
    ChangeMatching(Track(), track);
  });
  figures.layers = TimeOf(321, [&] {
    // Ten rounds go through ten layers, one after the other.
    ++track.Layer;
    ChangeMatching(Track(), track);
  });
  Pad pad;
  figures.pads = TimeOf(363, [&] {
    pad.TopSizeX += Mil(1);
    ChangeMatching(Pad(), pad);
  });
  ComponentText text;
  figures.designators = TimeOf(311, [&] {
    text.Height += 10;
    ChangeMatchingTexts(ComponentText(), text, &Component::Designator);
  });
  FreeBoard(board);
  return figures;
}

}  // namespace

int main(int argc, char** argv) {
  OpenBenchWindow(argc, argv);
  const Figures once = Measure(1), twice = Measure(2);
  bool kept = ReportBoth("width of 100,000 tracks", once.widths, twice.widths, 0.5);
  kept &= ReportBoth("layer of 100,000 tracks", once.layers, twice.layers, 0.5);
  kept &= ReportBoth("size of 20,000 pads", once.pads, twice.pads, 0.5);
  kept &= ReportBoth("height of 1,000 designators", once.designators, twice.designators, 0.5);
  return kept ? 0 : 1;
}
