// box_groups.h: which of many things hang together, where only those touch whose boxes overlap.
#pragma once

#include <span>
#include <vector>

#include "common/function_ref.h"
#include "geometry/box_rows.h"

namespace kdx {

class BoxGroups {
 public:
  explicit BoxGroups(int count);  // all apart

  int Of(int number);  // the first one of its group
  void Join(int a, int b);
  // `doTouch` is asked about those of different groups only: where much hangs together, that takes far fewer questions
  // than there are boxes that overlap.
  void JoinTouching(std::span<const NumberedBox> boxes, FunctionRef<bool(int, int)> doTouch);

 private:
  void JoinInRow(std::span<const NumberedBox> row, FunctionRef<bool(int, int)> doTouch);

  std::vector<int> first_;  // or one nearer to it
};

}  // namespace kdx
