// dimensions_test.cpp: what dimensions and coordinate markers leave on the board.
#include <gtest/gtest.h>

#include "support/editing.h"

namespace kdx {
namespace {

// Runs commands 7 and 230 on given points and checks the texts and copper tracks that they leave.
// Measure gives two points, runs the dimension command and returns what Label finds. Label keeps
// the last string it meets, so a test takes one dimension back before it measures the next.
struct Dimensions : Editing {
  static TextString* Label() {
    TextString* found = nullptr;
    ForEachString([&](TextString* string) { found = string; });
    return found;
  }
  TextString* Measure(int x1, int y1, int x2, int y2) {
    Point(x1, y1);
    Point(x2, y2);
    RunOneAct(7, 1);
    return Label();
  }
};

TEST_F(Dimensions, TheTextStandsInTheLineWhereThereIsRoom) {
  Options->CurrentStringHeight = Mil(60);
  const TextString* text = Measure(200, 200, 1200, 200);
  EXPECT_EQ(text->Text, "1000mil");
  EXPECT_TRUE(text->BoxX1 > Mil(200) && text->BoxX2 < Mil(1200));
  std::vector<std::string> copper = Copper();
  EXPECT_EQ(copper.size(), 8u);
  EXPECT_EQ(std::count(copper.begin(), copper.end(), "track 1 200,150 200,250"), 1);
  EXPECT_EQ(std::count(copper.begin(), copper.end(), "track 1 1200,150 1200,250"), 1);
  Undo();

  text = Measure(200, 1000, 200, 200);  // downwards
  EXPECT_EQ(text->Rotation, 270);
  Undo();
  text = Measure(200, 200, 500, 600);
  // The line goes 300 mil across and 400 up, so its length is 500, and the text turns by atan(400
  // / 300) = 53.13 degrees, kept as 53.
  EXPECT_EQ(text->Text, "500mil");
  EXPECT_EQ(text->Rotation, 53);
  Undo();

  text = Measure(600, 200, 700, 200);  // the line goes on outside, and the text comes under it
  EXPECT_LT(text->BoxY2, Mil(150)) << "the marks at the ends reach down to there";
  copper = Copper();
  EXPECT_EQ(std::count(copper.begin(), copper.end(), "track 1 450,200 600,200"), 1);
  EXPECT_EQ(std::count(copper.begin(), copper.end(), "track 1 700,200 850,200"), 1);
  Undo();

  Point(200, 200);
  RunOneAct(7, 2);
  EXPECT_EQ(Label(), nullptr);
}

TEST_F(Dimensions, ACoordinateIsSeenFromTheRelativeOrigin) {
  SetOriginX(Mil(100));
  RefreshCommand();
  Point(500, 300);
  RunOneAct(230, 1);
  // Only the X origin is set, so 100 comes off 500 while Y is still read as 300.
  EXPECT_EQ(Label()->Text, "400mil,300mil");
  EXPECT_EQ(Copper(), (std::vector<std::string>{"track 1 450,300 550,300", "track 1 500,250 500,350"}));
}

}  // namespace
}  // namespace kdx
