// do_list_test.cpp: the list of commands for the outside router, put together in its dialogs.
#include <gtest/gtest.h>

#include "common/program_dialog.h"
#include "shaperouter/commands/do_list_dialog.h"
#include "shaperouter/do_commands.h"
#include "support/boards.h"
#include "support/files.h"
#include "support/screen.h"

namespace kdx {
namespace {

// Every option gets another value than it has at first.
DoCommandItem FillIn(Dialog& dialog, int kind) {
  // A new record of the kind is the model: an option is changed here and in the dialog alike, so
  // the two agree only if the control feeds the right option.
  DoCommandItem expected = NewCommandRecord(kind);
  int id = 100;
  for (DoOption& option : expected.Options) {
    // Raised before use, so the first option is looked for at control 101 and the third at 103.
    ++id;
    EXPECT_TRUE(dialog.HasControl(id)) << expected.Name << id;
    switch (option.Type) {
      case DoOptionType::Flag:
        dialog.Click(id);
        option.Number = 1 - option.Number;
        break;
      case DoOptionType::Choice:
        // A 1 becomes 0 and anything else becomes 1, so the choice always moves.
        option.Number = option.Number == 1 ? 0 : 1;
        dialog.Choose(id, int(option.Number));
        break;
      case DoOptionType::Integer:
        option.Number = 7;
        dialog.Type(id, "7");
        break;
      case DoOptionType::Real:
        option.Number = -2.5;
        dialog.Type(id, "-2.5");
        break;
      case DoOptionType::Text:
        option.Text = "A b";
        dialog.Type(id, "A b");
        break;
    }
  }
  dialog.Click(ButtonOk);
  return expected;
}

TEST(DoList, EveryCommandIsFilledInWrittenAndReadBack) {
  StartScreen();
  TestBoard board;
  DoCommandList.clear();
  std::vector<DoCommandItem> expected(lastDoKind);
  const auto answerFile = [](const char* dialog) {
    ScriptDialog(dialog, [](Dialog& file) {
      file.Type(100, TestPath("a.PDL"));
      file.Click(ButtonOk);
    });
  };
  ScriptDialog("ADV_DO", [&](Dialog& list) {
    for (int kind = 1; kind <= lastDoKind; ++kind) {
      // The plain record goes in first, since a kind without a dialog keeps it; otherwise the
      // script overwrites it when the click below opens the dialog. The vector has its full size
      // from the start, so the captured reference stays valid.
      DoCommandItem& command = expected[kind - 1] = NewCommandRecord(kind);
      if (const char* dialog = GetDoKind(kind).Dialog)
        ScriptDialog(dialog, [&command, kind](Dialog& options) { command = FillIn(options, kind); });
      list.Click(10 + kind);
    }
    EXPECT_EQ(DoCommandList, expected);
    answerFile("GET_SAVE_AS_FILENAME");
    list.Click(7);
    while (!DoCommandList.empty()) list.Click(5);
    answerFile("FILE_OPEN");
    list.Click(6);
    // The file announces one command but holds two, so loading it ends in a message and must leave
    // the list as it was, which the comparison after the dialog checks.
    WriteWholeFile(TestPath("a.PDL"), "1\r\n11\r\ncritic\r\n41\r\nstop\r\n");  // one more than it says
    answerFile("FILE_OPEN");
    ScriptDialog("OK_STOP", ButtonOk);
    list.Click(6);
    list.Click(ButtonOk);
  });
  RunAdvDoDialog();
  EXPECT_EQ(DoCommandList, expected);
  DoCommandList.clear();
}

}  // namespace
}  // namespace kdx
