// open_list_test.cpp: the order of the nodes of a search.
#include "router/open_list.h"

#include <gtest/gtest.h>

#include <iterator>
#include <random>
#include <set>
#include <utility>

namespace kdx {

TEST(OpenList, CheapestFirstThenByArrivalAndTheLastGoesWhenItIsFull) {
  OpenList list;
  std::mt19937 random(1);
  std::set<std::pair<int, int>> expected;  // cost and arrival
  for (int i = 0; i < 3 * OpenList::capacity; ++i) {
    SearchNode node;
    node.Cost = static_cast<int>(random() % 3000) - 1500;
    node.X = i;
    list.Insert(node);
    // At capacity the dearest node, and of equals the latest, makes room before the new one
    // enters, so the new node stays even when it costs more than all others.
    if (expected.size() == OpenList::capacity) expected.erase(std::prev(expected.end()));
    expected.emplace(node.Cost, i);
    // Three arrive for each one taken, so the list gains two per round and is full after about
    // half of the insertions.
    if (i % 3) continue;
    ASSERT_TRUE(list.PopBest(node));
    ASSERT_EQ(std::pair(node.Cost, node.X), *expected.begin());
    expected.erase(expected.begin());
  }
  SearchNode node;
  for (const auto& [cost, arrival] : expected) {
    ASSERT_TRUE(list.PopBest(node));
    ASSERT_EQ(std::pair(node.Cost, node.X), std::pair(cost, arrival));
  }
  EXPECT_FALSE(list.PopBest(node));
}

}  // namespace kdx
