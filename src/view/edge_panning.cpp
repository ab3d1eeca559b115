// edge_panning.cpp: finds out how long the mouse has been at the edge of the view.
#include "view/edge_panning.h"

#include <optional>

#include "boarddb/board.h"
#include "platform/clock.h"
#include "view/scrolling.h"

namespace kdx {
namespace {

constexpr int strip = 8;                          // pixels
constexpr int restBefore = 250, stepEvery = 125;  // milliseconds; a step is a tenth of the view

std::optional<std::int64_t> nextStep;  // while the mouse is in the strip

// -1 at the lower end, 1 at the upper one.
int SideOf(int at, int size) {
  const int width = int(strip * Canvas::PixelRatio());
  return at < width ? -1 : at >= size - width ? 1 : 0;
}

Length Towards(int side, Length low, Length high) { return side < 0 ? low : side > 0 ? high : low / 2 + high / 2; }

}  // namespace

int PanAtEdge(BoardWindow& window) {
  if (!IsMouseOver(window)) return nextStep.reset(), -1;
  const Canvas& canvas = window.GetCanvas();
  const Pixel pointer = PointerIn(window);
  const int right = SideOf(pointer.x, canvas.Width()), down = SideOf(pointer.y, canvas.Height());
  if (right == 0 && down == 0) {
    SetPointerHasEnteredView(true);
    nextStep.reset();
    return -1;
  }
  const std::int64_t now = SteadyMilliseconds();
  if (!nextStep) nextStep = now + restBefore;
  if (now < *nextStep) return int(*nextStep - now);
  if (!PanTowards({Towards(right, GetViewMinX(), GetViewMaxX()), Towards(down, GetViewMaxY(), GetViewMinY())}))
    return -1;
  nextStep = SteadyMilliseconds() + stepEvery;
  return stepEvery;
}

}  // namespace kdx
