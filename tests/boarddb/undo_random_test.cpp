// undo_random_test.cpp: long random sequences of edits, undone and redone, must pass through the very same boards.
#include <gtest/gtest.h>

#include "boarddb/undo_changes.h"
#include "support/board_image.h"
#include "support/boards.h"
#include "support/random_editor.h"

using namespace kdx;

namespace {

class UndoRandom : public testing::TestWithParam<int> {
 protected:
  TestBoard board_;
};

TEST_P(UndoRandom, PassesThroughTheSameBoards) {
  RandomEditor editor(GetParam());
  std::vector<BoardImage> states = {TakeBoardImage()};  // along the undo stack and on through the redo stack
  std::vector<std::string> names = {"the empty board"};
  size_t at = 0;
  const auto step = [&](bool undo) {
    undo ? Undo() : Redo();
    undo ? --at : ++at;
    const std::string difference = CompareBoards(states[at], TakeBoardImage());
    ASSERT_EQ(difference, "") << (undo ? "Undo of " + names[at + 1] : "Redo of " + names[at]);
  };
  for (int command = 0; command < 80; ++command) {
    const std::string name = editor.Run(command < 20);
    ASSERT_FALSE(HasFatalFailure());
    if (!GetUndoGroups()->Changes->Records.empty()) {
      // What was undone before lies behind the command now, and before it the way back.
      for (size_t i = states.size() - 1; i-- > at;) {
        states.push_back(BoardImage(states[i]));
        names.push_back(names[i]);
      }
      states.push_back(TakeBoardImage());
      names.push_back(name);
      at = states.size() - 1;
    }
    for (int back = editor.Chance(8) ? 1 + editor.Below(4) : 0; back > 0 && at > 0; --back)
      ASSERT_NO_FATAL_FAILURE(step(true));
    if (editor.Chance(3) && at + 1 < states.size()) {
      ASSERT_NO_FATAL_FAILURE(step(false));
    }
  }
  while (at > 0) ASSERT_NO_FATAL_FAILURE(step(true));
  EXPECT_TRUE(IsUndoStackEmpty());
  while (at + 1 < states.size()) ASSERT_NO_FATAL_FAILURE(step(false));
  while (at > 0) ASSERT_NO_FATAL_FAILURE(step(true));
}

INSTANTIATE_TEST_SUITE_P(Seeds, UndoRandom, testing::Range(1, 31));

}  // namespace
