// film_copper.h: what the light of an aperture leaves on a film, as records of the board.
#pragma once

#include "geometry/types.h"
#include "output/aperture_table.h"

namespace kdx {

// All are added to the board on `layer`, and recorded for Undo.
void AddFilmStroke(const ApertureEntry& aperture, int layer, WorldPoint from, WorldPoint to);
void AddFilmArc(Length width, int layer, WorldPoint centre, Length radius, Real start, Real end);
void AddFilmFlash(const ApertureEntry& aperture, int layer, WorldPoint at);

}  // namespace kdx
