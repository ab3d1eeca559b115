// crosshair.cpp: draws the crosshair in exclusive-or and remembers where it is.
#include "view/crosshair.h"

#include <optional>

#include "boarddb/board.h"
#include "common/options.h"
#include "view/draw_state.h"
#include "view/view_transform.h"

namespace kdx {

namespace {
// Draws the crosshair in exclusive-or, so that a second drawing at the same place removes it.
// shownAt keeps that place, since the location may have moved on by the time it is hidden; empty
// means not shown. Style and view must be the same for both drawings, or traces remain.
std::optional<WorldPoint> shownAt;
}

bool IsCrosshairShown() { return shownAt.has_value(); }

void ShowCrosshair() {
  if (shownAt) return;
  shownAt = GetLocationXY();
  ToggleCrosshairImage();
}

void HideCrosshair() {
  // The image goes first, as it needs shownAt. When nothing is shown, both steps do nothing.
  ToggleCrosshairImage();
  shownAt.reset();
}

void RefreshCrosshair() {
  if (!shownAt || *shownAt == GetLocationXY()) return;
  HideCrosshair();
  ShowCrosshair();
}

void ToggleCrosshairImage() {
  if (shownAt) DrawCrosshair(shownAt->X, shownAt->Y);
}

void DrawCrosshair(Length x, Length y) {
  // Half the width of the small and diagonal styles: 100 pixels at a ratio of 2.
  const int arm = int(50 * Canvas::PixelRatio());
  const Pixel at = WorldToScreenPoint(x, y);
  Canvas& canvas = ViewCanvas();
  canvas.SetMode(PixelMode::Xor);
  canvas.SetColour(Rgb(255, 255, 255));
  canvas.SetPenWidth(1);
  switch (Options->CrosshairStyle) {
    case CrosshairSmall:
      canvas.HorizontalSpan(at.x - arm, at.x + arm, at.y);
      canvas.VerticalSpan(at.x, at.y - arm, at.y + arm);
      break;
    case CrosshairFull:
      canvas.HorizontalSpan(0, canvas.Width(), at.y);
      canvas.VerticalSpan(at.x, 0, canvas.Height());
      break;
    case CrosshairDiagonal:
      canvas.Line(at.x - arm, at.y - arm, at.x + arm, at.y + arm);
      canvas.Line(at.x - arm, at.y + arm, at.x + arm, at.y - arm);
      break;
  }
}

}  // namespace kdx
