// box_rows.h: many boxes in rows, so that those that overlap stand near each other.
#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "geometry/types.h"

namespace kdx {

struct NumberedBox {
  WorldBox Box;  // normalised
  int Number;
};

class BoxRows {
 public:
  explicit BoxRows(std::span<const NumberedBox> boxes);

  std::size_t Count() const { return rows_.size(); }
  std::size_t At(Length y) const { return static_cast<std::size_t>((double(y) - bottom_) / height_); }
  // All boxes that reach into it, from left to right. Afterwards it is empty.
  std::vector<NumberedBox> Take(std::size_t row);

 private:
  Length bottom_ = 0;
  double height_ = 1;
  std::vector<std::vector<NumberedBox>> rows_;
};

}  // namespace kdx
