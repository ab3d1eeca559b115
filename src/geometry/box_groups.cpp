// box_groups.cpp: which of many things hang together.
#include "geometry/box_groups.h"

#include <algorithm>
#include <cstddef>
#include <numeric>

namespace kdx {

BoxGroups::BoxGroups(int count) : first_(count) { std::iota(first_.begin(), first_.end(), 0); }

int BoxGroups::Of(int number) {
  while (first_[number] != number) number = first_[number] = first_[first_[number]];
  return number;
}

void BoxGroups::Join(int a, int b) {
  const int ofA = Of(a), ofB = Of(b);
  first_[std::max(ofA, ofB)] = std::min(ofA, ofB);
}

void BoxGroups::JoinTouching(std::span<const NumberedBox> boxes, FunctionRef<bool(int, int)> doTouch) {
  BoxRows rows(boxes);
  for (std::size_t row = 0; row < rows.Count(); ++row) JoinInRow(rows.Take(row), doTouch);
}

// Those beside each other that are of one group are passed over in one stride: the lines of a hatch cross everywhere.
void BoxGroups::JoinInRow(std::span<const NumberedBox> row, FunctionRef<bool(int, int)> doTouch) {
  const int count = static_cast<int>(row.size());
  std::vector<int> next(count);  // until there all are of the same group
  std::iota(next.begin(), next.end(), 1);
  for (int i = 0; i < count; ++i) {
    if (i > 0) next[i] = std::max(next[i], next[i - 1]);
    const auto& [box, number] = row[i];
    const auto belongs = [&](const NumberedBox& other) {
      if (Of(other.Number) == Of(number)) return true;
      if (other.Box.Y1 > box.Y2 || box.Y1 > other.Box.Y2 || !doTouch(number, other.Number)) return false;
      Join(number, other.Number);
      return true;
    };
    for (int first = i, k = next[i]; k < count && row[k].Box.X1 <= box.X2;)
      if (belongs(row[k]))
        k = next[first] = next[k];
      else
        first = ++k;
  }
}

}  // namespace kdx
