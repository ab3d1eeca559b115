// draw_state.h: the canvas that the view draws on, with the mode and colour of the next figure.
#pragma once

#include "common/value_scope.h"
#include "platform/canvas.h"

namespace kdx {

class BoardWindow;

BoardWindow* ViewWindow();  // that of the current board; nil without one

// The picture of the current board's window, or what a CanvasScope put in its place; an empty one without either.
Canvas& ViewCanvas();

// While it lives, everything is drawn on another canvas.
struct CanvasScope : ValueScope<Canvas*> {
  explicit CanvasScope(Canvas& canvas);
};

enum DrawMode {
  CopyMode,
  EraseMode,      // everything comes out in the colour of the background
  NormalMode,     // merging colours when the user wants objects transparent
  HighlightMode,  // exclusive-or: drawing a figure twice removes it
};

void SetDrawMode(int mode);
int GetDrawMode();
void SetDrawColour(Colour colour);
int AsShownLayer(int layer);        // the current layer in place of layer 34 when the user wants that
void SelectLayerColour(int layer);  // black for 0 and below
void ForgetLayerColour();           // after a colour of another origin
void ResetDrawState();

// The canvas with mode, colour and pen width set.
Canvas& DrawingCanvas(int penWidth = 1);

}  // namespace kdx
