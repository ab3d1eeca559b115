// film_strokes.h: shapes on a film, filled with strokes of the current aperture.
#pragma once

#include "boarddb/records.h"

namespace kdx {

struct Brush {
  Length size = 0;
  bool isSquare = false;
};
Brush GetCurrentBrush();  // of CurrentDCode

// All within half the width of the segment.
void DrawThickStroke(Length x1, Length y1, Length x2, Length y2, Length width);

// Round ends; equal angles are a full circle.
void DrawArcWithStrokes(Length centreX, Length centreY, Length radius, Real startAngle, Real endAngle, Length width);

// An upright or turned rectangle or octagon about its centre.
struct FilledBox {
  Length x = 0, y = 0, sizeX = 0, sizeY = 0;
  Real rotation = 0;
  bool isOctagon = false;
};
// When a round aperture of the size `inner` will fill the inside, only the band along the outline.
void FillWithStrokes(const FilledBox& box, Length inner = 0);
void FillInside(const FilledBox& box);  // with that one

// The air gap around a pad on a plane, broken by the spokes.
void DrawThermalRelief(const Pad* pad, Length diameter);

}  // namespace kdx
