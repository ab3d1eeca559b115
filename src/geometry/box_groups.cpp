// box_groups.cpp: which of many things hang together.
#include "geometry/box_groups.h"

#include <algorithm>
#include <cstddef>
#include <numeric>
#include <vector>

namespace kdx {

namespace {

// Those beside each other that are of one group are passed over in one stride: the lines of a hatch cross everywhere.
void JoinInRow(JoinedNumbers& groups, std::span<const NumberedBox> row, TouchTest doTouch) {
  const int count = static_cast<int>(row.size());
  std::vector<int> next(count);  // until there all are of the same group
  std::iota(next.begin(), next.end(), 1);
  for (int i = 0; i < count; ++i) {
    if (i > 0) next[i] = std::max(next[i], next[i - 1]);
    const auto& [box, number] = row[i];
    const auto belongs = [&](const NumberedBox& other) {
      if (groups.GroupOf(other.Number) == groups.GroupOf(number)) return true;
      if (other.Box.Y1 > box.Y2 || box.Y1 > other.Box.Y2 || !doTouch(row[i], other)) return false;
      groups.Join(number, other.Number);
      return true;
    };
    for (int first = i, k = next[i]; k < count && row[k].Box.X1 <= box.X2;)
      if (belongs(row[k]))
        k = next[first] = next[k];
      else
        first = ++k;
  }
}

}  // namespace

void JoinTouching(JoinedNumbers& groups, std::span<const NumberedBox> boxes, TouchTest doTouch) {
  BoxRows rows(boxes);
  for (std::size_t row = 0; row < rows.Count(); ++row) JoinInRow(groups, rows.Take(row), doTouch);
}

}  // namespace kdx
