// shapes.h: shapes of the board's world, drawn on the view in the selected mode and colour.
// While highlighting, wide lines and arcs and round shapes come out as outlines.
#pragma once

#include <array>
#include <string_view>

#include "geometry/types.h"

namespace kdx {

void DrawTrackLine(Length x1, Length y1, Length x2, Length y2, Length width);
void DrawTrackOutline(Length x1, Length y1, Length x2, Length y2, Length width);

// Angles in degrees, counterclockwise; 0 to 360 is the full circle.
void DrawArcLine(Length x, Length y, Real startAngle, Real endAngle, Length radius, Length width);
void DrawWideArc(Length x, Length y, Real startAngle, Real endAngle, Length radius, Length width);  // the outline

void DrawWorldRect(Length x1, Length y1, Length x2, Length y2);
void DrawWorldRectOutline(Length x1, Length y1, Length x2, Length y2);
void DrawWorldFocusRect(Length x1, Length y1, Length x2, Length y2);  // dotted and inverting in every mode

using WorldCorners = std::array<WorldPoint, 4>;
void DrawWorldPolygon(const WorldCorners& corners);
void DrawWorldPolygonOutline(const WorldCorners& corners);

void DrawWorldCircle(Length x, Length y, Length radius);
void DrawWorldCircleOutline(Length x, Length y, Length radius);
void DrawWorldOval(Length x, Length y, Length halfX, Length halfY);
void DrawWorldOvalOutline(Length x, Length y, Length halfX, Length halfY);
void DrawOctagon(Length x, Length y, Length halfX, Length halfY, Real rotation);
void DrawOctagonOutline(Length x, Length y, Length halfX, Length halfY, Real rotation);
void DrawHalfDisc(Length x, Length y, Length radius, bool leftHalf);

void DrawCrossMark(Length x, Length y, Length radius);  // diagonal
void DrawPlusMark(Length x, Length y, Length radius);
void DrawWorldDot(Length x, Length y);

// Black letters with a white edge in the middle of a box, as large as they fit there. False when they would be too
// small to read.
bool DrawPadText(std::string_view text, const WorldBox& box);

// A string in its own line width, or in lines of one pixel.
void DrawTextString(std::string_view text, Length x, Length y, Length height, Length lineWidth, Real rotation,
                    bool mirrored, int font);
void DrawTextStringThin(std::string_view text, Length x, Length y, Length height, Length lineWidth, Real rotation,
                        bool mirrored, int font);

}  // namespace kdx
