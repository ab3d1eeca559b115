// teardrops_test.cpp: the fans of tracks at pads and vias, and that they keep their distance.
#include <gtest/gtest.h>

#include "boarddb/flags.h"
#include "clearance/record_shapes.h"
#include "support/editing.h"

namespace kdx {
namespace {

struct Teardrops : Editing {
  Pad* pad = nullptr;
  Track* track = nullptr;

  void SetUp() override {
    Editing::SetUp();
    pad = PlacePad(Mil(500), Mil(500));  // 60 mil
    track = PlaceTrack(Mil(500), Mil(500), Mil(900), Mil(500), TopLayer, Mil(10));
    SelectPrimitive(pad);
    RefreshCommand();
  }
  static int Add() {
    int count = 0;
    ForEachTrack([&](Track* t) { count += t->Teardrop; });
    return count;
  }
  // How far the fans reach to the right.
  static int Tip() {
    Length tip = 0;
    ForEachTrack([&](Track* t) {
      if (t->Teardrop) tip = std::max({tip, t->X1, t->X2});
    });
    return tip / Mil(1);
  }
};

TEST_F(Teardrops, AFanLeadsToATipOnTheTrackAndGoesAgain) {
  PlaceTrack(Mil(500), Mil(500), Mil(500), Mil(540), BottomLayer);  // shorter than its fan
  RunOneAct(4, 0);
  EXPECT_EQ(Tip(), 560);
  EXPECT_EQ(Add(), 8);  // radii 25 and 15 on both layers, without the middle ones
  ForEachTrack([&](Track* t) {
    EXPECT_TRUE(!t->Teardrop || (!t->UserPlaced && t->Width == Mil(10) && std::max(t->Y1, t->Y2) <= Mil(540)));
  });
  EXPECT_FALSE(IsPrimitiveSelected(pad));

  SelectPrimitive(pad);
  RunOneAct(4, 0);
  EXPECT_EQ(Add(), 8) << "none at the fans, and none on those that are there";
  RefreshCommand();
  SelectPrimitive(pad);
  RefreshCommand();
  RunOneAct(261, 0);
  EXPECT_EQ(Add(), 0);
  EXPECT_TRUE(IsLinked(track));
}

TEST_F(Teardrops, ALargePadIsJoinedWithoutGaps) {
  SetShapeField(pad, &Pad::TopSizeX, Mil(200));
  SetShapeField(pad, &Pad::TopSizeY, Mil(200));
  RunOneAct(4, 0);
  for (int y = 500; y < 512; ++y) {  // just beyond the pad
    bool isCovered = false;
    ForEachTrackOnLayer([&](Track* t) { isCovered |= PointInShape(BuildTrackShape(t), Mil(602), Mil(y)); }, TopLayer);
    EXPECT_TRUE(isCovered) << y;
  }
}

TEST_F(Teardrops, NothingIsTouchedThatWasNotTouchedBefore) {
  // The longest fan would come too near to this one.
  Track* const other = PlaceTrack(Mil(560), Mil(521), Mil(900), Mil(521), TopLayer, Mil(10));
  SetNet(other, NewNetAndAdd());
  SetNet(track, PlaceNet("CLOCK", {pad}));
  RunOneAct(4, 0);
  EXPECT_EQ(Tip(), 550);
  const RuleClearances clearances = LoadRuleClearances();
  ForEachTrack([&](Track* t) {
    EXPECT_FALSE(t->Teardrop && ShapesOverlap(BuildTrackShape(t, clearances), BuildTrackShape(other, clearances)));
  });
}

TEST_F(Teardrops, AViaGetsThemWhereTracksRunThroughIt) {
  DeselectPrimitive(pad);
  Via* const via = PlaceVia(Mil(700), Mil(500));
  SelectPrimitive(via);
  PlaceTrack(Mil(600), Mil(510), Mil(900), Mil(510), 5, Mil(10));  // off centre
  RefreshCommand();
  RunOneAct(4, 0);
  EXPECT_EQ(Add(), 8);
  EXPECT_EQ(Tip(), 755);
}

}  // namespace
}  // namespace kdx
