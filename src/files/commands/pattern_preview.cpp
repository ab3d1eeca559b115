// pattern_preview.cpp: leads the painter of boards to a control of a dialog.
#include "files/commands/pattern_preview.h"

#include <algorithm>

#include "boarddb/extents.h"
#include "boarddb/view_lengths.h"
#include "common/units.h"
#include "view/draw_state.h"
#include "view/interrupts.h"
#include "view/layer_colours.h"
#include "view/painter.h"
#include "view/view_transform.h"

namespace kdx {
namespace {

// Draws a library pattern in a dialog by placing it on a private board and running the ordinary
// board painter on the control's canvas. Show loads the pattern, measures it and calls Fit, which
// resets the view. Fit, Zoom and Scroll change only scale_, centre_ and the bars and ask for a
// redraw; Paint turns these into a view. The private board is current only within a BoardScope.
enum Control { WidthText = 181, HeightText, FitButton = 161, InButton, OutButton, Picture = 200, Upright, Across };

constexpr Length middle = Mil(50000);  // of the board, where a pattern has room on all sides

Board* MakeBoard() {
  // The calls below work on the current board, so the scope gives the caller's board back on each
  // return.
  const BoardScope scope(CurrentBoard);
  Board* board = NewBoard();
  if (!board) return nullptr;
  InitBoard();
  SetCurrentLayer(TopLayer);
  for (int layer = 1; layer <= ViaHoleLayer; ++layer)
    SetLayerVisible(layer, layer < TopPasteLayer || layer > LastPlaneLayer);
  SetLayerVisible(VisibleGrid1Layer, false);
  SetLayerVisible(VisibleGrid2Layer, false);
  return board;
}

}  // namespace

// The units are read before the private board is made, while the caller's board is current; the
// order of the members in the class ensures this.
PatternPreview::PatternPreview(Dialog& dialog) : dialog_(dialog), inMil_(IsDisplayImperial()), board_(MakeBoard()) {
  // The handlers hold this object's address, so it must live as long as the dialog can call them.
  dialog.SetPainter(Picture, [this](Canvas& canvas) { Paint(canvas); });
  dialog.OnClick(FitButton, [this] { Fit(); });
  dialog.OnClick(InButton, [this] { Zoom(2); });
  dialog.OnClick(OutButton, [this] { Zoom(0.5); });
  for (const int bar : {Upright, Across}) dialog.OnChange(bar, [this] { Scroll(); });
}

PatternPreview::~PatternPreview() {
  if (board_) FreeBoard(board_);
}

void PatternPreview::Show(ComponentLibrary* library, std::string_view name) {
  if (!board_) return;
  const BoardScope scope(board_);
  ClearBoard(board_);
  std::optional<PatternLists> pattern;
  if (library && !name.empty()) pattern = LoadPatternFromLibrary(library, name);
  isLoaded_ = pattern.has_value();
  if (pattern) AddToBoard(std::move(*pattern), middle, middle);
  // Without a pattern or extents the box stays at zero, and so do both sizes shown.
  box_ = {};
  if (isLoaded_ && ComputeBoardExtents()) box_ = {GetBoardMinX(), GetBoardMinY(), GetBoardMaxX(), GetBoardMaxY()};
  board_->DisplayImperial = inMil_;
  dialog_.SetText(WidthText, "X Size: " + FormatViewLength(box_.X2 - box_.X1));
  dialog_.SetText(HeightText, "Y Size: " + FormatViewLength(box_.Y2 - box_.Y1));
  Fit();
}

void PatternPreview::Fit() {
  // The scale is left to Paint, where the canvas is in use.
  scale_ = 0;
  centre_ = MiddleOf(box_);
  const Length width = box_.X2 - box_.X1, height = box_.Y2 - box_.Y1;
  dialog_.SetScrollRange(Across, WorldToScroll(width));
  dialog_.SetChoice(Across, WorldToScroll(width / 2));
  dialog_.SetScrollRange(Upright, WorldToScroll(height));
  dialog_.SetChoice(Upright, WorldToScroll(height / 2));
  dialog_.Redraw(Picture);
}

void PatternPreview::Zoom(double factor) {
  // Until the first painting has found a scale there is nothing to multiply, and clamping 0 would
  // give the smallest zoom.
  if (!isLoaded_ || scale_ == 0) return;
  scale_ = std::clamp(scale_ * factor, smallestZoomScale, largestZoomScale);
  dialog_.Redraw(Picture);
}

void PatternPreview::Scroll() {
  if (!isLoaded_) return;
  // The upright bar counts down from the top while Y grows upward. For Y from 1000 to 3000, a bar
  // position worth 500 gives 2500.
  centre_ = {box_.X1 + ScrollToWorld(dialog_.GetChoice(Across)), box_.Y2 - ScrollToWorld(dialog_.GetChoice(Upright))};
  dialog_.Redraw(Picture);
}

void PatternPreview::Paint(Canvas& canvas) {
  canvas.SetColour(GetLayerColour(BackgroundLayer));
  canvas.Box(0, 0, canvas.Width() - 1, canvas.Height() - 1);
  if (!isLoaded_) return;
  const BoardScope board(board_);
  const CanvasScope control(canvas);
  const UninterruptedRepaints whole;
  if (scale_ == 0) {
    // Leaves a margin of 1/32 of the longer side: 100 units around a pattern of 3200 by 1600.
    const WorldBox roomy = GrowBox(box_, std::max(box_.X2 - box_.X1, box_.Y2 - box_.Y1) / 32);
    ZoomToRect(roomy.X1, roomy.Y1, roomy.X2, roomy.Y2);
    // Kept so that Zoom has a scale to start from; later paintings use it until Fit sets it to 0.
    scale_ = GetZoomScale();
  }
  SetZoomScale(scale_);
  SetLocationX(centre_.X);
  SetLocationY(centre_.Y);
  CentreViewOnLocation();
  PaintBoard();
}

}  // namespace kdx
