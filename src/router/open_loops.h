// open_loops.h: finds out which pieces of the tracks of a net are needless.
#pragma once

#include <array>
#include <vector>

namespace kdx {

// Between two places, which have numbers.
struct TrackPiece {
  std::array<int, 2> Spots;
  double Length;
};

struct TrackSpot {
  bool IsAnchored = false;  // something leads there that stays
  bool HasVia = false;      // that costs as much as a longer track
};

// Of several ways between two spots the longest ones are; so is what ends in the air.
std::vector<bool> FindNeedlessPieces(const std::vector<TrackPiece>& pieces, const std::vector<TrackSpot>& spots);

}  // namespace kdx
