// draw_state.cpp: finds the canvas to draw on and keeps mode and colour of the next figure.
#include "view/draw_state.h"

#include "boarddb/board.h"
#include "common/options.h"
#include "platform/windows.h"
#include "view/layer_colours.h"

namespace kdx {
namespace {

// Keeps one mode and one colour for the whole view and applies them when a figure asks for its
// canvas. Callers set mode and colour first; DrawingCanvas then sets up the canvas that ViewCanvas
// finds, where a substitute goes before the window.
Canvas* substitute = nullptr;

struct DrawState {
  int mode = CopyMode;
  Colour colour = 0;
  int layer = -1;  // whose colour was selected last, and in which mode
  int layerMode = -1;
} state;

}  // namespace

BoardWindow* ViewWindow() { return CurrentBoard ? BoardWindow::Find(CurrentBoard->Window) : nullptr; }

Canvas& ViewCanvas() {
  if (substitute) return *substitute;
  if (BoardWindow* window = ViewWindow()) return window->GetCanvas();
  // Without a board window, callers draw on this shared empty canvas and need no test.
  static Canvas none;
  return none;
}

CanvasScope::CanvasScope(Canvas& canvas) : ValueScope(substitute, &canvas) {}

void SetDrawMode(int mode) { state.mode = mode; }
int GetDrawMode() { return state.mode; }
void SetDrawColour(Colour colour) { state.colour = colour; }

int AsShownLayer(int layer) {
  const int current = GetCurrentLayer();
  return layer == MultiLayer && Options->MultiLayerInCurrentColour && IsSignalLayer(current) ? current : layer;
}

void SelectLayerColour(int layer) {
  layer = AsShownLayer(layer);
  // Skips the lookup while layer and mode are unchanged. SetDrawColour and SetLayerColour don't
  // touch this memory, so ForgetLayerColour must follow them, or the old colour stays in use.
  if (layer == state.layer && state.mode == state.layerMode) return;
  state.layer = layer;
  state.layerMode = state.mode;
  SetDrawColour(GetLayerColour(layer));
}

void ForgetLayerColour() { state.layer = -1; }
void ResetDrawState() { state = {}; }

Canvas& DrawingCanvas(int penWidth) {
  Canvas& canvas = ViewCanvas();
  canvas.SetMode(state.mode == HighlightMode                               ? PixelMode::Xor
                 : state.mode == NormalMode && Options->TransparentDrawing ? PixelMode::Merge
                                                                           : PixelMode::Copy);
  // Erasing ignores the selected colour but leaves it in place for the next figure.
  canvas.SetColour(state.mode == EraseMode ? GetLayerColour(BackgroundLayer) : state.colour);
  canvas.SetPenWidth(penWidth);
  return canvas;
}

}  // namespace kdx
