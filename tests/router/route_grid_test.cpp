// route_grid_test.cpp: lines and cells of the route grid.
#include "router/route_grid.h"

#include <gtest/gtest.h>

#include "boarddb/settings.h"
#include "support/boards.h"

namespace kdx {

// Checks how lengths are rounded to the lines of the route grid, which are counted from the board
// origin, and how cell numbers turn into lengths and back.
TEST(RouteGrid, LinesAboveBelowAndNearest) {
  const TestBoard board;
  GetRouterSettings().RouteGrid = Mil(10);
  // The upright lines now lie at -7, 3, 13, 23 and 33 mil. 28 is halfway and goes down to 23.
  SetOrigin(Mil(3), 0);
  struct Case {
    double value, up, down, nearest;
  };
  for (const Case& c : {Case{23, 23, 23, 23}, Case{24, 33, 23, 23}, Case{28, 33, 23, 23}, Case{29, 33, 23, 33},
                        Case{-4, 3, -7, -7}, Case{-7, -7, -7, -7}}) {
    EXPECT_EQ(SnapUpToRouteGrid(Mil(c.value), GetOriginX()), Mil(c.up)) << c.value;
    EXPECT_EQ(SnapDownToRouteGrid(Mil(c.value), GetOriginX()), Mil(c.down)) << c.value;
    EXPECT_EQ(SnapXToRouteGrid(Mil(c.value)), Mil(c.nearest)) << c.value;
  }
  EXPECT_EQ(SnapYToRouteGrid(Mil(24)), Mil(20));
}

TEST(RouteGrid, CellsOfAGridThatIsNoWholeNumber) {
  const TestBoard board;
  GetRouterSettings().RouteGrid = 83'333.33;
  for (const int cell : {0, 1, 12, 1000}) {
    const Length place = CellToBoard(cell);
    EXPECT_EQ(BoardToCell(place), cell);
    // 40,000 is just less than half a step, 41,666, so it still falls back to the same line.
    EXPECT_EQ(SnapToRouteGrid(place + 40'000), place);
    EXPECT_TRUE(IsOnRouteGrid(place));
    EXPECT_FALSE(IsOnRouteGrid(place + 1000));
  }
}

}  // namespace kdx
