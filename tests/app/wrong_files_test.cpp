// wrong_files_test.cpp: somebody chooses a file that holds something else.
#include <gtest/gtest.h>

#include "platform/dialog.h"
#include "support/editing.h"
#include "support/files.h"

namespace kdx {
namespace {

// Gives a letter to six commands that each look for something else in a file, and expects a
// message that names the file, an unchanged board and no mark of modification.
TEST_F(Editing, AFileWithoutWhatIsAskedForIsNamedAndChangesNothing) {
  PlacePad(Mil(100), Mil(100));
  const std::string file = TestPath("letter.txt");
  // Brackets and asterisks also occur in netlists and ECO files, so finding one is not enough to
  // take the file for either.
  WriteWholeFile(file, "Dear Sir,\r\n(the board is on its way)\r\n* 3 pieces *\r\n");
  const BoardImage before = TakeBoardImage();
  // Placing the pad may have set it, and the check below is to speak of the commands alone.
  CurrentBoard->Modified = false;
  for (const auto& [command, said] : {std::pair{119, "No Film Found In "},
                                      {140, "No Drawing Found In "},
                                      {176, "No Routes Found In "},
                                      {177, "No Changes For This Board In "},
                                      {207, "No Netlist Found In "},
                                      {238, "No Places Found In "}}) {
    SCOPED_TRACE(command);
    ScriptDialog("FILE_OPEN", [&](Dialog& dialog) {
      dialog.Type(100, file);
      dialog.Click(ButtonOk);
    });
    if (command == 207) ScriptDialog("SETUP_NETLIST_LOAD", ButtonOk);
    // Stays empty if no message comes, and then the comparison fails too.
    std::string text;
    ScriptDialog("OK_STOP", [&](Dialog& dialog) {
      text = dialog.GetText(101);
      dialog.Click(ButtonOk);
    });
    RunCommand(command, 0);
    EXPECT_EQ(text, said + file);
    EXPECT_EQ(CompareBoards(before, TakeBoardImage()), "");
    EXPECT_FALSE(IsBoardModified());
  }
}

}  // namespace
}  // namespace kdx
