// range_distances.h: how far a place is from many ranges together, along one axis.
#pragma once

#include <cstdint>
#include <vector>

#include "common/length.h"

namespace kdx {

class RangeDistances {
 public:
  void Clear();
  void Add(Length low, Length high);
  void Prepare();  // after the last range
  std::int64_t From(Length place) const;

 private:
  // The sum is straight between two ends of ranges, and gets steeper by one at each.
  std::vector<Length> ends_;
  std::vector<std::int64_t> sums_;  // at each end
};

}  // namespace kdx
