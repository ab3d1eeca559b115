// gerber_import_copper.h: what the light of an aperture leaves on a film, as records of the board.
#pragma once

#include <vector>

#include "geometry/types.h"
#include "output/aperture_table.h"

namespace kdx {

// All are added to the board on `layer`, and recorded for Undo.
void AddFilmStroke(const ApertureEntry& aperture, int layer, WorldPoint from, WorldPoint to);
void AddFilmArc(Length width, int layer, WorldPoint centre, Length radius, Real start, Real end);
void AddFilmFlash(const ApertureEntry& aperture, int layer, WorldPoint at, Real rotation = 0);
void AddFilmFill(int layer, const WorldBox& box);
void AddFilmRegion(int layer, const std::vector<WorldPoint>& outline);  // fills within a closed outline

}  // namespace kdx
