// place_tracks.cpp: what a hand that lays tracks waits for on a large board. Processor time, without the sleep between
// two events.
#include "edit/place_tracks.h"

#include <vector>

#include "common/options.h"
#include "edit/track_corner.h"
#include "support/bench_window.h"
#include "support/hand.h"
#include "support/measure.h"
#include "view/view_transform.h"
#include "view/zoom.h"

using namespace kdx;

namespace {

// Feeds made-up mouse events to PlaceTracks and reports the milliseconds of a step, first with the
// whole board in sight and then zoomed in. For each view main builds one list of moves and one of
// clicks, and LayTracks sets the start of the leg before it replays a list.
constexpr int steps = 200;

// Milliseconds of a step.
double LayTracks(BoardWindow& window, const std::vector<InputEvent>& events) {
  // Both event paths begin near screen point (100, 100). Its board point depends on the view, so
  // the zoom must be set first.
  const WorldPoint from = ScreenToWorldPoint({100, 100});
  trackPlacement.LegStartX = from.X;
  trackPlacement.LegStartY = from.Y;
  return MillisecondsOfSteps(window, events, [] { PlaceTracks(nullptr); });
}

}  // namespace

int main(int argc, char** argv) {
  BoardWindow* window = OpenBenchWindow(argc, argv);
  Options->LiveClearanceCheck = true;
  Options->TabPopsDialog = false;

  bool kept = true;
  for (const bool whole : {true, false}) {
    ZoomToBoard();
    for (int i = 0; i < 5 && !whole; ++i) ZoomInCommand();
    std::printf("%s\n", whole ? "The whole board in sight" : "A part of the board in sight");
    std::vector<InputEvent> moves, clicks;
    for (int i = 1; i <= steps; ++i) {
      moves.push_back(MouseMove(100 + 7 * i, 100 + 3 * i));
      // The y alternates, as i % 2 is taken before the product: click 1 is at (107, 107), click 2
      // at (114, 100).
      clicks.push_back(MouseClick(100 + 7 * i, 100 + i % 2 * 7));
    }
    kept &= Report("mouse move with the rubber band out", LayTracks(*window, moves), "ms", 2);
    kept &= Report("committing a segment with its check", LayTracks(*window, clicks), "ms", 5);
  }
  return kept ? 0 : 1;
}
