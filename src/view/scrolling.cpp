// scrolling.cpp: scrolls the picture and paints the strip that comes into sight.
#include "view/scrolling.h"

#include <algorithm>
#include <cmath>

#include "boarddb/board.h"
#include "common/units.h"
#include "common/value_scope.h"
#include "view/draw_state.h"
#include "view/interrupts.h"
#include "view/rubber_bands.h"

namespace kdx {
namespace {

// Moves the view along one axis and keeps the picture and scroll bars in step with it. ScrollView
// turns a scroll bar action into a new low edge, shifts the pixels that stay in sight and has the
// rest painted at once. PanTowards leads to the same path when a point reaches the edge of the
// view. This flag holds panning back, and the next one keeps a scroll from starting inside
// another.
bool pointerHasEntered = true;
bool scrolling = false;

// How far the scroll bar wants the view's lower edge to go, along the axis of the world.
double ShiftOf(bool horizontal, ScrollAction action, int position, double low, double high) {
  // A view from 0 to 1000 moves by 100 for a line and by 500 for a page.
  const double step = std::floor((high - low) / 10);
  const double forward = horizontal ? 1 : -1;  // downwards the world gets smaller
  switch (action) {
    case ScrollAction::LineBack: return -forward * step;
    case ScrollAction::LineForward: return forward * step;
    case ScrollAction::PageBack: return -forward * 5 * step;
    case ScrollAction::PageForward: return forward * 5 * step;
    case ScrollAction::Position: break;
  }
  // The vertical bar counts from the top and the world from the bottom, so the position is
  // mirrored. It stands for the centre of the view, and the shift is the distance between the
  // centres.
  const double centre = horizontal ? ScrollToWorld(position) : maxCoordinate - ScrollToWorld(position);
  return centre - (low + high) / 2;
}

}  // namespace

bool ScrollView(bool horizontal, ScrollAction action, int position) {
  BoardWindow* window = ViewWindow();
  if (!window || scrolling || window->IsPainting() || IsPaintingBoard()) return false;
  const ValueScope scope(scrolling, true);
  const WorldBox view = GetViewRect();
  const Length low = horizontal ? view.X1 : view.Y1, high = horizontal ? view.X2 : view.Y2;
  const double extent = double(high) - low, scale = GetZoomScale();
  const double wanted = low + ShiftOf(horizontal, action, position, low, high);
  // The edge is put on a whole pixel, since existing pixels can only be shifted by whole ones: at
  // a scale of 0.1, 107 becomes pixel 11 and so 110.
  const double onPixels = std::nearbyint(std::nearbyint(wanted * scale) / scale);
  // Leaves room for the full extent, so the view keeps its size at the ends of the world.
  const Length newLow = ToLength(std::clamp(onPixels, 0.0, maxCoordinate - extent));
  if (newLow == low) return false;

  // The figures must go before the view changes; afterwards their painters would hit other pixels
  // and leave the old figures standing.
  const RubberBandsAside aside;
  const UninterruptedRepaints whole;
  if (horizontal)
    SetViewRect(newLow, view.Y1, ToLength(newLow + extent), view.Y2);
  else
    SetViewRect(view.X1, newLow, view.X2, ToLength(newLow + extent));

  const double pixels = std::nearbyint(newLow * scale) - std::nearbyint(low * scale);
  const int size = horizontal ? window->GetCanvas().Width() : window->GetCanvas().Height();
  // Once the shift is as long as the canvas, no old pixel stays in sight.
  if (std::abs(pixels) >= size)
    window->Invalidate();
  else
    window->Scroll(horizontal ? -int(pixels) : 0, horizontal ? 0 : int(pixels));
  UpdateScrollBars();
  window->PaintNow();
  return true;
}

bool PanTowards(WorldPoint point) {
  if (!pointerHasEntered || !Options->AutoPan) return false;
  const bool page = IsShiftDown();
  const ScrollAction back = page ? ScrollAction::PageBack : ScrollAction::LineBack;
  const ScrollAction forward = page ? ScrollAction::PageForward : ScrollAction::LineForward;
  // Each call moves one axis, the horizontal one first. An edge already at the end of the world is
  // passed over, so the other axis gets its turn.
  if (point.X <= GetViewMinX() && GetViewMinX() > 0) return ScrollView(true, back);
  if (point.X >= GetViewMaxX() && GetViewMaxX() < maxCoordinate) return ScrollView(true, forward);
  // Forward means downwards, where Y gets smaller, so the lower edge asks for forward and the
  // upper one for back.
  if (point.Y <= GetViewMinY() && GetViewMinY() > 0) return ScrollView(false, forward);
  if (point.Y >= GetViewMaxY() && GetViewMaxY() < maxCoordinate) return ScrollView(false, back);
  return false;
}

void SetPointerHasEnteredView(bool entered) { pointerHasEntered = entered; }

void UpdateScrollBars() {
  BoardWindow* window = ViewWindow();
  if (!window) return;
  const auto along = [&](bool horizontal, Length low, Length high) {
    const Length centre = ToLength((double(low) + high) / 2);
    window->SetScrollBar(horizontal, WorldToScroll(horizontal ? centre : maxCoordinate - centre),
                         WorldToScroll(ToLength(double(high) - low)));
  };
  along(true, GetViewMinX(), GetViewMaxX());
  along(false, GetViewMinY(), GetViewMaxY());
}

}  // namespace kdx
