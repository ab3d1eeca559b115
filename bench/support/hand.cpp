// hand.cpp: a hand that moves the mouse and presses keys for a command that waits for a point.
#include "support/hand.h"

#include <ctime>

#include "platform/event_loop.h"
#include "view/point_input.h"

namespace kdx {

double MillisecondsOfSteps(BoardWindow& window, std::vector<InputEvent> events, FunctionRef<void()> command) {
  const double steps = static_cast<double>(events.size());
  events.push_back(KeyStroke(KeyEscape));
  const HeldInput held;
  std::size_t next = 0;
  std::clock_t start = std::clock();  // anew with the first step: what opens the command is not counted
  const int timer = StartTimer(0, [&] {
    if (!IsInPointerLoop() || !WaitingInput().empty() || next == events.size()) return;
    if (next == 0) start = std::clock();
    events[next].window = &window;
    if (events[next].kind != InputEvent::KeyPress) MovePointer(window, events[next].at);
    WaitingInput().push_back(events[next++]);
  });
  command();
  const double spent = double(std::clock() - start) / CLOCKS_PER_SEC;
  StopTimer(timer);
  return 1e3 * spent / steps;
}

namespace {

InputEvent Mouse(InputEvent::Kind kind, InputEvent::Button button, int x, int y) {
  InputEvent event;
  event.kind = kind;
  event.button = button;
  event.at = {x, y};
  return event;
}

}  // namespace

InputEvent MouseMove(int x, int y) { return Mouse(InputEvent::Move, InputEvent::NoButton, x, y); }
InputEvent MouseClick(int x, int y) { return Mouse(InputEvent::Press, InputEvent::Left, x, y); }

InputEvent KeyStroke(int key) {
  InputEvent event;
  event.kind = InputEvent::KeyPress;
  event.key = key;
  return event;
}

}  // namespace kdx
