// outline_figure.h: the outline of a polygon as a figure that is drawn in exclusive-or.
#pragma once

#include "boarddb/records.h"

namespace kdx {

void DrawOutlineFigure(const Polygon& outline, int layer, Length width);
// In white, which can be seen on the polygon's own copper, too.
void DrawOutlineFigure(const Polygon& outline);

}  // namespace kdx
