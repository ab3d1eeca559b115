// location.cpp: leads the location by pointer and keys, and keeps it on the snap grid.
#include "view/location.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "boarddb/board.h"
#include "boarddb/view_lengths.h"
#include "common/status_line.h"
#include "common/strings.h"
#include "platform/windows.h"
#include "view/crosshair.h"
#include "view/draw_state.h"
#include "view/repaint.h"
#include "view/scrolling.h"
#include "view/view_transform.h"

namespace kdx {
namespace {

// The point that the pointer was put on by the program.
struct HeldPoint {
  Pixel pointer;
  WorldBox view;
  WorldPoint point;
};
std::optional<HeldPoint> held;

// A place that was named exactly. It needs no grid until the location leaves it.
std::optional<WorldPoint> exactPlace;

constexpr double finestStep = 10;

double SnapStep() {
  const double grid = GetSnapGrid();
  return std::isfinite(grid) && grid >= finestStep ? grid : finestStep;
}

// The last step before the board area ends where the nearest one lies beyond it.
Length SnapFrom(Length origin, Length coordinate) {
  const double nearest = origin + RoundToSnapGrid(ToLength(std::int64_t(coordinate) - origin));
  return ToLength(nearest < 0 ? nearest + SnapStep() : nearest > maxCoordinate ? nearest - SnapStep() : nearest);
}

// The edge of the board area lies on no grid.
Length HoldToArea(Length origin, std::int64_t coordinate) {
  const Length held = ClampToArea(coordinate);
  return held == coordinate ? held : SnapFrom(origin, held);
}

// One step inside the edge that `coordinate` lies beyond. The grid itself puts locations half a step beyond; they stay,
// or the location would jump to and fro under a pointer that rests there.
Length PullInto(Length coordinate, Length low, Length high) {
  const double beyond = SnapStep() / 2 + 1;
  if (coordinate < low - beyond) return ToLength(low + SnapStep());
  if (coordinate > high + beyond) return ToLength(high - SnapStep());
  return coordinate;
}

bool IsPointerInView() {
  const BoardWindow* window = ViewWindow();
  return window && ViewCanvas().Area().Contains(PointerIn(*window));
}

WorldPoint OnGridInView(WorldPoint point) {
  return {SnapFrom(GetOriginX(), PullInto(point.X, GetViewMinX(), GetViewMaxX())),
          SnapFrom(GetOriginY(), PullInto(point.Y, GetViewMinY(), GetViewMaxY()))};
}

void MoveBySteps(int right, int up) { MoveLocationBy(ToLength(right * SnapStep()), ToLength(up * SnapStep())); }

}  // namespace

WorldPoint MouseToWorld(Pixel pointer) {
  if (held && held->pointer == pointer && held->view == GetViewRect()) return held->point;
  held.reset();
  return ScreenToWorldPoint(pointer);
}

WorldPoint MouseToWorld() {
  const BoardWindow* window = ViewWindow();
  return window ? MouseToWorld(PointerIn(*window)) : GetLocationXY();
}

WorldPoint PlaceMeantBy(Pixel pointer) {
  const WorldPoint at = MouseToWorld(pointer), location = GetLocationXY();
  const WorldPoint inArea{ClampToArea(at.X), ClampToArea(at.Y)};
  return OnGridInView(inArea) == location ? inArea : location;
}

WorldPoint PlaceMeant() {
  const BoardWindow* window = ViewWindow();
  return window && IsPointerInView() ? PlaceMeantBy(PointerIn(*window)) : GetLocationXY();
}

void MovePointerToLocation() {
  const BoardWindow* window = ViewWindow();
  if (!window) return;
  const WorldPoint location = GetLocationXY();
  Pixel pixel = WorldToScreenPoint(location.X, location.Y);
  if (IsInView(location)) {  // its lower and right edges fall just beyond the last pixels, where the mouse meets others
    pixel.x = std::clamp(pixel.x, 0, std::max(ViewCanvas().Width() - 1, 0));
    pixel.y = std::clamp(pixel.y, 0, std::max(ViewCanvas().Height() - 1, 0));
  }
  MovePointer(*window, pixel);
  held = HeldPoint{PointerIn(*window), GetViewRect(), location};
}

void TakePointerAlong() {
  if (IsPointerInView()) MovePointerToLocation();
}

void SetLocationFromMouse() {
  const WorldPoint point = MouseToWorld();
  SetLocationX(point.X);
  SetLocationY(point.Y);
  SnapAndShowLocation();
}

void FollowPointer() {
  if (Options->LockCursor && IsPointerInView()) SetLocationFromMouse();
}

void SetLocationAndScroll(Length x, Length y) {
  SetLocationX(x);
  SetLocationY(y);
  if (!IsInView(GetLocationXY())) CentreAndRedraw();
  ShowLocation();
  MovePointerToLocation();
}

void SetExactLocation(Length x, Length y) {
  exactPlace = {x, y};
  SetLocationAndScroll(x, y);
}

void MoveLocationBy(std::int64_t dx, std::int64_t dy) {
  if (!IsInView(GetLocationXY())) SnapLocationToGrid();  // the scroll bars have left it behind
  const bool isExact = exactPlace == GetLocationXY();
  SetLocationX(HoldToArea(GetOriginX(), GetLocationX() + dx));
  SetLocationY(HoldToArea(GetOriginY(), GetLocationY() + dy));
  if (isExact) exactPlace = GetLocationXY();  // a step from there is as long as any other
  ShowLocation();
  SetPointerHasEnteredView(true);  // it follows
  PanTowards(GetLocationXY());
  if (Options->AutoPan && !IsInView(GetLocationXY())) CentreAndRedraw();  // a long step
  MovePointerToLocation();
}

void MoveLocationUp() { MoveBySteps(0, 1); }
void MoveLocationDown() { MoveBySteps(0, -1); }
void MoveLocationLeft() { MoveBySteps(-1, 0); }
void MoveLocationRight() { MoveBySteps(1, 0); }
void MoveLocationFarUp() { MoveBySteps(0, 10); }
void MoveLocationFarDown() { MoveBySteps(0, -10); }
void MoveLocationFarLeft() { MoveBySteps(-10, 0); }
void MoveLocationFarRight() { MoveBySteps(10, 0); }

double RoundToSnapGrid(Length distance) {
  const double step = SnapStep();
  if (step == finestStep) return distance;  // no whole millimetre lies on this grid
  const double towardsOrigin = std::trunc(distance / step) * step;
  const double away = towardsOrigin + (distance < 0 ? -step : step);
  return std::abs(away - distance) <= std::abs(towardsOrigin - distance) ? away : towardsOrigin;
}

void SnapLocationToGrid() {
  if (exactPlace == GetLocationXY() && IsInView(*exactPlace)) return;
  exactPlace.reset();
  const WorldPoint snapped = OnGridInView(GetLocationXY());
  SetLocationX(snapped.X);
  SetLocationY(snapped.Y);
}

std::string LocationText() {
  const bool isExact = exactPlace == GetLocationXY();
  const auto text = [=](Length coordinate, Length origin) {
    const Length distance = ToLength(std::int64_t(coordinate) - origin);
    return std::string(CutText(isExact ? FormatViewLength(distance) : FormatSnappedCoordinate(distance), 20));
  };
  return "X:" + text(GetLocationX(), GetOriginX()) + " Y:" + text(GetLocationY(), GetOriginY());
}

void ShowLocation() {
  ShowStatusText1(LocationText());
  RefreshCrosshair();
}

void SnapAndShowLocation() {
  SnapLocationToGrid();
  ShowLocation();
}

std::string FormatSnappedCoordinate(Length distance) { return FormatViewLength(ToLength(RoundToSnapGrid(distance))); }

}  // namespace kdx
