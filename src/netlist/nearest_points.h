// nearest_points.h: finds the nearest of many points while points come and go.
#pragma once

#include <cstdint>
#include <limits>
#include <vector>

#include "common/function_ref.h"
#include "geometry/types.h"

namespace kdx {

// A distance along X and Y. It must not shrink when one of them grows.
using AxisDistance = FunctionRef<std::int64_t(std::int64_t dx, std::int64_t dy)>;
inline std::int64_t AlongBoth(std::int64_t dx, std::int64_t dy) { return dx + dy; }

// Points are known by their place in the given list. Only those that were added are found; of equally near ones that
// of the lowest rank.
class NearestPoints {
 public:
  explicit NearestPoints(std::vector<WorldPoint> points);
  void Add(int point, int rank);
  void Remove(int point) { Add(point, noRank); }
  int Find(WorldPoint from, AxisDistance distance) const;  // -1 when there is none

 private:
  static constexpr int noRank = std::numeric_limits<int>::max();

  // A binary tree in an array: the branches of i are 2i and 2i + 1, and the leaves hold one point each.
  struct Branch {
    WorldBox Box;
    int Rank = noRank;  // the lowest below it
  };

  void Build(int branch, int* first, int* last);

  std::vector<WorldPoint> points_;
  std::vector<Branch> tree_;
  std::vector<int> leafOf_, pointAt_;  // by point, by branch
};

}  // namespace kdx
