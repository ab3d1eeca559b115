// create_component_test.cpp: a new component at the cursor, placed or withdrawn.
#include "edit/create_component.h"

#include "boarddb/undo.h"
#include "support/editing.h"

namespace kdx {
namespace {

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
  EXPECT_EQ(Options->DragTracksMode, DragTracksUnderneath);
  Undo();
  EXPECT_FALSE(CurrentBoard->Components);
}

}  // namespace
}  // namespace kdx
