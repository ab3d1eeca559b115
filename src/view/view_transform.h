// view_transform.h: the world of the board on the pixels of its window, and back.
// The world grows upwards, the rows of pixels downwards. Everything holds for the current board.
// The canvas clips exactly, so pixels may lie far outside the window.
#pragma once

#include "geometry/types.h"
#include "platform/canvas.h"

namespace kdx {

int WorldToScreenLength(Length length);
Length ScreenToWorldLength(int pixels);  // held to the range of lengths
int FlipScreenY(int y);

Pixel WorldToScreenPoint(Length x, Length y);
WorldPoint ScreenToWorldPoint(Pixel pixel);  // held to the board area

// Corners in any order. Right and bottom are the first pixels outside.
PixelBox ScreenRectOfBox(const WorldBox& box, std::int64_t margin);
WorldBox WorldBoxOfPixels(const PixelBox& area);  // widened by two points on each side

// New view rectangles at the present scale.
void PlaceView(double minX, double minY);  // as near to it as the board area allows
void CentreViewOnLocation();
void ZoomViewAtPointer();  // the location comes to lie under the pointer, or in the middle when that is outside

// The largest scale that shows the whole box; a side of length 0 doesn't limit it.
// The location moves to the middle only when it would be out of sight.
void ZoomToRect(Length x1, Length y1, Length x2, Length y2);

}  // namespace kdx
