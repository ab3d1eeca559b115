// repaint.cpp: repaints of whole windows and of the parts that the platform asks for.
#include "view/repaint.h"

#include <algorithm>
#include <array>
#include <map>

#include "common/options.h"
#include "common/slots.h"
#include "platform/windows.h"
#include "view/draw_state.h"
#include "view/interrupts.h"
#include "view/layer_colours.h"
#include "view/painter.h"
#include "view/rubber_bands.h"
#include "view/scrolling.h"
#include "view/view_transform.h"

namespace kdx {
namespace {

// Everything beside the board that its picture depends on.
struct Look {
  // Layers count from 1, so layer n is kept at n - 1.
  std::array<Colour, displayLayerCount> colours;
  std::array<int, 14> options;
  bool operator==(const Look&) const = default;
};

Look PresentLook() {
  Look look;
  for (int layer = 1; layer <= displayLayerCount; ++layer) look.colours[layer - 1] = GetLayerColour(layer);
  const OptionsRecord& o = *Options;
  // The order is free, as entries are only compared with the same entry of another Look. Pad names
  // and pad nets share one: names alone give 1, nets alone 2.
  look.options = {o.DisplayModeFills,
                  o.DisplayModeTracks,
                  o.DisplayModePolygons,
                  o.DisplayModePads,
                  o.DisplayModeVias,
                  o.DisplayModeStrings,
                  o.DisplayModeArcs,
                  o.DraftTrackThreshold,
                  o.TextDraftThreshold,
                  o.ShowPadNames + 2 * o.ShowPadNets,
                  o.DotGrid,
                  o.ShowSpecialStrings,
                  o.TransparentDrawing,
                  o.MultiLayerInCurrentColour};
  return look;
}

std::map<int, Look> looks;  // of the last whole repaint, by window

// Entries of windows that are gone are dropped first, so the map does not grow with each window
// ever opened.
void RememberLook(const BoardWindow& window) {
  std::erase_if(looks, [](const auto& entry) { return !BoardWindow::Find(entry.first); });
  looks[window.GetNumber()] = PresentLook();
}

}  // namespace

// A call during another paint is refused with false. Without a window, or with a board that is not
// ready, there is nothing to put off, so the answer is true.
bool PaintBoardPart(Board* board, const PixelBox& part) {
  if (IsPaintingBoard()) return false;
  // Has to be compared before the scope is set up for `board`.
  const bool current = board == CurrentBoard;
  const BoardScope scope(board);
  BoardWindow* window = ViewWindow();
  if (!window) return true;
  Canvas& canvas = window->GetCanvas();
  // A partial repaint leaves older pixels around it, so only a whole one makes the picture count
  // as up to date.
  if (part == canvas.Area()) RememberLook(*window);
  canvas.SetMode(PixelMode::Copy);
  canvas.SetColour(GetLayerColour(BackgroundLayer));
  // The far corner belongs to the box here, hence the 1 taken off right and bottom.
  canvas.Box(part.left, part.top, part.right - 1, part.bottom - 1);
  if (!IsBoardReady()) return true;

  const WorldBox area = WorldBoxOfPixels(part);
  SetPaintRect(area.X1, area.Y1, area.X2, area.Y2);
  PaintBoard();
  // Drawing outside a repaint must not stay limited to the part just painted.
  SetPaintRect(GetViewMinX(), GetViewMinY(), GetViewMaxX(), GetViewMaxY());
  // The background has wiped the figures here, so one more exclusive-or call shows them again.
  if (current) CallRubberBandHooks();  // they belong to the running command and its board
  return !WasRepaintPutOff();
}

void FitViewToWindow(Board* board) {
  const BoardScope scope(board);
  const Canvas& canvas = ViewCanvas();
  // 800 pixels at a scale of 0.5 reach 1600 units beyond the low edge, unless maxCoordinate comes
  // first.
  const auto end = [](double low, int pixels) {
    return ToLength(std::min(low + pixels / GetZoomScale(), double(maxCoordinate)));
  };
  SetViewRect(GetViewMinX(), GetViewMinY(), end(GetViewMinX(), canvas.Width()), end(GetViewMinY(), canvas.Height()));
  UpdateScrollBars();
}

void RedrawWholeView() {
  ResetDrawState();
  if (BoardWindow* window = ViewWindow()) {
    UpdateScrollBars();
    window->Invalidate();
    window->PaintNow();
  }
  UpdateStatusLine();
}

void CentreAndRedraw() {
  CentreViewOnLocation();
  RedrawWholeView();
}

void ZoomAtPointerAndRedraw() {
  ZoomViewAtPointer();
  RedrawWholeView();
}

void RedrawOldPictures() {
  const Look present = PresentLook();
  for (BoardWindow* window : BoardWindow::All()) {
    const auto look = looks.find(window->GetNumber());
    // A window without an entry has no remembered whole picture that could be out of date.
    if (look == looks.end() || look->second == present) continue;
    if (window == ViewWindow())
      RedrawWholeView();
    else
      window->Invalidate();
  }
}

}  // namespace kdx
