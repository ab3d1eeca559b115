// zoom.h: the commands that change the scale and the part of the board in sight.
#pragma once

#include "common/length.h"

namespace kdx {

void ZoomInCommand();  // to twice the scale
void ZoomOutCommand();
void StepZoomInCommand();  // by a small step
void StepZoomOutCommand();
void ZoomToBoard();
void ZoomLastCommand();  // back to the view before the last zoom; twice returns to the present one
void CentreCommand();
void RefreshCommand();
void ZoomPopupCommand();
void ZoomWindowCommand();        // to a window that the user drags open, corner by corner
void ZoomCentreWindowCommand();  // the same, from its centre

// Also while another command runs.
void ZoomToArea(Length x1, Length y1, Length x2, Length y2);

// For commands that change the scale themselves, before they do.
void RememberView();

}  // namespace kdx
