// box_rows.cpp: many boxes in rows.
#include "geometry/box_rows.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace kdx {

BoxRows::BoxRows(std::span<const NumberedBox> boxes) {
  if (boxes.empty()) return;
  const double count = static_cast<double>(boxes.size());
  bottom_ = boxes[0].Box.Y1;
  Length top = bottom_;
  double heights = 0;
  for (const auto& [box, number] : boxes) {
    bottom_ = std::min(bottom_, box.Y1);
    top = std::max(top, box.Y2);
    heights += double(box.Y2) - box.Y1;
  }
  // Each box stands in all rows that it reaches, which are few for most.
  height_ = std::max((double(top) - bottom_) / std::sqrt(count), heights / count) + 1;
  rows_.resize(At(top) + 1);
  for (const NumberedBox& box : boxes)
    for (std::size_t row = At(box.Box.Y1), last = At(box.Box.Y2); row <= last; ++row) rows_[row].push_back(box);
}

std::vector<NumberedBox> BoxRows::Take(std::size_t row) {
  std::vector<NumberedBox> boxes = std::exchange(rows_[row], {});
  std::ranges::sort(boxes, {}, [](const NumberedBox& box) { return box.Box.X1; });
  return boxes;
}

}  // namespace kdx
