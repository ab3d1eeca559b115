// range_distances.cpp: the sum of distances as a chain of straight lines.
#include "placer/range_distances.h"

#include <algorithm>

namespace kdx {

// Sums the distances from a place to many ranges by storing the sum at each sorted end. Clear
// comes first because Add writes sums_[0], then Prepare runs once before From.
void RangeDistances::Clear() {
  ends_.clear();
  sums_.assign(1, 0);
}

void RangeDistances::Add(Length low, Length high) {
  ends_.push_back(low);
  ends_.push_back(high);
  sums_[0] += low;
}

void RangeDistances::Prepare() {
  if (ends_.empty()) return;
  std::sort(ends_.begin(), ends_.end());
  const int ranges = int(ends_.size() / 2);
  // Ranges 0..10 and 20..30 give the sums 20, 10, 10, 20; From(25) is 10 + 1 * 5 = 15.
  sums_[0] -= std::int64_t{ranges} * ends_[0];
  for (int n = 1; n < 2 * ranges; ++n)
    sums_.push_back(sums_.back() + std::int64_t{n - ranges} * (std::int64_t{ends_[n]} - ends_[n - 1]));
}

std::int64_t RangeDistances::From(Length place) const {
  if (ends_.empty()) return 0;
  int below = 0;
  for (Length end : ends_) below += int(end <= place);  // quicker than a binary search
  const int nearest = std::max(below - 1, 0), ranges = int(ends_.size() / 2);
  return sums_[nearest] + (below - ranges) * (std::int64_t{place} - ends_[nearest]);
}

}  // namespace kdx
