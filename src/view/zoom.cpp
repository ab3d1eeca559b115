// zoom.cpp: zooms by factors and steps, to the board, to windows and back.
#include "view/zoom.h"

#include <algorithm>
#include <map>
#include <optional>
#include <utility>

#include "boarddb/board.h"
#include "boarddb/extents.h"
#include "common/texts.h"
#include "common/value_prompts.h"
#include "common/value_scope.h"
#include "platform/input.h"
#include "platform/windows.h"
#include "view/draw_state.h"
#include "view/location.h"
#include "view/rectangle_picker.h"
#include "view/repaint.h"
#include "view/rubber_bands.h"
#include "view/view_transform.h"

namespace kdx {
namespace {

// Changes the scale or the part in view, redraws, and keeps one earlier view for each window so
// that ZoomLastCommand can return to it. Factors and steps go through ZoomTo; boxes that are
// computed, passed in or picked by the user go through ZoomToBox. PresentView reads the live
// state, so it has to be taken before the scale or the location changes.
constexpr double smallStep = 0.00001;

struct View {
  double scale;
  WorldPoint location, corner;
};
std::map<int, View> lastViews;  // of each window
bool zoomingToWindow = false;

View PresentView() { return {GetZoomScale(), GetLocationXY(), {GetViewMinX(), GetViewMinY()}}; }

void Remember(const View& view) {
  if (!CurrentBoard) return;
  // Entries of closed windows go first, so the map doesn't grow with every window ever opened.
  std::erase_if(lastViews, [](const auto& entry) { return !BoardWindow::Find(entry.first); });
  lastViews[CurrentBoard->Window] = view;
}

// The board holds the scale to its limits; at a limit there is nothing more to do.
void ZoomTo(double scale) {
  const View before = PresentView();
  SetZoomScale(scale);
  // Compared only after setting, when the limits have been applied. Returning before Remember
  // keeps the earlier view for ZoomLastCommand.
  if (GetZoomScale() == before.scale) return Beep();
  Remember(before);
  ZoomAtPointerAndRedraw();
  TakePointerAlong();
}

void ZoomToBox(const WorldBox& box) {
  ZoomToRect(box.X1, box.Y1, box.X2, box.Y2);
  RedrawWholeView();
}

void ZoomToPicked(std::optional<WorldBox> (*pick)(std::string_view, std::string_view), std::string_view firstPrompt,
                  std::string_view secondPrompt) {
  if (zoomingToWindow) return;
  // A call that arrives during the pick finds true here and returns at once.
  const ValueScope zooming(zoomingToWindow, true);
  const InterruptedCommand interrupted;
  // Taken before the pick, so changes to the view while the user picks don't count. It is
  // remembered only once there is a box; a cancelled pick leaves the entry alone.
  const View before = PresentView();
  const auto box = pick(firstPrompt, secondPrompt);
  if (!box) return;
  Remember(before);
  ZoomToBox(*box);
}

}  // namespace

void RememberView() { Remember(PresentView()); }

void ZoomInCommand() { ZoomTo(GetZoomScale() * 2); }
void ZoomOutCommand() { ZoomTo(GetZoomScale() / 2); }
void StepZoomInCommand() { ZoomTo(GetZoomScale() + smallStep); }
void StepZoomOutCommand() { ZoomTo(GetZoomScale() - smallStep); }

void ZoomToBoard() {
  RememberView();
  ComputeBoardExtents();
  // What lies on the very edge would fall beyond the last pixel.
  constexpr int rim = 2;
  const WorldBox board{GetBoardMinX(), GetBoardMinY(), GetBoardMaxX(), GetBoardMaxY()};
  const Canvas& canvas = ViewCanvas();
  // World units per pixel, from the side that needs more of them. A board 96000 units wide on 964
  // pixels has 960 to use, which makes 100 units per pixel and a rim of 200. The inner max keeps
  // the divisor at 1 or more in a tiny window.
  const double pixel = std::max((double(board.X2) - board.X1) / std::max(canvas.Width() - 2 * rim, 1),
                                (double(board.Y2) - board.Y1) / std::max(canvas.Height() - 2 * rim, 1));
  ZoomToBox(GrowBox(board, std::int64_t(rim * pixel)));
}

void ZoomLastCommand() {
  const auto last = CurrentBoard ? lastViews.find(CurrentBoard->Window) : lastViews.end();
  if (last == lastViews.end()) return;
  // Swapped before anything is set, or the entry would mix the new scale with the old location.
  const View back = std::exchange(last->second, PresentView());
  SetZoomScale(back.scale);
  SetLocationX(back.location.X);
  SetLocationY(back.location.Y);
  // Comes after SetZoomScale, since PlaceView takes the size of the view from the scale.
  PlaceView(back.corner.X, back.corner.Y);
  RedrawWholeView();
  MovePointerToLocation();
}

void CentreCommand() {
  CentreAndRedraw();
  MovePointerToLocation();
}
void RefreshCommand() { RedrawWholeView(); }
void ZoomPopupCommand() { PopupZoom(); }

void ZoomWindowCommand() { ZoomToPicked(PickZoomWindowByCorners, GetMessageText(131), GetMessageText(371)); }

void ZoomCentreWindowCommand() {
  ZoomToPicked(PickZoomWindowByCentre, "Select Center of Zoomed Window", "Select Corner of Zoomed Window");
}

void ZoomToArea(Length x1, Length y1, Length x2, Length y2) {
  const InterruptedCommand interrupted;
  RememberView();
  ZoomToBox({x1, y1, x2, y2});
}

}  // namespace kdx
