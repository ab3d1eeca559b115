// hatch.h: the raw copper of a polygon: its outline and the lines that span its inside, not yet cut at anything.
#pragma once

#include "pour/outline.h"
#include "pour/pieces.h"

namespace kdx {

// By how much a polygon's settings can be told apart from nonsense: files may hold any number.
Length PourGridOf(const Polygon& polygon);
PieceStyle PieceStyleOf(const Polygon& polygon);

struct Hatch {
  PourPieces Edges;
  std::vector<Track> HorizontalTracks, VerticalTracks;
  Length Shortest = 1;  // of their pieces: fills have no round ends that would cover a gap
};

Hatch GenerateHatch(const PourOutline& outline, const Polygon& polygon);

}  // namespace kdx
