// gerber_import_film.h: what the text of one film shows.
#pragma once

#include <string_view>
#include <vector>

#include "geometry/types.h"
#include "output/aperture_table.h"

namespace kdx {

struct FilmFindings {
  bool inInches = true;        // the unit that it names last
  bool hasClearAreas = false;  // these are left out
  bool hasRepeats = false;     // of areas, which are read once
  bool hasHairlines = false;   // for want of apertures
  bool isChanged = false;      // by commands that are not read
};

// Adds what the film shows to a layer of the board, with every point moved by `shift`, and to the table the apertures
// that it lacks. What the film doesn't define itself is looked for in the list, then in the table.
FilmFindings AddFilm(std::string_view film, int layer, WorldPoint shift, const std::vector<ApertureEntry>& list);

// How far the film reaches below 0 when its points count from `origin`. Adds nothing to the board.
WorldPoint MeasureFilm(std::string_view film, WorldPoint origin);

}  // namespace kdx
