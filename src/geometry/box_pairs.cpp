// box_pairs.cpp: which of many boxes overlap.
#include "geometry/box_pairs.h"

#include <algorithm>

namespace kdx {

// Sweeps each row from left to right and leaves a box at the first one that begins beyond its
// right edge.
void ForEachBoxPair(std::span<const NumberedBox> boxes, FunctionRef<void(int, int)> found) {
  BoxRows rows(boxes);
  for (std::size_t row = 0; row < rows.Count(); ++row) {
    const std::vector<NumberedBox> here = rows.Take(row);
    for (std::size_t i = 0; i < here.size(); ++i) {
      const WorldBox a = here[i].Box;
      for (std::size_t k = i + 1; k < here.size() && here[k].Box.X1 <= a.X2; ++k) {
        const WorldBox& b = here[k].Box;
        const bool meet = b.Y1 <= a.Y2 && a.Y1 <= b.Y2;
        // Two boxes may share several rows; the row that holds the higher of their lower edges
        // reports them.
        if (meet && rows.At(std::max(a.Y1, b.Y1)) == row) found(here[i].Number, here[k].Number);
      }
    }
  }
}

}  // namespace kdx
