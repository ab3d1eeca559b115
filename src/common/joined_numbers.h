// joined_numbers.h: numbers that are joined with each other, and the groups that they make.
#pragma once

#include <algorithm>
#include <cstddef>
#include <vector>

namespace kdx {

class JoinedNumbers {
 public:
  explicit JoinedNumbers(int count = 0) {  // all apart
    parents_.reserve(std::size_t(count));
    while (Count() < count) Add();
  }

  int Add() {  // the next one, on its own
    parents_.push_back(Count());
    return parents_.back();
  }
  int Count() const { return static_cast<int>(parents_.size()); }
  int GroupOf(int number) const {  // its least number
    while (parents_[number] != number) number = parents_[number] = parents_[parents_[number]];
    return number;
  }
  bool Join(int a, int b) {  // false when they were joined already
    const auto [low, high] = std::minmax({GroupOf(a), GroupOf(b)});
    parents_[high] = low;
    return low != high;
  }

 private:
  mutable std::vector<int> parents_;
};

}  // namespace kdx
