// component_grid_test.cpp: moving the components onto their grid.
#include "placer/commands/component_grid.h"

#include <gtest/gtest.h>

#include "boarddb/undo.h"
#include "platform/dialog.h"
#include "support/boards.h"

namespace kdx {
namespace {

// Moves a free and a locked component onto a grid counted from the origin, once refused and once
// confirmed, then undoes it. The second round of the loop also proves that the refusal changed
// nothing.
TEST(ComponentGrid, UnlockedComponentsMoveOntoItAndBack) {
  TestBoard board;
  SetOrigin(Mil(3), 0);
  Component* const free = PlaceComponent(Mil(101), Mil(198), 2);
  Component* const locked = PlaceComponent(Mil(301), Mil(198), 2);
  LockPrimitive(locked);
  SetComponentGrid(Mil(1));  // too fine: 5 mil instead
  for (const int answer : {ButtonNo, ButtonYes}) {
    EXPECT_EQ(free->X, Mil(101));
    ScriptDialog("YES_NO", [answer](Dialog& dialog) {
      EXPECT_TRUE(dialog.GetText(101).starts_with("Move 1 component?")) << dialog.GetText(101);
      dialog.Click(answer);
    });
    MoveComponentsToGridCommand();
  }
  EXPECT_EQ(GetComponentGrid(), Mil(5));
  // From the origin at 3 mil the part is 98 mil away; the nearest multiple of 5 is 100, which
  // gives 103.
  EXPECT_EQ(free->X, Mil(103));
  EXPECT_EQ(free->Y, Mil(200));
  EXPECT_EQ(FirstComponentPad(free)->Y, Mil(200));
  EXPECT_EQ(locked->X, Mil(301));
  Undo();
  EXPECT_EQ(free->X, Mil(101));
  EXPECT_EQ(FirstComponentPad(free)->Y, Mil(198));
}

}  // namespace
}  // namespace kdx
