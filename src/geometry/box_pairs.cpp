// box_pairs.cpp: which of many boxes overlap.
#include "geometry/box_pairs.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <vector>

namespace kdx {

void ForEachBoxPair(std::span<const WorldBox> boxes, FunctionRef<void(int, int)> found) {
  if (boxes.empty()) return;
  const double count = static_cast<double>(boxes.size());
  Length bottom = boxes[0].Y1, top = boxes[0].Y2;
  double heights = 0;
  for (const WorldBox& box : boxes) {
    bottom = std::min(bottom, box.Y1);
    top = std::max(top, box.Y2);
    heights += double(box.Y2) - box.Y1;
  }
  // Each box stands in all rows that it reaches, which are few for most.
  const double rowHeight = std::max((double(top) - bottom) / std::sqrt(count), heights / count) + 1;
  const auto rowAt = [&](Length y) { return static_cast<std::size_t>((double(y) - bottom) / rowHeight); };
  struct Entry {
    WorldBox Box;  // beside its neighbours: there is no time to look for it elsewhere
    int Number;
  };
  std::vector<std::vector<Entry>> rows(rowAt(top) + 1);
  for (std::size_t i = 0; i < boxes.size(); ++i)
    for (std::size_t row = rowAt(boxes[i].Y1), last = rowAt(boxes[i].Y2); row <= last; ++row)
      rows[row].push_back({boxes[i], static_cast<int>(i)});

  for (std::size_t row = 0; row < rows.size(); ++row) {
    std::vector<Entry>& here = rows[row];
    std::ranges::sort(here, {}, [](const Entry& entry) { return entry.Box.X1; });
    for (std::size_t i = 0; i < here.size(); ++i) {
      const WorldBox a = here[i].Box;
      for (std::size_t k = i + 1; k < here.size() && here[k].Box.X1 <= a.X2; ++k) {
        const WorldBox& b = here[k].Box;
        const bool meet = b.Y1 <= a.Y2 && a.Y1 <= b.Y2;
        if (meet && rowAt(std::max(a.Y1, b.Y1)) == row) found(here[i].Number, here[k].Number);
      }
    }
    here = {};
  }
}

}  // namespace kdx
