// nothing_there_test.cpp: on an empty board a command says what is missing, at once and without a question.
#include <gtest/gtest.h>

#include "platform/dialog.h"
#include "support/whole_program.h"

namespace kdx {
namespace {

// Runs one command on an empty board for each pair of command number and message, and expects a
// single stop message with exactly that text. The script is queued before the command starts,
// because the dialog opens while the command is running.
struct NothingThere : WholeProgram, testing::WithParamInterface<std::pair<int, const char*>> {};

TEST_P(NothingThere, IsSaid) {
  const auto& [command, message] = GetParam();
  ScriptDialog("OK_STOP", [text = message](Dialog& dialog) {
    EXPECT_EQ(dialog.GetText(101), text);
    dialog.Click(ButtonOk);
  });
  EXPECT_TRUE(StartCommand(command));
  Settle();
  // If the message had not come, its script would still be here, and the test would otherwise pass
  // without having compared anything.
  EXPECT_EQ(TakeUnusedScripts(), std::vector<std::string>{});
}

INSTANTIATE_TEST_SUITE_P(OnAnEmptyBoard, NothingThere,
                         testing::Values(std::pair{66, "No Nets Loaded"}, std::pair{106, "No Nets Loaded"},
                                         std::pair{142, "No Components Placed"}, std::pair{145, "No Nets Loaded"},
                                         std::pair{180, "No Tracks Or Arcs Have Been Selected"},
                                         std::pair{201, "No Nets Loaded"}, std::pair{251, "No Components Placed"},
                                         std::pair{276, "No Nets Loaded"}, std::pair{277, "No Nets Loaded"}));

}  // namespace
}  // namespace kdx
