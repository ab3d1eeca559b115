// repaint.h: keeps the pictures of the board windows as their boards are.
#pragma once

#include "boarddb/board.h"
#include "platform/canvas.h"

namespace kdx {

// For the paint slot of a board window: paints this part of its canvas, which is clipped to it.
// False when the user has cut it short and it has to be painted later.
bool PaintBoardPart(Board* board, const PixelBox& part);

// For its size slot: the view keeps its lower left corner and its scale.
void FitViewToWindow(Board* board);

void RedrawWholeView();  // at once
void CentreAndRedraw();
void ZoomAtPointerAndRedraw();

// Repaints the boards whose pictures were made before colours or display options changed: the current one at once.
void RedrawOldPictures();

}  // namespace kdx
