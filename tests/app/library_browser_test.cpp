// library_browser_test.cpp: the library manager as a designer uses it.

#include "boarddb/extents.h"
#include "boarddb/undo.h"
#include "common/value_scope.h"
#include "files/libraries.h"
#include "files/library_drawing.h"
#include "platform/clock.h"
#include "platform/dialog.h"
#include "platform/resources.h"
#include "support/editing.h"
#include "support/files.h"

namespace kdx {
namespace {

// Works through the library manager by its dialog, with a library of its own in a.LIB that is
// drawn afresh for each test. A test first queues the answers to the dialogs that its clicks will
// bring up, and then starts command 173 with a script for the manager itself. The order matters,
// since those dialogs open while the script of the manager is still running. Afterwards the
// library, the board or the written files are checked. The numbers are those of the controls in
// the dialog; Patterns and Height count on to 102 and 182.
enum Control { Libraries = 101, Patterns, Width = 181, Height, Picture = 200 };

// TearDown empties OpenLibraries, so no library is carried over into the next test.
struct LibraryBrowserTest : Editing {
  void SetUp() override {
    Editing::SetUp();
    // The patterns come from the text resource. The drawing must succeed, because the image is
    // used on the next line without a check.
    const std::optional<LibraryImage> image = DrawLibrary(FindResource("patterns.txt").value_or(""));
    WriteWholeFile(TestPath("a.LIB"), image->Bytes());
    library = OpenLibrary(TestPath("a.LIB"));
    Options->AsciiEditorName.clear();
  }
  void TearDown() override {
    OpenLibraries.clear();
    Editing::TearDown();
  }

