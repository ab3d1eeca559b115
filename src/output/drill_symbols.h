// drill_symbols.h: what marks a hole on a drill drawing, by the place of its size in the drill table.
#pragma once

#include "common/function_ref.h"
#include "geometry/types.h"

namespace kdx {

using DrillLine = FunctionRef<void(Length x1, Length y1, Length x2, Length y2)>;
using DrillCircle = FunctionRef<void(Length x, Length y, Length radius)>;

// A figure, a letter or the size, as the output settings say.
void DrawDrillMark(Length x, Length y, int index, bool mirrored, DrillLine line, DrillCircle circle);

}  // namespace kdx
