// cascade.cpp: computes the steps of the cascade and moves the windows there.
#include "app/cascade.h"

#include <algorithm>

namespace kdx {

namespace {

// Works out stepped places as plain numbers, then applies them to the board windows that are not
// minimised. The window list and the place list run in the same order, from the lowest window to
// the top one, so one index joins them. The places are complete before the first window moves.
constexpr int margin = 3;

}  // namespace

std::vector<WindowPlace> CascadePlaces(int windows, int width, int height, const FrameMetrics& metrics) {
  std::vector<WindowPlace> places;
  // Keeps std::clamp below valid, whose upper bound must not lie under its lower bound of 1.
  if (windows < 1) return places;
  const int right = metrics.border, down = metrics.caption + metrics.border;
  width -= 2 * margin;
  height -= 2 * margin;
  const int perColumn = std::clamp(height / (down + 20), 1, windows);
  width -= windows / perColumn * 2 * right + (windows - 1) * right;
  height -= windows / (perColumn + 1) * (2 * right + margin) + (perColumn - 1) * down;
  WindowPlace place{margin, margin, std::max(width, metrics.minimumWidth), std::max(height, metrics.minimumHeight)};
  for (int i = 1; i <= windows; ++i) {
    places.push_back(place);
    if (i % perColumn == 0) {
      place.x += 3 * right;
      // With a border of 4 the second column starts at 2 * 4 * 1 + 3 = 11, a little lower than the
      // first at 3.
      place.y = 2 * right * (i / perColumn) + margin;
    } else {
      place.x += right;
      place.y += down;
    }
  }
  return places;
}

void CascadeBoardWindows() {
  std::vector<BoardWindow*> windows;
  const int bottom = ArrangeBoardIcons();
  for (BoardWindow* window : BoardWindow::All())
    if (window->GetPlace().state != WindowPlace::Minimised) windows.push_back(window);
  // The active window goes last, so it is activated last; the others keep their order.
  std::stable_partition(windows.begin(), windows.end(), [](auto* window) { return window != BoardWindow::Active(); });
  const auto places = CascadePlaces(int(windows.size()), GetFrameArea().Width(), bottom, GetFrameMetrics());
  for (std::size_t i = 0; i < windows.size(); ++i) windows[i]->SetPlace(places[i]);
  // Not before: a window that follows a maximised one becomes as large.
  for (BoardWindow* window : windows) window->Activate();
}

}  // namespace kdx
