// open_loops_test.cpp: which pieces of the tracks of a net are needless.
#include "router/open_loops.h"

#include <gtest/gtest.h>

#include <random>

#include "common/joined_numbers.h"
#include "router/move_costs.h"

namespace kdx {
namespace {

using Pieces = std::vector<TrackPiece>;
using Spots = std::vector<TrackSpot>;
const TrackSpot pad{.IsAnchored = true}, via{.HasVia = true}, bend;

// In "vias" the way of 200 mil goes although the other takes 900, so its via must weigh more than
// the 700 between them. The ring goes as a whole, because it joins its pad to nothing else.
TEST(OpenLoops, OfSeveralWaysTheLongestGoesWithItsVias) {
  const double mil = Mil(1);
  const struct {
    const char* what;
    Spots spots;
    Pieces pieces;
    std::vector<bool> needless;
  } cases[] = {
      {"a detour",
       {pad, pad, bend},
       {{{0, 1}, 300 * mil}, {{0, 2}, 200 * mil}, {{2, 1}, 200 * mil}},
       {false, true, true}},
      {"vias", {pad, pad, via}, {{{0, 1}, 900 * mil}, {{0, 2}, 100 * mil}, {{2, 1}, 100 * mil}}, {false, true, true}},
      {"a loose end", {pad, pad, bend}, {{{0, 1}, 300 * mil}, {{1, 2}, 100 * mil}}, {false, true}},
      {"a ring at a pad", {pad, bend}, {{{0, 1}, 100 * mil}, {{1, 0}, 100 * mil}}, {true, true}},
      {"nothing", {pad, pad, bend}, {{{0, 2}, 300 * mil}, {{2, 1}, 100 * mil}}, {false, false}},
  };
  for (const auto& [what, spots, pieces, needless] : cases)
    EXPECT_EQ(FindNeedlessPieces(pieces, spots), needless) << what;
}

TEST(OpenLoops, WhatIsLeftJoinsTheSamePadsWithoutLoops) {
  std::mt19937 random(1);
  for (int board = 0; board < 300; ++board) {
    constexpr int count = 30;
    Spots spots(count);
    for (TrackSpot& spot : spots) spot = random() % 3 == 0 ? pad : random() % 4 == 0 ? via : bend;
    Pieces pieces;
    JoinedNumbers before(count), after(count);
    // The bound is drawn anew on each pass, so a board gets at least 15 pieces and at most 54.
    // Both ends of a piece may fall on one spot, and pieces may double each other.
    for (unsigned n = 0; n < 15 + random() % 40; ++n) {
      const int a = int(random() % count), b = int(random() % count);
      pieces.push_back({{a, b}, double(random() % 5 + 1)});
      before.Join(a, b);
    }
    const std::vector<bool> needless = FindNeedlessPieces(pieces, spots);
    std::vector<int> ends(count), rings;  // of pieces that end on each spot; spots on loops
    for (std::size_t n = 0; n < pieces.size(); ++n) {
      if (needless[n]) continue;
      const auto [a, b] = pieces[n].Spots;
      // A join that fails means that both ends were in one group already: this piece closes a
      // loop. The groups still grow, so its spot is kept and looked up when all pieces are in.
      if (!after.Join(a, b)) rings.push_back(a);
      ++ends[a], ++ends[b];
    }
    for (int a = 0; a < count; ++a) {
      EXPECT_TRUE(ends[a] != 1 || spots[a].IsAnchored) << board;
      // A loop counts as an error only in a group with an anchored spot; one in copper that
      // reaches no pad is let through.
      for (const int ring : rings)
        EXPECT_FALSE(spots[a].IsAnchored && after.GroupOf(a) == after.GroupOf(ring)) << board;
      for (int b = 0; b < a; ++b)
        if (spots[a].IsAnchored && spots[b].IsAnchored) {
          EXPECT_EQ(before.GroupOf(a) == before.GroupOf(b), after.GroupOf(a) == after.GroupOf(b)) << board;
        }
    }
  }
}

}  // namespace
}  // namespace kdx
