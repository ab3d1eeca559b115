// stroke_text.h: texts drawn with the stroke fonts, as the lines that make them up.
#pragma once

#include <string_view>

#include "common/function_ref.h"
#include "geometry/types.h"

namespace kdx {

// Receives a stroke: its ends and its width.
using StrokeLine = FunctionRef<void(Length X1, Length Y1, Length X2, Length Y2, Length width)>;

// Hands the strokes of `text` to `line`. (x, y) is the start of the baseline; the text is mirrored about the vertical
// through it, then turned counter-clockwise about it. `height` is that of a capital letter.
// Fonts: 1 simple, 2 sans serif, 3 serif; any other number counts as 1.
void DrawStrokeText(std::string_view text, Length x, Length y, Length height, Length lineWidth, Real rotation,
                    bool mirrored, int font, StrokeLine line);

// The box of the strokes, larger by the line width on every side; (x, y) alone for a text without strokes.
WorldBox MeasureStrokeText(std::string_view text, Length x, Length y, Length height, Length lineWidth, Real rotation,
                           bool mirrored, int font);

// The line width that suits a text of this height.
Length StringStrokeWidth(Length height);

}  // namespace kdx
