// view_transform.cpp: conversion between the board's world and the pixels of its window, and the choice of the view.
#include "view/view_transform.h"

#include <algorithm>
#include <cmath>

#include "boarddb/board.h"
#include "platform/windows.h"
#include "view/draw_state.h"

namespace kdx {
namespace {

// Converts between world units and window pixels with the zoom scale, which is in pixels per unit,
// and chooses the view rectangle from which the conversions count. Both ends of a distance are
// rounded to pixels from the world's corner before they are subtracted, and y is flipped at the
// height of the canvas. The functions that choose a view end in PlaceView, which derives the size
// from the present scale, so the scale has to be set before they are called. A scale that isn't
// positive counts as 1 in the conversions.
double ToPixels(double length) {
  const double scale = GetZoomScale();
  return std::nearbyint(scale > 0 ? length * scale : length);
}

double ToUnits(double pixels) {
  const double scale = GetZoomScale();
  return std::nearbyint(scale > 0 ? pixels / scale : pixels);
}

// Counted from the corner of the world, not of the view: halves are rounded alike wherever the view stands, and
// scrolling moves a picture as a whole.
int PixelsBetween(Length from, Length to) { return ToLength(ToPixels(to) - ToPixels(from)); }

double Bounded(double value) { return std::clamp(value, 0.0, double(maxCoordinate)); }

// Snaps to the grid of pixels: at a scale of 0.01, 149 units round to 1 pixel, which is 100 units.
// A view corner on this grid lets pixels counted from the view agree with those counted from the
// world's corner.
double OnWholePixels(double coordinate) { return ToUnits(ToPixels(std::nearbyint(coordinate))); }

}  // namespace

int WorldToScreenLength(Length length) { return ToLength(ToPixels(length)); }

Length ScreenToWorldLength(int pixels) { return ToLength(ToUnits(pixels)); }

// Its own inverse, so it serves both directions. Row 0 becomes Height(), the first row below the
// canvas.
int FlipScreenY(int y) { return ViewCanvas().Height() - y; }

Pixel WorldToScreenPoint(Length x, Length y) {
  return {PixelsBetween(GetViewMinX(), x), FlipScreenY(PixelsBetween(GetViewMinY(), y))};
}

WorldPoint ScreenToWorldPoint(Pixel pixel) {
  return {ToLength(Bounded(ToUnits(pixel.x) + GetViewMinX())),
          ToLength(Bounded(ToUnits(FlipScreenY(pixel.y)) + GetViewMinY()))};
}

PixelBox ScreenRectOfBox(const WorldBox& box, std::int64_t margin) {
  const WorldBox grown = GrowBox(NormaliseBox(box), margin);
  const Pixel lowest = WorldToScreenPoint(grown.X1, grown.Y1), highest = WorldToScreenPoint(grown.X2, grown.Y2);
  // The flip gives the lowest y the largest row, so the top comes from highest and the bottom from
  // lowest.
  return {lowest.x, highest.y, highest.x + 1, lowest.y + 1};
}

WorldBox WorldBoxOfPixels(const PixelBox& area) {
  const int margin = int(std::ceil(2 * Canvas::PixelRatio()));  // thin lines are that many pixels wide
  const double left = GetViewMinX(), bottom = GetViewMinY();
  // Not held to the board area, unlike ScreenToWorldPoint: with the view in the corner of the
  // world, the margin reaches below 0.
  return {ToLength(left + ToUnits(area.left - margin)), ToLength(bottom + ToUnits(FlipScreenY(area.bottom + margin))),
          ToLength(left + ToUnits(area.right + margin)), ToLength(bottom + ToUnits(FlipScreenY(area.top - margin)))};
}

void PlaceView(double x, double y) {
  const Canvas& canvas = ViewCanvas();
  const double width = Bounded(canvas.Width() / GetZoomScale());
  const double height = Bounded(canvas.Height() / GetZoomScale());
  // Snapped first, then pushed back so that the far edge stays within maxCoordinate. When the
  // window shows more than the whole area, width equals maxCoordinate and x becomes 0.
  x = std::max(std::min(std::max(OnWholePixels(x), 0.0), maxCoordinate - width), 0.0);
  y = std::max(std::min(std::max(OnWholePixels(y), 0.0), maxCoordinate - height), 0.0);
  SetViewRect(ToLength(x), ToLength(y), ToLength(Bounded(x + width)), ToLength(Bounded(y + height)));
}

void CentreViewOnLocation() {
  const Canvas& canvas = ViewCanvas();
  PlaceView(GetLocationX() - Bounded(canvas.Width() / GetZoomScale()) / 2,
            GetLocationY() - Bounded(canvas.Height() / GetZoomScale()) / 2);
}

void ZoomViewAtPointer() {
  const BoardWindow* window = ViewWindow();
  // Without a window this fails the test below, and the view is centred instead.
  const Pixel pointer = window ? PointerIn(*window) : Pixel{-1, -1};
  const Canvas& canvas = ViewCanvas();
  if (pointer.x < 0 || pointer.y < 0 || pointer.x >= canvas.Width() || pointer.y >= canvas.Height())
    return CentreViewOnLocation();
  // The corner goes as far left of the location as the pointer is from the left edge: at a scale
  // of 0.01, a pointer at x = 300 puts it 30000 units to the left.
  PlaceView(GetLocationX() - Bounded(pointer.x / GetZoomScale()),
            GetLocationY() - Bounded(FlipScreenY(pointer.y) / GetZoomScale()));
}

void ZoomToRect(Length x1, Length y1, Length x2, Length y2) {
  x1 = ClampToArea(x1), y1 = ClampToArea(y1), x2 = ClampToArea(x2), y2 = ClampToArea(y2);
  const Canvas& canvas = ViewCanvas();
  double scale = 1;  // the board holds it to the largest
  // The smaller ratio wins, so that both sides fit: 800 pixels for 80000 units give 0.01, and 600
  // pixels for 30000 units would allow 0.02.
  if (x2 > x1) scale = std::min(scale, double(canvas.Width()) / (x2 - x1));
  if (y2 > y1) scale = std::min(scale, double(canvas.Height()) / (y2 - y1));
  SetZoomScale(scale);

  // CentreViewOnLocation works from the location, so that has to move first; the old one comes
  // back if the new view shows it.
  const WorldPoint before = GetLocationXY();
  SetLocationX(ToLength((double(x1) + x2) / 2));
  SetLocationY(ToLength((double(y1) + y2) / 2));
  CentreViewOnLocation();
  if (IsInView(before)) {
    SetLocationX(before.X);
    SetLocationY(before.Y);
  }
}

}  // namespace kdx
