// outline_figure.h: the outline of a polygon as a figure that is drawn in exclusive-or.
#pragma once

#include "boarddb/records.h"

namespace kdx {

// In the colour of the layer, with lines of the given width.
void DrawOutlineFigure(const Polygon& outline, int layer, Length width);
// The same by the polygon's own.
void DrawOutlineFigure(const Polygon& outline);

}  // namespace kdx