  // What the designer does in the dialog. Where that leads to the board, the dialog opens again and is closed.
  void Browse(DialogScript use, bool opensAgain = false) {
    // Scripts with the same name are used in the order they were queued, so the first opening gets
    // the script of the test and the second one is ended by OK.
    ScriptDialog("LIBRARY_BROWSE", std::move(use));
    if (opensAgain) ScriptDialog("LIBRARY_BROWSE", ButtonOk);
    EXPECT_TRUE(StartCommand(173));
    Settle();
  }
  // The lambda keeps the pointer and not the text, so the text must live until the dialog opens;
  // string literals do.
  static void Answer(const char* name, const char* text) {
    ScriptDialog(name, [=](Dialog& dialog) {
      dialog.Type(101, text);
      dialog.Click(ButtonOk);
    });
  }
  // Here the path is copied into the lambda, so a temporary from TestPath may be passed.
  static void AnswerFile(const char* name, const std::string& path) {
    ScriptDialog(name, [=](Dialog& dialog) {
      dialog.Type(100, path);
      dialog.Click(ButtonOk);
    });
  }
  ComponentLibrary* library = nullptr;
};

// The picture of a pattern is drawn with a zoom and layers of its own. Both are noted beforehand,
// because the board must have its own values back when the dialog closes.
TEST_F(LibraryBrowserTest, ThePictureFollowsTheChoice) {
  const ValueScope hurried(haste, std::int64_t{1000});  // as if each part took long to draw
  const double scale = GetZoomScale();
  const auto visible = CurrentBoard->LayerVisible;
  ScriptDialog("LIBRARY_BROWSE", [&](Dialog& dialog) {
    EXPECT_EQ(dialog.GetText(Libraries), library->FileName);
    // Nothing is chosen yet, so there is no size to show.
    EXPECT_EQ(dialog.GetText(Width), "X Size: 0mil");
    dialog.Choose(Patterns, "DIP14");
    EXPECT_EQ(dialog.GetText(Width), "X Size: 360mil");
    dialog.Choose(Patterns, "HEADER1X1");
    EXPECT_EQ(dialog.GetText(Height), "Y Size: 108mil");
    dialog.Click(501);
    Settle();
    for (const int button : {162, 163, 161}) {
      dialog.Click(button);
      Settle();
    }
    dialog.Click(ButtonOk);
  });
  EXPECT_TRUE(StartCommand(173));
  EXPECT_EQ(GetZoomScale(), scale);
  EXPECT_EQ(CurrentBoard->LayerVisible, visible);
}

// The rename takes four answers: DIP16 exists, No refuses to replace it, the name is asked for
// again, and MINE is confirmed. The last Yes belongs to the deletion. Names are typed in small
// letters and stored in capitals.
TEST_F(LibraryBrowserTest, PatternsAreRenamedAndDeleted) {
  Answer("ENTER_UCASE_STR", "dip16");
  ScriptDialog("YES_NO", ButtonNo);  // replace it?
  Answer("ENTER_UCASE_STR", "mine");
  ScriptDialog("YES_NO", ButtonYes);
  ScriptDialog("YES_NO", ButtonYes);  // delete
  Browse([](Dialog& dialog) {
    dialog.Choose(Patterns, "DIP14");
    dialog.Click(321);
    EXPECT_EQ(dialog.GetText(Patterns), "MINE");
    dialog.Choose(Patterns, "DIP18");
    dialog.Click(322);
    // After a deletion no pattern is chosen, rather than the next one in the list.
    EXPECT_EQ(dialog.GetChoice(Patterns), -1);
    dialog.Click(ButtonCancel);
  });
  EXPECT_FALSE(FindLibraryPattern(library, "DIP14"));
  EXPECT_FALSE(FindLibraryPattern(library, "DIP18"));
  EXPECT_TRUE(FindLibraryPattern(library, "DIP16"));
  EXPECT_TRUE(FindLibraryPattern(library, "MINE"));
}

TEST_F(LibraryBrowserTest, AFullLibraryTakesNewNamesButNoNewPatterns) {
  // Adds empty patterns X1, X2 and so on until the library has no free entry left, and then writes
  // the file to match the image in memory.
  for (int i = 1; library->Image.FindFree(); ++i) library->Image.Add("X" + std::to_string(i), 0, "");
  WriteWholeFile(TestPath("a.LIB"), library->Image.Bytes());
  Answer("ENTER_UCASE_STR", "mine");
  ScriptDialog("YES_NO", ButtonYes);
  Answer("ENTER_UCASE_STR", "other");
  Answer("ENTER_UCASE_STR", "new");
  for (int i = 0; i < 2; ++i) ScriptDialog("OK_STOP", ButtonOk);
  Browse([](Dialog& dialog) {
    dialog.Choose(Patterns, "DIP14");
    // The three clicks take the three names in turn. The rename needs no new entry and succeeds,
    // while the copy and the new pattern end in a stop message, hence two of them.
    for (const int button : {321, 778, 320}) dialog.Click(button);
    dialog.Click(ButtonCancel);
  });
  EXPECT_TRUE(FindLibraryPattern(library, "MINE"));
  EXPECT_FALSE(FindLibraryPattern(library, "DIP14"));
}

// A copy of DIP14 named MINE opens on a separate board around the origin at 50000, 50000. Merely
// opening it must not count as a change.
TEST_F(LibraryBrowserTest, PatternsAreEditedOnABoardOfTheirOwn) {
  Board* const first = CurrentBoard;
  Answer("ENTER_UCASE_STR", "mine");
  Browse(
      [](Dialog& dialog) {
        dialog.Choose(Patterns, "DIP14");
        dialog.Click(778);
      },
      true);
  ASSERT_NE(CurrentBoard, first);
  EXPECT_FALSE(IsBoardModified());
  EXPECT_EQ(GetOriginX(), Mil(50000));
  EXPECT_TRUE(IsInView({Mil(50000), Mil(50000)}));
  PlaceVia(Mil(50100), Mil(50000));
  EXPECT_TRUE(StartCommand(114));
  // Both patterns are loaded from the library again: saving has to put the via into the copy and
  // leave the pattern it came from as it was.
  EXPECT_TRUE(LoadLibraryPattern("MINE")->Vias);
  EXPECT_FALSE(LoadLibraryPattern("DIP14")->Vias);

  Answer("ENTER_UCASE_STR", "new");
  Browse([](Dialog& dialog) { dialog.Click(320); }, true);
  EXPECT_EQ(CurrentBoard->PatternName, "NEW");
  // A new pattern begins empty and must not take over the pads of the one edited before.
  EXPECT_EQ(CountList(FirstLayerPad(MultiLayer)), 0);
}

TEST_F(LibraryBrowserTest, PatternsArePlacedOneByOneOrAllTogether) {
  Answer("ENTER_UCASE_STR", "U1");
  Answer("ENTER_UNIT", "LM324");
  // The command goes on to ask for another part. Cancel here ends it, so just one component is
  // placed.
  ScriptDialog("ENTER_UCASE_STR", ButtonCancel);
  Point(700, 1200);
  // The click has to be waiting before the command asks for a point. The exchange empties steps,
  // so that the same click is not sent a second time later on.
  PostSteps(std::exchange(steps, {}));
  Browse(
      [](Dialog& dialog) {
        dialog.Choose(Patterns, "DIP14");
        dialog.Click(323);
      },
      true);
  ASSERT_TRUE(FirstComponent());
  EXPECT_EQ(FirstComponent()->X, Mil(700));
  EXPECT_EQ(FirstComponent()->Comment->Text, "LM324");
  EXPECT_FALSE(NextComponent(FirstComponent()));

  const std::string bytes = ReadBytes(TestPath("a.LIB"));
  // Cuts off the last record, so that the data of one pattern is missing while the others can
  // still be read.
  WriteWholeFile(TestPath("a.LIB"), bytes.substr(0, bytes.size() - libraryRecordSize));
  ScriptDialog("OK_STOP", [](Dialog& dialog) {
    const std::string named = "File Corruption Error\r" + TestPath("a.LIB") + "\r";
    // The text must go on after the path: it has to name the pattern that is lost and not just the
    // file.
    EXPECT_TRUE(dialog.GetText(101).starts_with(named) && dialog.GetText(101) != named) << "with the one that is lost";
    dialog.Click(ButtonOk);
  });
  Browse([](Dialog& dialog) {
    dialog.Click(404);
    dialog.Click(ButtonCancel);
  });
  // One damaged pattern does not keep the rest from being placed.
  EXPECT_GT(CountList(FirstComponent()), 100);
  ComputeBoardExtents();
  EXPECT_GE(GetViewMaxX(), GetBoardMaxX()) << "all are in sight";
  // Placing them all is a single step, so one Undo leaves the component from the first half of the
  // test.
  Undo();
  EXPECT_EQ(CountList(FirstComponent()), 1);
}

TEST_F(LibraryBrowserTest, LibrariesComeAndGo) {
  AnswerFile("GET_SAVE_AS_FILENAME", TestPath("b"));
  ScriptDialog("YES_NO", ButtonYes);
  AnswerFile("GET_SAVE_AS_FILENAME", TestPath("b.REP"));
  AnswerFile("FILE_OPEN", TestPath("a.LIB"));
  // The only component on the board, so the library made from the board below contains TWO and
  // nothing else.
  Component* component = PlaceComponent(Mil(1000), Mil(1000), 2);
  SetComponentPattern(component, "TWO");
  Browse([](Dialog& dialog) {
    dialog.Click(311);
    EXPECT_EQ(dialog.GetText(Libraries), TestPath("b.LIB"));
    EXPECT_TRUE(dialog.GetEntries(Patterns).empty());
    dialog.Click(403);
    EXPECT_EQ(dialog.GetEntries(Patterns), std::vector<std::string>{"TWO"});
    dialog.Click(402);
    dialog.Choose(Libraries, TestPath("a.LIB"));
    EXPECT_GT(dialog.GetEntries(Patterns).size(), 100u);
    // Takes the library off the list but leaves its file, which the next click opens again.
    dialog.Click(313);
    EXPECT_TRUE(dialog.GetEntries(Patterns).empty());
    EXPECT_EQ(dialog.GetEntries(Libraries).size(), 1u);
    dialog.Click(310);
    EXPECT_EQ(dialog.GetEntries(Libraries).size(), 2u);
    dialog.Click(ButtonCancel);
  });
  EXPECT_EQ(ReadBytes(TestPath("b.REP")), "Library Component List For : " + TestPath("b.LIB") + "\r\n\r\nTWO\r\n");
}

}  // namespace
}  // namespace kdx
