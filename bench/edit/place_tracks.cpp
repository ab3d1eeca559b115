// place_tracks.cpp: what a hand that lays tracks waits for on a large board. Processor time, without the sleep between
// two events.
#include "edit/place_tracks.h"

#include <vector>

#include "common/options.h"
#include "edit/track_corner.h"
#include "platform/event_loop.h"
#include "support/bench_window.h"
#include "support/measure.h"
#include "view/view_transform.h"
#include "view/zoom.h"

using namespace kdx;

namespace {

constexpr int steps = 200;

// Lays tracks with these events, each given once the command waits for it; milliseconds of a step.
double MillisecondsOf(BoardWindow& window, std::vector<InputEvent> events) {
  events.emplace_back();
  events.back().kind = InputEvent::KeyPress;
  events.back().key = KeyEscape;
  const HeldInput held;
  const WorldPoint from = ScreenToWorldPoint({100, 100});
  trackPlacement.LegStartX = from.X;
  trackPlacement.LegStartY = from.Y;
  std::size_t next = 0;
  const int timer = StartTimer(0, [&] {
    if (!WaitingInput().empty() || next == events.size()) return;
    events[next].window = &window;
    if (events[next].kind != InputEvent::KeyPress) MovePointer(window, events[next].at);
    WaitingInput().push_back(events[next++]);
  });
  const std::clock_t start = std::clock();
  PlaceTracks(nullptr);
  const double spent = double(std::clock() - start) / CLOCKS_PER_SEC;
  StopTimer(timer);
  return 1e3 * spent / steps;
}

InputEvent Mouse(InputEvent::Kind kind, int x, int y) {
  InputEvent event;
  event.kind = kind;
  event.button = kind == InputEvent::Press ? InputEvent::Left : InputEvent::NoButton;
  event.at = {x, y};
  return event;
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
      moves.push_back(Mouse(InputEvent::Move, 100 + 7 * i, 100 + 3 * i));
      clicks.push_back(Mouse(InputEvent::Press, 100 + 7 * i, 100 + i % 2 * 7));
    }
    kept &= Report("mouse move with the rubber band out", MillisecondsOf(*window, moves), "ms", 2);
    kept &= Report("committing a segment with its check", MillisecondsOf(*window, clicks), "ms", 5);
  }
  return kept ? 0 : 1;
}
