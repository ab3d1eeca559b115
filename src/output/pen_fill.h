// pen_fill.h: shapes on the paper, covered with strokes of the pen in the plotter's hand.
// All coordinates are those of the paper. A shape that is no wider than the pen is one stroke.
#pragma once

#include "geometry/types.h"

namespace kdx {

void SetPenWidth(Length width);

void Stroke(Length x1, Length y1, Length x2, Length y2);  // from the end that is nearer to the pen

void FillTrack(Length x1, Length y1, Length x2, Length y2, Length width);
void DraftTrack(Length x1, Length y1, Length x2, Length y2, Length width);

// Angles in degrees, counter-clockwise; equal ones are a full circle.
int ArcSweep(Real start, Real end);
void FillArc(Length x, Length y, Real start, Real end, Length radius, Length width);
void DraftArc(Length x, Length y, Real start, Real end, Length radius, Length width);

enum class BoxShape { Rectangle, Octagon, Round };

// A pad or a fill about its centre.
struct PenBox {
  BoxShape Shape = BoxShape::Rectangle;
  Length X = 0, Y = 0, HalfX = 0, HalfY = 0;
  Real Rotation = 0;
};
void FillBox(const PenBox& box, Length holeRadius = 0);  // the hole stays open
void DraftBox(const PenBox& box);

}  // namespace kdx
