// pour.h: fills the outline of a polygon with copper.
#pragma once

#include <span>

#include "boarddb/records.h"

namespace kdx {

// Pours the polygon by its own settings and adds the copper to the board, recorded in the open undo group. False when
// that was aborted or failed: then nothing has changed.
// `replaced`: a polygon whose place this one takes, which is not on the board yet. Its copper is no obstacle and goes
// with it once the new copper is complete.
bool PourPolygon(Polygon* polygon, Polygon* replaced = nullptr);

// Pours it by its settings and on its net once more, around what is there now. The polygon that takes its place; null
// when that was aborted or failed.
Polygon* PourPolygonAnew(Polygon* polygon);

// Draws tracks and arcs around primitives, on one layer, where there is room for them; recorded.
void PourOutlines(std::span<PrimitiveHeader* const> primitives, int layer, Length trackWidth);

// Takes a polygon and the copper that it has poured off the board, recorded.
void RemovePolygonWithCopper(Polygon* polygon);

}  // namespace kdx
