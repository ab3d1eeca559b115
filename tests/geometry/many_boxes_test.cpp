// many_boxes_test.cpp: which of many boxes overlap or hang together, against a comparison of each with every other one.
#include <gtest/gtest.h>

#include <random>
#include <set>
#include <vector>

#include "geometry/box_groups.h"
#include "geometry/box_pairs.h"
#include "geometry/distances.h"

namespace kdx {
namespace {

// Checks the pair search and the grouping of boxes on the same kinds of heaps, each against a
// double loop over the boxes. The fixture draws the boxes from a fixed seed, so a failing heap
// comes up again on the next run.
constexpr struct Heap {
  int count;
  Length width, height;
} heaps[] = {{0, 0, 0}, {1, 5, 5}, {300, 0, 0}, {300, 60, 60}, {200, 3, 1000}, {200, 1000, 3}, {150, 1000, 1000}};

class ManyBoxes : public testing::TestWithParam<Heap> {
 protected:
  std::mt19937 random_{1};

  Length Below(Length limit) { return Length(random_() % unsigned(limit + 1)); }
  std::vector<NumberedBox> MakeHeap(Length unit) {
    std::vector<NumberedBox> boxes;
    for (int i = 0; i < GetParam().count; ++i) {
      const Length x = Below(1000), y = Below(1000), width = Below(GetParam().width), height = Below(GetParam().height);
      // Corner and size are at most 1000 each, so no edge passes 2000 units, and a unit of
      // maxCoordinate / 2000 stays within range.
      boxes.push_back({{x * unit, y * unit, (x + width) * unit, (y + height) * unit}, i});
    }
    return boxes;
  }
};

TEST_P(ManyBoxes, EachPairIsFoundOnce) {
  for (const Length unit : {1, maxCoordinate / 2000}) {
    const std::vector<NumberedBox> boxes = MakeHeap(unit);
    std::multiset<std::pair<int, int>> all, found;
    for (const NumberedBox& a : boxes)
      for (const NumberedBox& b : boxes)
        if (a.Number < b.Number && BoxesOverlap(a.Box, b.Box)) all.emplace(a.Number, b.Number);
    ForEachBoxPair(boxes, [&](int a, int b) { found.insert(std::minmax(a, b)); });
    EXPECT_EQ(found, all);
  }
}

TEST_P(ManyBoxes, GroupsAreThoseThatAllPairsGive) {
  for (const int apart : {1, 2, 5, 30}) {  // the more, the fewer touch
    const std::vector<NumberedBox> boxes = MakeHeap(1);
    // The sum makes the answer the same for either order of the two boxes. With 1 each overlapping
    // pair touches, with 30 few do.
    const auto doTouch = [&](const NumberedBox& a, const NumberedBox& b) { return (a.Number + b.Number) % apart == 0; };
    JoinedNumbers all(int(boxes.size())), found(int(boxes.size()));
    for (const NumberedBox& a : boxes)
      for (const NumberedBox& b : boxes)
        if (BoxesOverlap(a.Box, b.Box) && doTouch(a, b)) all.Join(a.Number, b.Number);
    JoinTouching(found, boxes, doTouch);
    // The group numbers themselves are compared, so GroupOf must not depend on the order of the
    // joins.
    for (const NumberedBox& box : boxes) EXPECT_EQ(found.GroupOf(box.Number), all.GroupOf(box.Number)) << apart;
  }
}

INSTANTIATE_TEST_SUITE_P(Heaps, ManyBoxes, testing::ValuesIn(heaps));

}  // namespace
}  // namespace kdx
