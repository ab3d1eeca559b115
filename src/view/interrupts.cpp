// interrupts.cpp: looks for input that should stop the running repaint.
#include "view/interrupts.h"

#include <algorithm>

#include "boarddb/board.h"
#include "platform/clock.h"

namespace kdx {
namespace {

// Stops a running repaint on input by setting OperationAborted; putOff tells that it must be
// finished later. RunningRepaint sets up the shared state, then CheckRedrawInterrupt looks at the
// queue at intervals.
bool painting = false;
bool putOff = false;
bool interruptible = true;
std::int64_t nextLook = 0;
std::size_t waitingBefore = 0;  // input from before the repaint doesn't stop it: nothing may be there to take it

constexpr int lookEvery = 30;  // milliseconds

// At the end of the zoom range the key would change nothing, so it doesn't stop the repaint.
bool CanZoom(int key) {
  return (key == KeyPageUp && GetZoomScale() < largestZoomScale) ||
         (key == KeyPageDown && GetZoomScale() > smallestZoomScale);
}

void LookForInterrupt() {
  const bool clicksElsewhere = PollInputKeepingClicks();
  if (!interruptible) return;
  if (clicksElsewhere) OperationAborted = putOff = true;
  auto& waiting = WaitingInput();
  // The queue may have shrunk since the start: with 3 waiting then and 1 now, the search starts at
  // the end.
  for (auto event = waiting.begin() + std::min(waitingBefore, waiting.size()); event != waiting.end(); ++event) {
    const bool press = event->kind == InputEvent::Press || event->kind == InputEvent::DoubleClick;
    const bool key = event->kind == InputEvent::KeyPress;
    if (key && (event->key == KeyEscape || event->key == KeySpace)) {
      // The key is used up here, whereas clicks and zoom keys stay queued. Erasing invalidates the
      // iterator, so the loop must be left.
      waiting.erase(event);
      OperationAborted = true;
      return;
    }
    if ((press && event->button == InputEvent::Left) || (key && CanZoom(event->key))) {
      OperationAborted = putOff = true;
      return;
    }
  }
}

}  // namespace

void CheckRedrawInterrupt() {
  if (!painting || OperationAborted || SteadyMilliseconds() < nextLook) return;
  LookForInterrupt();
  // The clock is read again, so that the pause counts from the end of the look.
  nextLook = SteadyMilliseconds() + lookEvery;
}

RunningRepaint::RunningRepaint() : painting_(painting, true) {
  putOff = false;
  waitingBefore = WaitingInput().size();
  nextLook = SteadyMilliseconds() + lookEvery;
}

bool IsPaintingBoard() { return painting; }
bool WasRepaintPutOff() { return putOff; }

UninterruptedRepaints::UninterruptedRepaints() : ValueScope(interruptible, false) {}

}  // namespace kdx
