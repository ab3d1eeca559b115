// create_component_test.cpp: a new component at the cursor, placed or withdrawn.
#include "edit/create_component.h"

#include "boarddb/component.h"
#include "boarddb/undo.h"
#include "common/value_scope.h"
#include "files/libraries.h"
#include "files/library_image.h"
#include "platform/dialog.h"
#include "support/editing.h"
#include "support/files.h"

namespace kdx {
namespace {

// Creates components both by calling CreateComponent directly and through the command that asks
// for pattern, name and comment. User input is prepared first, as posted steps or scripted
// dialogs, because placing waits for it. The first test needs just the single pad built here; the
// second saves a two-pad pattern in a library and opens it by name.
PatternLists OnePad() {
  PatternLists lists;
  Pad image;
  image.TopSizeX = image.TopSizeY = Mil(60);
  NewPadPush(image, lists.Pads);
  return lists;
}

struct CreateComponentTest : Editing {};

TEST_F(CreateComponentTest, ItIsPlacedWhereTheUserClicksOrLeavesNoTrace) {
  const auto before = Picture();
  Move(500, 500);
  Move(900, 700);
  Key(KeyEscape);
  // CreateComponent is called directly, so the steps are posted by hand. Exchanging them for an
  // empty list keeps them from being played again in the second round.
  PostSteps(std::exchange(steps, {}));
  BeginUndoGroup("Place Component");
  EXPECT_FALSE(CreateComponent("DIP1", "U1", "", OnePad()));
  Settle();
  EXPECT_FALSE(CurrentBoard->Components);
  EXPECT_FALSE(CurrentBoard->Modified);
  EXPECT_EQ(Picture(), before);

  Move(500, 500);
  Point(900, 700);
  PostSteps(std::exchange(steps, {}));
  BeginUndoGroup("Place Component");
  ASSERT_TRUE(CreateComponent("DIP1", "U1", "", OnePad()));
  EXPECT_EQ(CurrentBoard->Components->X, Mil(900));
  EXPECT_EQ(CurrentBoard->Components->Pads->Y, Mil(700));
  EXPECT_EQ(Options->DragTracksMode, DragConnectedTracks);
  Undo();
  EXPECT_FALSE(CurrentBoard->Components);
}

TEST_F(CreateComponentTest, PartsOfALibraryGetTheNextFreeNames) {
  WriteWholeFile(TestPath("Mine.lib"), LibraryImage().Bytes());
  ComponentLibrary* const library = OpenLibrary(TestPath("Mine.lib"));
  ASSERT_TRUE(library);
  {
    // TestBoard makes itself the current board, and the scope puts the former one back when the
    // pattern has been saved.
    const ValueScope current(CurrentBoard);
    TestBoard pattern;
    PlacePad(Mil(100), Mil(100));
    PlacePad(Mil(200), Mil(100));
    SetOrigin(Mil(100), Mil(100));
    ASSERT_TRUE(SaveBoardAsLibraryPattern(library, "SIP2"));
  }
  // R1 and R3 are taken, so R2 is offered first and R4 after that.
  for (const char* name : {"R1", "R3"})
    SetComponentPattern(NameComponent(PlaceComponent(Mil(300), Mil(300), 1), name), "SIP4");
  RefreshCommand();

  const auto answer = [](const char* dialogName, const char* shown, const char* typed) {
    ScriptDialog(dialogName, [=](Dialog& dialog) {
      if (shown) {
        EXPECT_EQ(dialog.GetText(101), shown);
      }
      if (typed) dialog.Type(101, typed);
      dialog.Click(ButtonOk);
    });
  };
  answer("ENTER_UNIT", nullptr, "SIP3");
  ScriptDialog("OK_STOP", ButtonOk);  // there is none
  // The rejected name is offered again, and the pattern is found in spite of lower case.
  answer("ENTER_UNIT", "SIP3", "sip2");
  answer("ENTER_UCASE_STR", "R2", nullptr);
  answer("ENTER_UNIT", nullptr, "10k");
  Point(700, 700);
  answer("ENTER_UCASE_STR", "R4", "R3");
  ScriptDialog("OK_STOP", ButtonOk);  // it is taken
  // The question mark is replaced by the next free number, which gives X1.
  answer("ENTER_UCASE_STR", "R3", "X?");
  answer("ENTER_UNIT", "10k", nullptr);
  Point(1100, 700);
  ScriptDialog("ENTER_UCASE_STR", ButtonCancel);
  RunCommand(243, 0);
  std::string found;
  ForEachComponent([&](const Component* part) {
    found += GetComponentDesignatorText(part) + ' ' + GetComponentPattern(part) + ' ' + GetStringText(part->Comment) +
             ' ' + std::to_string(part->X / Mil(1)) + '\n';
  });
  // Newest first. The pattern was asked for once and serves both parts.
  EXPECT_EQ(found, "X1 SIP2 10k 1100\nR2 SIP2 10k 700\nR3 SIP4  300\nR1 SIP4  300\n");
  OpenLibraries.clear();
}

}  // namespace
}  // namespace kdx
