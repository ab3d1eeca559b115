// component_building_test.cpp: components made from patterns, and where their texts come to stand.
#include "files/component_building.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "boarddb/pool.h"
#include "boarddb/undo.h"
#include "platform/dialog.h"
#include "support/boards.h"

namespace kdx {
namespace {

// Two pads, 600 by 60 mil over all.
PatternLists TwoPads() {
  PatternLists lists;
  // The centres are 540 mil apart and half a pad of 30 mil sticks out at either end, which gives
  // the 600 mil.
  for (const Length x : {0, Mil(540)}) {
    Pad image;
    image.X = x;
    image.TopSizeX = image.TopSizeY = image.MidSizeX = image.MidSizeY = image.BottomSizeX = image.BottomSizeY = Mil(60);
    NewPadPush(image, lists.Pads);
  }
  return lists;
}

struct ComponentBuilding : testing::Test {
  TestBoard board;
  // Options is shared by all tests, so a text default changed in one of them would otherwise move
  // the texts in the next.
  void TearDown() override { *Options = {}; }
};

TEST_F(ComponentBuilding, AComponentOwnsItsPatternAndIsOneStepOfTheHistory) {
  BeginUndoGroup("Place Component");
  PartShelf shelf;
  // The name has 14 characters. The component keeps the first 12 of them, while
  // LastComponentPattern remembers it whole.
  Component* component = BuildComponent("A-PATTERN-NAME", "R1", "10k", TwoPads(), shelf);
  ASSERT_TRUE(component);
  EXPECT_EQ(component->Pattern, "A-PATTERN-NA");
  EXPECT_EQ(GetComponentLayer(component), TopLayer);
  for (const Pad* pad = component->Pads; pad; pad = NextPad(pad)) EXPECT_EQ(pad->Owner, component);
  EXPECT_TRUE(component->PrimitivesLocked);
  EXPECT_EQ(component->Designator->Owner, component);
  EXPECT_EQ(LastComponentPattern, "A-PATTERN-NAME");
  // The comment of the last part is offered again for the same pattern; a name that nothing was
  // built from gets an empty one.
  EXPECT_EQ(CommentToOffer("A-PATTERN-NAME"), "10k");
  EXPECT_EQ(CommentToOffer("HOLE"), "");
  EXPECT_TRUE(board.board->Modified);
  // One Undo has to do, because BeginUndoGroup opened a single step before the component was
  // built.
  Undo();
  EXPECT_FALSE(IsLinked(component));
}

TEST_F(ComponentBuilding, NewPartsStandBesideTheBoardAndEachOther) {
  SetSnapGrid(Mil(25));
  // The only thing on the board ends at 2000 mil to the right, so each new part has to lie wholly
  // beyond that X.
  PlaceTrack(Mil(1000), Mil(16000), Mil(2000), Mil(16000));
  std::vector<WorldBox> taken;
  // The second run starts with a fresh shelf but the same board, so it must keep clear of the 500
  // parts of the first run without having their places on its shelf. The list of taken boxes
  // therefore outlives both runs.
  for (int run = 0; run < 2; ++run) {
    PartShelf shelf;
    for (int i = 0; i < 500; ++i) {
      const Component* const part = BuildComponent("DIP2", "R" + std::to_string(i), "10k", TwoPads(), shelf);
      const WorldBox box = UnionBox(GetOwnBox(part), GetOwnBox(part->Designator));
      EXPECT_TRUE(std::ranges::none_of(taken, [&](const WorldBox& other) { return BoxesOverlap(box, other); }));
      EXPECT_GT(box.X1, Mil(2000));
      EXPECT_EQ(part->X % Mil(25), 0);
      taken.push_back(box);
    }
  }
}

TEST_F(ComponentBuilding, WithoutMemoryNothingIsAddedAndThePatternStays) {
  PatternLists lists = TwoPads();
  PartShelf shelf;
  ScriptDialog("OK_STOP", ButtonOk);
  // With room for 0, 1 or 2 records the build breaks off at a different point each time, and one
  // scripted answer has to do for all three failures.
  for (int records = 0; records < 3; ++records) {
    LimitRecordMemory(records);
    // std::move only offers the lists. BuildComponent may take them over once it succeeds, so
    // after a failure both pads must still be here, without an owner, and serve for the next
    // round.
    EXPECT_FALSE(BuildComponent("DIP2", "U1", "", std::move(lists), shelf));
    LimitRecordMemory(-1);
    EXPECT_EQ(CountList(lists.Pads), 2);
    EXPECT_EQ(lists.Pads->Owner, nullptr);
    EXPECT_FALSE(CurrentBoard->Components);
  }
  TakeOutOfMemory();
}

TEST_F(ComponentBuilding, TextsStandAroundTheBoxOnBothSides) {
  // The box is 600 by 400 mil with its centre at (1300, 1200), and the expected places below are
  // worked out from these numbers.
  const WorldBox box{Mil(1000), Mil(1000), Mil(1600), Mil(1400)};
  for (const int side : {TopLayer, BottomLayer})
    for (const bool vertical : {false, true})
      for (int horizontal = AlignCentre; horizontal <= AlignRight; ++horizontal)
        for (int upright = AlignMiddle; upright <= AlignBottom; ++upright) {
          SCOPED_TRACE(testing::Message() << side << vertical << horizontal << upright);
          ComponentTextDefaults defaults{upright, horizontal, Mil(60), vertical, side == BottomLayer, true, 1};
          TextString text;
          text.Text = "HHH";
          PlaceTextAroundBox(side, defaults, text, box);
          ComputeStringBox(text);
          EXPECT_EQ(text.Layer, side == BottomLayer ? BottomLayer : TopOverlayLayer);
          EXPECT_EQ(text.Mirrored, side == BottomLayer);
          // The half width of its lines lies beyond the position of a text.
          const Length slack = Mil(11);
          // Vertical text stands beside the box with a gap of 20 mil, so when aligned left it
          // begins at 980 mil less its own width. Horizontal text stands above or below and is
          // flush with the edge at 1000 mil instead.
          const auto left = vertical ? Mil(1000 - 20) - (text.BoxX2 - text.BoxX1) : Mil(1000);
          const auto right = vertical ? Mil(1600 + 20) + (text.BoxX2 - text.BoxX1) : Mil(1600);
          // Here the directions change roles: horizontal text keeps the 20 mil gap and its top
          // lies at 1420 mil plus its height, while vertical text ends flush with the top of the
          // box at 1400 mil.
          const auto above = vertical ? Mil(1400) : Mil(1400 + 20) + (text.BoxY2 - text.BoxY1);
          const auto below = vertical ? Mil(1000) : Mil(1000 - 20) - (text.BoxY2 - text.BoxY1);
          if (horizontal == AlignLeft) {
            EXPECT_NEAR(text.BoxX1, left, slack);
          }
          if (horizontal == AlignRight) {
            EXPECT_NEAR(text.BoxX2, right, slack);
          }
          if (horizontal == AlignCentre) {
            // Each edge is halved before adding, which keeps the sum small and loses a unit or so,
            // far less than the slack.
            EXPECT_NEAR(text.BoxX1 / 2 + text.BoxX2 / 2, Mil(1300), slack);
          }
          if (upright == AlignTop) {
            EXPECT_NEAR(text.BoxY2, above, slack);
          }
          if (upright == AlignBottom) {
            EXPECT_NEAR(text.BoxY1, below, slack);
          }
          if (upright == AlignMiddle) {
            EXPECT_NEAR(text.BoxY1 / 2 + text.BoxY2 / 2, Mil(1200), slack);
          }
        }
}

TEST_F(ComponentBuilding, TheDesignatorGivesWayToTheComment) {
  PartShelf shelf;
  Component* component = BuildComponent("DIP2", "R1", "10k", TwoPads(), shelf);
  // Both texts stand above the part: the comment next to it, the designator on top of the comment.
  EXPECT_GT(component->Designator->BoxY1, component->Comment->BoxY2);
  EXPECT_GT(component->Comment->BoxY1, component->BoxY2);
  // At the right end the designator no longer stands over the comment, so it may come down until
  // the two share a height.
  Options->DesignatorTextDefaults.HorizontalAlign = AlignRight;
  PositionComponentTexts(component);
  EXPECT_LT(component->Designator->BoxY1, component->Comment->BoxY2) << "beside it there is room";
}

}  // namespace
}  // namespace kdx
