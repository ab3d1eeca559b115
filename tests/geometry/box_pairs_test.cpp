// box_pairs_test.cpp: the pairs of boxes that overlap, against a comparison of each with every other one.
#include "geometry/box_pairs.h"

#include <gtest/gtest.h>

#include <random>
#include <set>
#include <vector>

#include "geometry/distances.h"

namespace kdx {
namespace {

// Checks ForEachBoxPair on random heaps of points, small boxes, long strips and large boxes,
// against a plain comparison of each pair. Multisets hold the results, so a pair reported twice
// fails as well as a missing one.
TEST(BoxPairs, EachIsFoundOnce) {
  constexpr struct {
    int count;
    Length width, height;
  } heaps[] = {{0, 0, 0}, {1, 5, 5}, {300, 0, 0}, {300, 60, 60}, {200, 3, 1000}, {200, 1000, 3}, {150, 1000, 1000}};
  std::mt19937 random{1};
  const auto below = [&](Length limit) { return Length(random() % unsigned(limit + 1)); };
  for (const auto& heap : heaps)
    for (const Length unit : {1, maxCoordinate / 2000}) {
      std::vector<WorldBox> boxes;
      for (int i = 0; i < heap.count; ++i) {
        const WorldPoint corner{below(1000), below(1000)};
        boxes.push_back({corner.X * unit, corner.Y * unit, (corner.X + below(heap.width)) * unit,
                         (corner.Y + below(heap.height)) * unit});
      }
      std::multiset<std::pair<int, int>> all, found;
      for (int a = 0; a < heap.count; ++a)
        for (int b = 0; b < a; ++b)
          if (BoxesOverlap(boxes[a], boxes[b])) all.emplace(b, a);
      // Pairs may come in either order, so minmax puts the lower index first, as the comparison
      // above does. The larger unit spreads the same kind of heap up to the greatest coordinate.
      ForEachBoxPair(boxes, [&](int a, int b) { found.insert(std::minmax(a, b)); });
      EXPECT_EQ(found, all) << heap.width << " x " << heap.height;
    }
}

}  // namespace
}  // namespace kdx
