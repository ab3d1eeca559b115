// clearance_check_test.cpp: error marks that come and go with the copper.
#include "netlist/clearance_check.h"

#include <gtest/gtest.h>

#include <bit>

#include "boarddb/flags.h"
#include "boarddb/recorders.h"
#include "boarddb/settings.h"
#include "clearance/sweeps.h"
#include "common/options.h"
#include "common/value_scope.h"
#include "files/text_board.h"
#include "netlist/netlist_start.h"
#include "platform/dialog.h"
#include "support/boards.h"
#include "support/files.h"

namespace kdx {
namespace {

// Live checking is on from the start, and an undo group is open, so a test can record changes at
// once and close the group with CompleteUndoGroup. Tests that switch the option by hand rely on
// TearDown to reset it.
struct ClearanceCheck : testing::Test {
  TestBoard board;
  const ValueScope<bool> live{Options->LiveClearanceCheck, true};
  ClearanceCheck() {
    InitNetlist();
    BeginUndoGroup("Test");
  }
  void TearDown() override { *Options = {}; }
  // Each on a net of its own.
  static Track* PlaceRow(int mils, int layer = TopLayer) {
    Track* track = PlaceTrack(Mil(100), Mil(mils), Mil(900), Mil(mils), layer);
    SetNet(track, PlaceNet("N" + std::to_string(mils), {}));
    return track;
  }
  // Counts in two ways, by the flag of each primitive and by the walk over those in error, and
  // fails if the two disagree. Tests that compare only the number thus also check that the two
  // stay in step.
  static int CountMarks() {
    int marks = 0, listed = 0;
    ForEachPrimitive([&](PrimitiveHeader* primitive) { marks += IsPrimitiveInError(primitive); });
    ForEachPrimitiveInError([&](PrimitiveHeader*) { ++listed; });
    EXPECT_EQ(listed, marks);
    return marks;
  }
};

TEST_F(ClearanceCheck, MarksBothAndClearsThemOnceTheyAreApart) {
  // The rows are 15 mils apart from centre to centre, so b is too near to both a and c. Checking b
  // alone has to mark its neighbours as well.
  Track *a = PlaceRow(100), *b = PlaceRow(115), *c = PlaceRow(130);
  // This lies at the place of b, but on the overlay; a mark left on it would spoil the counts of 0
  // below.
  PlaceRow(115, TopOverlayLayer);
  Options->LiveClearanceCheck = false;
  CheckClearance(b);
  EXPECT_EQ(CountMarks(), 0);
  Options->LiveClearanceCheck = true;
  CheckClearance(b);
  EXPECT_TRUE(IsPrimitiveInError(a) && IsPrimitiveInError(b) && IsPrimitiveInError(c));

  BeginUndoGroup("Delete");
  RemoveTrack(c);
  RecordDeleted(RecordKind::Track, c);
  // The new place comes before the old one in both pairs: x stays, y goes from 115 to 200. The
  // record is written first, while b still has its old shape.
  RecordMove(RecordKind::Track, b, b->X1, b->X1, Mil(200), Mil(115));
  SetShapeField(b, &Track::Y1, Mil(200));
  SetShapeField(b, &Track::Y2, Mil(200));
  ReaddTrack(b);
  // No check is called by hand here: closing the group is what clears the marks of a and b, and
  // Undo has to bring back those of all three.
  CompleteUndoGroup();
  EXPECT_EQ(CountMarks(), 0);
  Undo();
  EXPECT_TRUE(IsPrimitiveInError(a) && IsPrimitiveInError(b) && IsPrimitiveInError(c));
}

TEST_F(ClearanceCheck, WhatIsSelectedIsAnObstacleToo) {
  Track *a = PlaceRow(100), *b = PlaceRow(115);
  SelectPrimitive(a);
  CheckClearance(b);
  EXPECT_TRUE(IsPrimitiveInError(a) && IsPrimitiveInError(b));
}

TEST_F(ClearanceCheck, PadsInAPlaneOfAnotherNet) {
  Pad* pad = PlacePad(Mil(500), Mil(500));
  PlaceNet("A", {pad});
  Polygon* polygon = PlacePolygon({0, 0, Mil(900), Mil(900)}, FirstPlaneLayer);
  // Ties the pad to a plane by its code and checks it again, so one pad can run through the cases.
  // The region lies on the first plane, which concerns code 1 but not code 3.
  const auto marked = [&](int code) {
    SetPadPlaneConnection(pad, code);
    CheckClearance(pad);
    return IsPrimitiveInError(pad);
  };
  EXPECT_FALSE(marked(1)) << "a region without a net";
  SetNet(polygon, PlaceNet("GND", {}));
  EXPECT_TRUE(marked(1));
  EXPECT_FALSE(marked(3));
  SetNet(polygon, GetNet(pad));
  EXPECT_FALSE(marked(1));
}

TEST_F(ClearanceCheck, NetsThatMeetOnAPlaneAndPadsThatARegionCutsOff) {
  std::vector<Pad*> a, b;
  for (int i = 0; i < 5; ++i) (i < 3 ? a : b).push_back(PlacePad(Mil(200 + 300 * i), Mil(500)));
  Net* const net = PlaceNet("A", a);
  PlaceNet("B", b);
  // Reads the marks as a binary number, the pads of a first and then those of b: 0b10000 is a[0],
  // 0b00011 both pads of b. It tests what the live check left when the group closed, then expects
  // the same number from a check of the whole board, where CountMarks also shows that nothing else
  // is marked.
  const auto marksAre = [&](int expected) {
    CompleteUndoGroup();
    int marks = 0;
    for (const auto* pads : {&a, &b})
      for (const Pad* pad : *pads) marks = 2 * marks + IsPrimitiveInError(pad);
    EXPECT_EQ(marks, expected);
    BeginUndoGroup("Clearance Check");
    RunClearanceCheck();
    EXPECT_EQ(CountMarks(), std::popcount(unsigned(expected)));
    BeginUndoGroup("Next");
  };
  const auto tie = [](const std::vector<Pad*>& pads, int code) {
    for (Pad* pad : pads) {
      // The record takes the new code and then the old one, so it has to be made before the pad is
      // changed.
      RecordPlaneConnectionChange(RecordKind::Pad, pad, code, pad->PlaneConnection);
      SetPadPlaneConnection(pad, code);
    }
  };
  tie(a, 1);
  marksAre(0b00000);
  // Codes 1 and 2 both tie to the first plane, so A and B now meet there.
  tie(b, 2);
  marksAre(0b00011);  // the plane is there for A
  // Code 4 takes b[0] off that plane; b[1] stays on it and keeps its mark.
  tie({b[0]}, 4);
  marksAre(0b00001);
  tie(b, 0);
  marksAre(0b00000);
  // The region reaches from 100 to 300 and holds only a[0], at 200, which parts it from a[1] and
  // a[2].
  Polygon* const region = PlacePolygon({Mil(100), Mil(400), Mil(300), Mil(600)}, FirstPlaneLayer);
  RecordCreated(RecordKind::Polygon, region);
  marksAre(0b10000);
  // Copper from a[0] to a[1] replaces the lost way over the plane.
  Track* const way = PlaceTrack(Mil(200), Mil(500), Mil(500), Mil(500));
  SetNet(way, net);
  RecordCreated(RecordKind::Track, way);
  marksAre(0b00000);
}

TEST_F(ClearanceCheck, AHoleAcrossAnOutlineJoinsBothSidesOfAPlane) {
  Pad* const pad = PlacePad(Mil(500), Mil(500));
  PlaceNet("A", {pad});
  PlaceNet("B", {PlacePad(Mil(700), Mil(500))});
  ForEachPad([](Pad* each) { SetPadPlaneConnection(each, 2); });
  // Pad A is at 500 and pad B, at 700, is inside the region. With its edge at 511 the hole of A
  // stays outside; at 509 it reaches across and touches both sides. Only A is marked then.
  for (const auto& [edge, isMet] : {std::pair(511, false), {509, true}}) {
    Polygon* const region = PlacePolygon({Mil(edge), 0, Mil(900), Mil(900)}, FirstPlaneLayer);
    RunClearanceCheck();
    EXPECT_EQ(IsPrimitiveInError(pad), isMet) << edge;
    EXPECT_EQ(CountMarks(), isMet);
    RemovePolygon(region);
  }
}

TEST_F(ClearanceCheck, PadsMayLieOnTheKeepOutLayerAndTextsIgnoreThemselves) {
  Pad* pad = PlacePad(Mil(500), Mil(500));
  PlaceNet("A", {pad});
  Track* border = PlaceTrack(Mil(100), Mil(500), Mil(900), Mil(500), KeepOutLayer);
  TextString* string = PlaceString(Mil(2000), Mil(2000), "TOP", TopLayer);
  CheckClearance(pad);
  CheckClearance(border);
  CheckClearance(string);
  EXPECT_EQ(CountMarks(), 0);
  // This row runs along the border and through the pad, so one check of it has to mark all three.
  Track* track = PlaceRow(500);
  CheckClearance(track);
  EXPECT_TRUE(IsPrimitiveInError(border) && IsPrimitiveInError(track) && IsPrimitiveInError(pad));
}

TEST_F(ClearanceCheck, APadOnTheKeepOutLayerMarksTheTracksAroundIt) {
  Track* track = PlaceRow(500);
  CheckClearance(PlacePad(Mil(500), Mil(500), nullptr, KeepOutLayer));
  EXPECT_TRUE(IsPrimitiveInError(track));
}

TEST_F(ClearanceCheck, TextsAndCopperSeeEachOther) {
  TextString* string = PlaceString(Mil(200), Mil(90), "TOP", MultiLayer);
  Track* track = PlaceTrack(Mil(100), Mil(100), Mil(900), Mil(100));  // without a net, as texts are
  for (const bool textFirst : {true, false}) {
    if (textFirst) CheckClearance(string);
    CheckClearance(track);
    if (!textFirst) CheckClearance(string);
    EXPECT_TRUE(IsPrimitiveInError(track) && IsPrimitiveInError(string)) << textFirst;
  }
}

TEST_F(ClearanceCheck, WhatDoesNotLieOnCopperHasNoMark) {
  Component* component = NameComponent(PlaceComponent(Mil(500), Mil(500), 0), "R1", TopLayer);
  Track *a = PlaceRow(605), *b = PlaceRow(625);
  RunClearanceCheck();
  EXPECT_TRUE(IsPrimitiveInError(component->Designator) && IsPrimitiveInError(a) && IsPrimitiveInError(b));
  HideDesignator(component);
  // The track is off the board while its layer changes and is put back with the new one.
  RemoveTrack(b);
  SetPrimitiveLayer(b, TopOverlayLayer);
  ReaddTrack(b);
  // Row a is not checked itself: its mark has to go because its neighbours changed. The casts give
  // both list elements one type.
  for (PrimitiveHeader* changed : {(PrimitiveHeader*)component->Designator, (PrimitiveHeader*)b})
    CheckClearance(changed);
  EXPECT_EQ(CountMarks(), 0);
  RunClearanceCheck();
  EXPECT_EQ(CountMarks(), 0);
}

TEST_F(ClearanceCheck, WholeBoard) {
  Options->LiveClearanceCheck = false;
  Track *a = PlaceRow(100), *b = PlaceRow(115), *alone = PlaceRow(900);
  Component* component = PlaceComponent(Mil(500), Mil(130), 1);
  SetPrimitiveErrorMark(alone);
  SelectPrimitive(a);
  ScriptDialog("OK_STOP", ButtonOk);
  // The check is stopped from the start, so the old mark on a row that is near nothing has to
  // stay.
  OperationAborted = true;
  RunClearanceCheck();
  OperationAborted = false;
  EXPECT_TRUE(IsPrimitiveInError(alone)) << "it was not tested";
  RunClearanceCheck();
  EXPECT_TRUE(IsPrimitiveInError(a) && IsPrimitiveInError(b) && IsPrimitiveInError(component->Pads));
  EXPECT_FALSE(IsPrimitiveInError(alone));
  EXPECT_FALSE(Options->LiveClearanceCheck);
  EXPECT_TRUE(IsLayerVisible(37));
  ClearBoardModified();
  RunClearanceCheck();  // finds the same
  EXPECT_FALSE(IsBoardModified());
  // The second run changed nothing, so this one Undo takes back the first and returns the single
  // mark set by hand.
  Undo();
  EXPECT_EQ(CountMarks(), 1) << "that of before";
  EXPECT_TRUE(IsPrimitiveInError(alone));
  ClearBoardModified();
  ClearDrcErrorMarks();
  EXPECT_EQ(CountMarks(), 0);
  EXPECT_TRUE(IsBoardModified());
}

TEST_F(ClearanceCheck, ABoardIsCheckedWhereAllOfItIs) {
  const auto change = [](int mils) {
    BeginUndoGroup("Place");
    RecordCreated(RecordKind::Track, PlaceRow(mils));
    CompleteUndoGroup();
    return IsBoardChecked();
  };
  NoteBoardChecked(true);
  EXPECT_TRUE(change(100));
  Options->LiveClearanceCheck = false;
  EXPECT_FALSE(change(110));
  Options->LiveClearanceCheck = true;
  // Row 110 was placed while live checking was off. Looking at row 500 alone cannot make up for
  // that; only a check of the whole board can.
  EXPECT_FALSE(change(500)) << "nobody has looked at the others";
  RunClearanceCheck();
  CompleteUndoGroup();
  EXPECT_TRUE(IsBoardChecked());
  EXPECT_EQ(CountMarks(), 2);
  for (const bool isDone : {false, true}) {
    isDone ? Redo() : Undo();
    // The step just replayed has moved to the other stack: after Undo it is among the redo groups,
    // after Redo among the undo groups.
    CheckReplayedStep(isDone ? GetUndoGroups() : GetRedoGroups());
    EXPECT_EQ(IsBoardChecked(), isDone) << "the marks have gone with it";
  }
}

// Places are whole units, and a text file cuts them to tens.
TEST_F(ClearanceCheck, DistancesInMillimetresSurviveRounding) {
  const char* const fileName = "metric.pcb";
  Net* nets[2];
  for (const int i : {0, 1}) nets[i] = PlaceNet(i ? "B" : "A", {PlacePad(Mil(5000), Mil(100 + 200 * i))});
  GetDesignRuleSettings().TrackClearance = MmToUnits(0.075);
  double y = 0;
  for (const double width : {0.1, 0.65})
    for (int i = 0; i < 60; ++i) {
      // Tracks of one width are 0.15 mm apart from edge to edge, twice the clearance of 0.075, as
      // either side brings its own. The gap is thus just enough, and one badly rounded unit would
      // show as an error.
      y += width + 0.15;
      SetNet(PlaceTrack(MmToUnits(1), MmToUnits(y), MmToUnits(20), MmToUnits(y), TopLayer, MmToUnits(width)),
             nets[i % 2]);
    }
  RunClearanceCheck();
  EXPECT_EQ(CountMarks(), 0);
  ASSERT_TRUE(WriteTextBoardFile(TestPath(fileName)));
  ClearBoard(CurrentBoard);
  ASSERT_TRUE(ReadTextBoardFile(TestPath(fileName)).Read);
  RunClearanceCheck();
  EXPECT_EQ(CountMarks(), 0);
  // Twice 0.0751 is 0.1502, more than the gap of 0.15, so all 2 × 60 tracks are marked.
  GetDesignRuleSettings().TrackClearance = MmToUnits(0.0751);
  RunClearanceCheck();
  EXPECT_EQ(CountMarks(), 120);
}

TEST_F(ClearanceCheck, TheExampleKeepsItsRules) {
  ASSERT_TRUE(ReadTextBoardFile(examplePath).Read);
  RunClearanceCheck();
  EXPECT_EQ(CountMarks(), 0);
}

}  // namespace
}  // namespace kdx
