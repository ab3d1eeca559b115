// pad_library_test.cpp: the dialog of the pad types as a designer uses it.

#include "boarddb/templates.h"
#include "common/names.h"
#include "files/board_files.h"
#include "files/commands/save_commands.h"
#include "files/pad_types.h"
#include "platform/dialog.h"
#include "support/editing.h"
#include "support/files.h"

namespace kdx {
namespace {

using Names = std::vector<std::string>;

// Works through the dialog of the pad types with three types, A, B and C, loaded from a file that
// is written anew for each test. As in the other dialog tests, answers to further dialogs are
// queued first, and then Browse starts command 228 with the script of the dialog itself. The table
// of types, the current type in Options and PadDefaults are shared by the whole program. TearDown
// therefore empties the table, applies the lack of a type and resets the defaults before the board
// goes.
struct PadLibrary : Editing {
  void SetUp() override {
    Editing::SetUp();
    WriteWholeFile(TestPath("a.PAD"), "PADTYPEFILE\nA\n1 1 60 60 35\nB\n2 1 50 50 28\nC\n1 0 20 20 0\n");
    LoadPadTypeFile(TestPath("a.PAD"));
  }
  void TearDown() override {
    PadTypeTable.clear();
    ApplyCurrentPadType();
    PadDefaults = Pad();
    Editing::TearDown();
  }
  static void Browse(DialogScript use) {
    ScriptDialog("PAD_LIBRARY", std::move(use));
    EXPECT_TRUE(StartCommand(228));
    Settle();
  }
  // The lambda keeps just the pointer, so the text has to be a literal or live as long as the
  // script.
  static void Answer(const char* text) {
    ScriptDialog("ENTER_UCASE_STR", [=](Dialog& dialog) {
      dialog.Type(101, text);
      dialog.Click(ButtonOk);
    });
  }
};

// OK makes the chosen type current and carries it into the defaults for the next pad: C brings
// TopLayer with it.
TEST_F(PadLibrary, TheChosenTypeIsCurrentAfterwards) {
  Browse([](Dialog& dialog) {
    EXPECT_EQ(dialog.GetText(101), "A");
    dialog.Choose(101, "C");
    dialog.Type(202, "7");
    dialog.Click(ButtonOk);
  });
  EXPECT_EQ(Options->CurrentPadTypeName, "C");
  EXPECT_EQ(Options->PlacePadStartValue, "7");
  EXPECT_EQ(PadDefaults.Layer, TopLayer);
  Browse([](Dialog& dialog) {
    // Deletes C, the current type and the last in the list, so the choice moves back to B. This
    // happens at once, before the dialog ends, and Cancel comes too late to matter.
    dialog.Click(103);
    EXPECT_EQ(dialog.GetEntries(101), (Names{"A", "B"}));
    EXPECT_EQ(Options->CurrentPadTypeName, "B");
    dialog.End(ButtonCancel);
  });
}

TEST_F(PadLibrary, TheStatusLineNamesThePadThatComesNext) {
  Options->TabPopsDialog = true;
  const auto choose = [](const char* type) {
    Browse([=](Dialog& dialog) {
      dialog.Choose(101, type);
      dialog.Click(ButtonOk);
    });
    // The space after the name is part of the check, so a longer name that begins with the same
    // letter would not pass.
    EXPECT_TRUE(GetStatusText(2).starts_with("P:" + std::string(type) + " ")) << GetStatusText(2);
  };
  choose("C");
  choose("A");
  // A value typed in the dialog under Tab makes the pad differ from type A, so the status line
  // must stop naming A. Choosing A again at the end brings its name back.
  ScriptDialog("CHANGE_PAD", [](Dialog& dialog) {
    dialog.Type(116, "33");
    dialog.Click(ButtonOk);
  });
  // Tab has to come before the point, since it changes the pad that is about to be placed.
  Key(KeyTab);
  Point(700, 700);
  RunCommand(235, 1);
  EXPECT_TRUE(GetStatusText(2).starts_with("P:Global Pad ")) << GetStatusText(2);
  choose("A");
}

TEST_F(PadLibrary, TypesThatWereEnteredAreNotLostAtTheEnd) {
  // Tries to end the program with the given answers; an overwrite of 0 means that no second
  // question is expected. The board is marked unchanged, so the questions can only concern the pad
  // types.
  const auto end = [](int button, int overwrite = 0) {
    ScriptDialog("YES_NO_CANCEL", button);
    if (overwrite) ScriptDialog("YES_NO_CANCEL", overwrite);
    CurrentBoard->Modified = false;
    CloseFrame();
    Settle();
  };
  // Changes type A from 35 to 40 in the table alone, which makes it differ from its file.
  PadTypeTable.front().HoleSize = Mil(40);
  end(ButtonCancel);
  ASSERT_FALSE(OpenBoardList.empty()) << "the program goes on";
  const std::string ofAnother = "PADTYPEFILE\nOTHER\n1 1 60 60 35\n";
  WriteWholeFile(TestPath("a.PAD"), ofAnother);
  // Yes to saving and No to overwriting must neither touch the file of the other program nor end
  // this one, as the types would then be lost.
  end(ButtonYes, ButtonNo);
  ASSERT_FALSE(OpenBoardList.empty());
  EXPECT_EQ(ReadBytes(TestPath("a.PAD")), ofAnother) << "another program has saved it meanwhile";
  end(ButtonYes, ButtonYes);
  // With the table empty, a hole of 40 can only come from the file that was saved at the end.
  PadTypeTable.clear();
  LoadPadTypeFile(TestPath("a.PAD"));
  EXPECT_EQ(PadTypeTable.front().HoleSize, Mil(40));
}

TEST_F(PadLibrary, TypesAreMadeNamedAndChanged) {
  // Making a type takes B, which is refused, then NEW and its values. Renaming takes D. The last
  // change tries to take the name A, which is refused too, while its new hole is kept.
  Answer("b");  // taken
  ScriptDialog("OK_STOP", ButtonOk);
  Answer("new");
  ScriptDialog("CHANGE_PADTYPE", [](Dialog& dialog) {
    // A new type starts with 50 mil and does not copy the current type A, which has 60.
    EXPECT_EQ(dialog.GetText(163), "50mil");
    dialog.Type(163, "70");
    dialog.Click(ButtonOk);
  });
  Answer("d");
  ScriptDialog("CHANGE_PADTYPE", [](Dialog& dialog) {  // all with this hole get another one: no other has it
    dialog.Type(101, "a");
    dialog.Type(116, "40");
    dialog.Click(501);
    dialog.Choose(216, 0);
    dialog.Click(ButtonOk);
  });
  ScriptDialog("OK_STOP", ButtonOk);  // the name is taken
  Browse([](Dialog& dialog) {
    dialog.Click(102);
    EXPECT_EQ(dialog.GetText(101), "NEW");
    dialog.Choose(101, "B");
    dialog.Click(104);
    EXPECT_EQ(dialog.GetText(101), "D");
    dialog.Choose(101, "NEW");
    dialog.Click(109);
    dialog.Click(ButtonOk);
  });
  // The order is A, D, C, NEW: a rename keeps the place, and a new type goes to the end. Only the
  // top size of NEW was typed, so its middle size is still 50.
  ASSERT_EQ(PadTypeTable.size(), 4u);
  EXPECT_EQ(PadTypeTable[1].Name, "D");
  EXPECT_EQ(PadTypeTable[1].HoleSize, Mil(28));
  EXPECT_EQ(PadTypeTable[3].Name, "NEW");
  EXPECT_EQ(PadTypeTable[3].TopSizeX, Mil(70));
  EXPECT_EQ(PadTypeTable[3].MidSizeX, Mil(50));
  EXPECT_EQ(PadTypeTable[3].HoleSize, Mil(40));
}

// The answers are used up by the clicks in turn: save as b.PAD, clear, a refused save of the empty
// table, merge, load, and a last save that is cancelled.
TEST_F(PadLibrary, FilesAreLoadedMergedAndSaved) {
  const auto answerFile = [](const char* name, const std::string& path) {
    ScriptDialog(name, [=](Dialog& dialog) {
      dialog.Type(100, path);
      dialog.Click(ButtonOk);
    });
  };
  answerFile("GET_SAVE_AS_FILENAME", TestPath("b"));
  ScriptDialog("YES_NO", ButtonYes);  // clear
  ScriptDialog("OK_STOP", ButtonOk);  // nothing to save
  answerFile("FILE_OPEN", TestPath("b.PAD"));
  Answer("b");
  answerFile("FILE_OPEN", TestPath("a.PAD"));
  ScriptDialog("YES_NO", ButtonYes);  // load
  ScriptDialog("GET_SAVE_AS_FILENAME", [](Dialog& dialog) {
    EXPECT_EQ(dialog.GetText(100), "a.PAD") << "where they came from";
    dialog.Click(ButtonCancel);
  });
  Browse([](Dialog& dialog) {
    dialog.Click(106);
    dialog.Click(108);
    EXPECT_TRUE(dialog.GetEntries(101).empty());
    EXPECT_EQ(Options->CurrentPadTypeName, "");
    dialog.Click(106);
    dialog.Click(107);
    // Merging takes the one type that was asked for, whereas the load that follows replaces the
    // table with the whole file.
    EXPECT_EQ(dialog.GetEntries(101), Names{"B"});
    dialog.Click(105);
    EXPECT_EQ(dialog.GetEntries(101), (Names{"A", "B", "C"}));
    dialog.Click(106);
    dialog.Click(ButtonOk);
  });
  // The loaded file makes its first type current again, after clearing had left no current type.
  EXPECT_EQ(Options->CurrentPadTypeName, "A");
}

TEST_F(PadLibrary, AFileThatAnotherProgramHasWrittenIsAskedAboutOnce) {
  ASSERT_TRUE(SaveBoardFile(TestPath("a.PCB"), SaveText));
  SetBoardFileName(TestPath("a.PCB"));
  MarkBoardNamed();
  const std::string ofAnother = "of another program";
  // Both files are replaced behind the back of the program, after it has loaded the one and saved
  // the other.
  for (const char* name : {"a.PAD", "a.PCB"}) WriteWholeFile(TestPath(name), ofAnother);
  // Accepts the name on offer and agrees to one warning. A second warning about the same file
  // would find no script waiting.
  const auto takeTheName = [](const char* dialog) {
    ScriptDialog(dialog, ButtonOk);
    ScriptDialog("YES_NO_CANCEL", [](Dialog& question) {
      EXPECT_NE(question.GetText(101).find("has been changed by another"), std::string::npos);
      question.Click(ButtonYes);
    });
  };
  takeTheName("GET_SAVE_AS_FILENAME");
  Browse([](Dialog& dialog) {
    dialog.Click(106);
    dialog.Click(ButtonOk);
  });
  takeTheName("SAVE_PCB_FILE_AS");
  EXPECT_TRUE(SaveBoardAs());
  // The answer was Yes, so both saves must have written over the foreign text.
  for (const char* name : {"a.PAD", "a.PCB"}) EXPECT_NE(ReadBytes(TestPath(name)), ofAnother);
}

}  // namespace
}  // namespace kdx
