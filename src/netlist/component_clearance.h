// component_clearance.h: which components stand nearer to each other than the placement settings allow.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "boarddb/records.h"

namespace kdx {

inline constexpr int largePartFrom = 8;  // pads

struct PlacedPart {
  explicit PlacedPart(Component* part);
  Component* Part;
  int Side;  // where its pieces lie; 34 when that is on both
  Length Clearance;
  WorldBox Box, Space;  // the latter with half of that
};

// By the clearances as they were typed. The placers keep more room where the pads need it.
std::vector<PlacedPart> ListPlacedParts();  // in the order of the board
bool AreTooNear(const PlacedPart& a, const PlacedPart& b);
std::vector<std::pair<int, int>> FindTooNear(const std::vector<PlacedPart>& parts);  // in order, the first one first
std::vector<std::string> NameMovableTooNear();  // each once; what is locked was not placed there by a command
// Along X or Y, whichever is more; 0 where they overlap.
Length GapBetween(const PlacedPart& a, const PlacedPart& b);
Length WantedBetween(const PlacedPart& a, const PlacedPart& b);

}  // namespace kdx
