// surrounds.h: closed rings of pour copper around obstacles, at the distance that the design rules ask for.
#pragma once

#include "clearance/record_shapes.h"
#include "pour/pieces.h"

namespace kdx {

struct RingStyle {
  PieceStyle Piece;
  bool Octagons = false;           // in place of arcs
  bool SquareAroundTracks = true;  // around those that are about as thin as the pour's own
  bool MakesFills = false;         // the pour: their clearance counts, too
};

void SurroundObstacle(PourPieces& rings, const PrimitiveHeader* obstacle, const RingStyle& style);

}  // namespace kdx
