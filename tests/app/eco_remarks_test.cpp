// eco_remarks_test.cpp: what the ECO log says about the life of a board.
#include <gtest/gtest.h>

#include "app/file_commands.h"
#include "boarddb/board.h"
#include "netlist/eco_log.h"
#include "platform/dialog.h"
#include "support/editing.h"
#include "support/files.h"

namespace kdx {
namespace {

// Edits boards and then reads the ECO files back from disk, counting each remark rather than just
// looking for it, so that one written twice fails as surely as one that is missing. Answers to
// dialogs are queued before the command or event that raises them, because they are needed while
// it runs.
struct EcoRemarks : Editing {};

int CountOf(const std::string& text, const std::string& part) {
  int count = 0;
  // The search goes on one character after the last hit, so overlapping hits count too: "aa" is
  // found twice in "aaa".
  for (std::size_t at = text.find(part); at != text.npos; at = text.find(part, at + 1)) ++count;
  return count;
}

TEST_F(EcoRemarks, ANewBoardGetsItsLogWithItsFile) {
  // R1 is logged while the board has no file yet; the log that appears with the first save must
  // still hold it.
  EcoLogAddPart("R1", "AXIAL0.4");
  const std::string log = TestPath("first.ECO");
  ScriptDialog("SAVE_PCB_FILE_AS", [](Dialog& dialog) {
    dialog.Type(100, TestPath("first"));
    dialog.Click(1);
  });
  RunCommand(114, 0);
  EXPECT_EQ(GetEcoFileName(), log);
  const std::string saved = ReadBytes(log);
  EXPECT_EQ(CountOf(saved, "file opened: PCB_"), 1);
  EXPECT_EQ(CountOf(saved, "R1 AXIAL0.4"), 1);
  EXPECT_EQ(CountOf(saved, "file closed and saved as " + TestPath("first.PCB")), 1);

  MarkBoardModified();
  RunCommand(110, 0);
  MarkBoardModified();
  // Both boards are modified, so closing the frame asks twice. The No to one question must leave
  // no remark when the Cancel to the other calls off the closing.
  ScriptDialog("YES_NO_CANCEL", ButtonNo);
  ScriptDialog("YES_NO_CANCEL", ButtonCancel);
  PostCloseFrame();
  Settle();
  EXPECT_EQ(CountOf(ReadBytes(log), "NOT saved"), 0) << "the other board keeps the program open";
  ScriptDialog("YES_NO_CANCEL", ButtonNo);
  RunCommand(107, 0);
  ScriptDialog("YES_NO_CANCEL", ButtonNo);
  RunCommand(107, 0);
  EXPECT_EQ(CurrentBoard, nullptr);
  EXPECT_EQ(CountOf(ReadBytes(log), "file closed but NOT saved!!!"), 1);
  OpenBoardFile(TestPath("first.PCB"));
  EXPECT_EQ(CountOf(ReadBytes(log), "file opened: " + TestPath("first.PCB")), 1);
}

// Under another name, and as a copy that was made with the file.
TEST_F(EcoRemarks, EveryBoardWritesItsOwnLog) {
  const auto saveAs = [this](int command, const char* name) {
    ScriptDialog("SAVE_PCB_FILE_AS", [=](Dialog& dialog) {
      dialog.Type(100, TestPath(name));
      dialog.Click(1);
    });
    RunCommand(command, 0);
  };
  EcoLogAddPart("R1", "AXIAL0.4");
  saveAs(116, "one");
  saveAs(116, "two");
  EXPECT_EQ(CountOf(ReadBytes(TestPath("one.ECO")), "saved as " + TestPath("two.PCB")), 1);
  EcoLogAddPart("R2", "AXIAL0.4");
  EXPECT_EQ(CountOf(ReadBytes(TestPath("one.ECO")), "R2"), 0);
  EXPECT_EQ(CountOf(ReadBytes(TestPath("two.ECO")), "R2 AXIAL0.4"), 1);
  // The bytes of the board alone are copied, so a log name carried along inside them would send R3
  // to two.ECO.
  WriteWholeFile(TestPath("copy.PCB"), ReadBytes(TestPath("two.PCB")));
  ASSERT_TRUE(OpenBoardFile(TestPath("copy.PCB")));
  EcoLogAddPart("R3", "AXIAL0.4");
  EXPECT_EQ(CountOf(ReadBytes(TestPath("two.ECO")), "R3"), 0);
  EXPECT_EQ(CountOf(ReadBytes(TestPath("copy.ECO")), "R3 AXIAL0.4"), 1);
}

}  // namespace
}  // namespace kdx
