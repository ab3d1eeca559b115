// copper_test.cpp: whatever lies in its way, poured copper keeps the clearances and leads to a pad of its net.
#include <gtest/gtest.h>

#include <random>

#include "boarddb/copies.h"
#include "boarddb/flags.h"
#include "boarddb/polygon.h"
#include "boarddb/settings.h"
#include "clearance/record_shapes.h"
#include "clearance/sweeps.h"
#include "clearance/touch_search.h"
#include "errors.h"
#include "files/board_files.h"
#include "files/text_board.h"
#include "netlist/clearance_check.h"
#include "pour/pour.h"
#include "pour/vertices.h"
#include "support/boards.h"
#include "support/files.h"

namespace kdx {
namespace {

int CountPieces(const Polygon* polygon) {
  int pieces = 0;
  const auto count = [&](const auto* copper) { pieces += copper->Polygon == polygon; };
  ForEachTrack(count);
  ForEachArc(count);
  ForEachFill(count);
  return pieces;
}

// Pieces that no pad of the net reaches.
int CountLoosePieces(const Polygon* polygon) {
  DeselectAll();
  ForEachPrimitiveOfNet(polygon->Net, [](PrimitiveHeader* primitive) {
    if (primitive->Kind == RecordKind::Pad) TouchSearchFromPad(static_cast<Pad*>(primitive), {});
  });
  int loose = 0;
  const auto count = [&](const auto* copper) { loose += copper->Polygon == polygon && !IsPrimitiveSelected(copper); };
  ForEachTrack(count);
  ForEachArc(count);
  ForEachFill(count);
  DeselectAll();
  return loose;
}

Pad* PlaceTurnedPad(Length x, Length y, Length sizeX, Length sizeY, int shape, Real rotation) {
  Pad* pad = PlacePad(x, y, nullptr, MultiLayer);
  Pad image = *pad;
  image.TopSizeX = image.MidSizeX = image.BottomSizeX = sizeX;
  image.TopSizeY = image.MidSizeY = image.BottomSizeY = sizeY;
  image.TopShape = image.MidShape = image.BottomShape = static_cast<std::int16_t>(shape);
  image.Rotation = rotation;
  StorePrimitive(pad, image);
  return pad;
}

Polygon* PlaceGround(Net* net, int layer = TopLayer) {
  Polygon* polygon = PlacePolygon({Mil(1000), Mil(1000), Mil(2000), Mil(1800)}, layer, true);
  SetNet(polygon, net);
  polygon->RemoveDeadCopper = polygon->PourOverSameNet = true;
  return polygon;
}

TEST(PouredCopper, TurnedPadsHaveFourSpokesToTheirRings) {
  TestBoard board;
  std::vector<Pad*> pads;
  for (const Real rotation : {0, 45, 90})
    pads.push_back(PlaceTurnedPad(Mil(1200) + Mil(5) * Length(rotation), Mil(1400), Mil(120), Mil(50), RectangularShape,
                                  rotation));
  Polygon* ground = PlaceGround(PlaceNet("GND", pads));
  ASSERT_TRUE(PourPolygon(ground));
  for (const Pad* pad : pads) {
    int spokes = 0;
    ForEachTrack([&](const Track* track) {
      const bool begins = track->X1 == pad->X && track->Y1 == pad->Y, ends = track->X2 == pad->X && track->Y2 == pad->Y;
      spokes += begins || ends;
    });
    EXPECT_EQ(spokes, 4) << pad->Rotation;
  }
  EXPECT_EQ(CountErrors(), 0);
  EXPECT_EQ(CountLoosePieces(ground), 0);
}

TEST(PouredCopper, KeepsOffTheHoleOfAPadOnAnotherLayer) {
  TestBoard board;
  Pad *own = PlacePad(Mil(1300), Mil(1400), nullptr, TopLayer),
      *other = PlacePad(Mil(1700), Mil(1400), nullptr, TopLayer);
  PlaceNet("A", {other});
  Polygon* ground = PlaceGround(PlaceNet("GND", {own, PlacePad(Mil(1500), Mil(1400))}), BottomLayer);
  ASSERT_TRUE(PourPolygon(ground));
  EXPECT_EQ(CountErrors(), 0);
  for (const Pad* pad : {own, other})
    ForEachTrack([&](const Track* track) {
      EXPECT_FALSE(PrimitiveTouchesShape(track, CircleShape(pad->X, pad->Y, pad->HoleSize / 2, BottomLayer)));
    });
}

TEST(PouredCopper, OnAPlaneLayerOnlyTheOutlinePartsTheCopper) {
  TestBoard board;
  Polygon* split = PlaceGround(PlaceNet("GND", {PlacePad(Mil(1400), Mil(1400))}), FirstPlaneLayer);
  split->HorizontalHatch = split->VerticalHatch = false;
  ASSERT_TRUE(PourPolygon(split));
  EXPECT_EQ(CountPieces(split), 4);
}

TEST(PouredCopper, ACopperlessIslandGoesUnlessItIsWanted) {
  TestBoard board;
  Net* net = PlaceNet("GND", {PlacePad(Mil(1200), Mil(1400))});
  PlaceTrack(Mil(1600), Mil(900), Mil(1600), Mil(1900), TopLayer, Mil(30));
  Polygon* ground = PlaceGround(net);
  ASSERT_TRUE(PourPolygon(ground));
  const auto rightmost = [] {
    Length right = 0;
    ForEachTrack([&](Track* track) {
      if (track->Polygon) right = std::max(right, track->X2);
    });
    return right;
  };
  EXPECT_LT(rightmost(), Mil(1600));
  Polygon* whole = PlaceGround(net, BottomLayer);
  whole->RemoveDeadCopper = false;
  PlaceTrack(Mil(1600), Mil(900), Mil(1600), Mil(1900), BottomLayer, Mil(30));
  ASSERT_TRUE(PourPolygon(whole));
  EXPECT_EQ(rightmost(), Mil(2000));
}

TEST(PouredCopper, AnOutlineIsClosedAlsoWhereItsLastCornerIsMissing) {
  TestBoard board;
  Polygon* ground = PlaceGround(PlaceNet("GND", {PlacePad(Mil(1400), Mil(1400))}));
  ASSERT_TRUE(PourPolygon(ground));
  const int pieces = CountPieces(ground);
  RemovePolygonWithCopper(ground);
  ground = PlaceGround(FirstNet());
  --ground->LastVertex;
  ASSERT_TRUE(PourPolygon(ground));
  EXPECT_EQ(CountPieces(ground), pieces);
}

TEST(PouredCopper, ViasJoinThePadsOfTheOtherSide) {
  TestBoard board;
  Net* net = PlaceNet("GND", {PlacePad(Mil(1200), Mil(1400), nullptr, TopLayer)});
  SetNet(PlaceTrack(Mil(1200), Mil(1400), Mil(1300), Mil(1400), TopLayer), net);
  SetNet(PlaceVia(Mil(1300), Mil(1400), Mil(50)), net);
  SetNet(PlaceVia(Mil(1700), Mil(1400), Mil(50)), net);  // leads nowhere
  PlaceTrack(Mil(1500), Mil(900), Mil(1500), Mil(1900), BottomLayer, Mil(30));
  Polygon* ground = PlaceGround(net, BottomLayer);
  ASSERT_TRUE(PourPolygon(ground));
  EXPECT_GT(CountPieces(ground), 20);
  EXPECT_EQ(CountLoosePieces(ground), 0);
}

TEST(PouredCopper, ARoundCornerAtTheRightIsNotDrawnAroundTheOtherSide) {
  TestBoard board;
  Polygon* const polygon = PlacePolygon({Mil(1000), Mil(1000), Mil(2000), Mil(2000)}, TopLayer, true);
  const WorldPoint corners[] = {
      {Mil(1500), Mil(1000)}, {Mil(2000), Mil(1500)}, {Mil(1500), Mil(2000)}, {Mil(1000), Mil(1500)}};
  for (int i = 0; i <= 4; ++i) polygon->Vertices[i] = corners[i % 4];
  ASSERT_TRUE(RoundCorner(*polygon, 1));
  ASSERT_TRUE(PourPolygon(polygon));
  int arcs = 0;
  ForEachArc([&](const Arc* arc) {
    ++arcs;
    EXPECT_NEAR(std::fmod(arc->EndAngle - arc->StartAngle + 360, 360), 90, 1);
  });
  EXPECT_EQ(arcs, 1);
}

struct CrowdedBoard : testing::TestWithParam<int> {
  std::mt19937 random{unsigned(GetParam())};
  int Below(int limit) { return int(random() % unsigned(limit)); }
  Length Place(int low, int high) { return Mil(low) + Below((high - low) * 10'000); }
  Length X() { return Place(1000, 2000); }
  Length Y() { return Place(1000, 1800); }
};

TEST_P(CrowdedBoard, PouringAddsNoErrorAndNoLoosePiece) {
  TestBoard board;
  DesignRuleSettings& rules = GetDesignRuleSettings();
  for (Length* rule : {&rules.ArcClearance, &rules.FillClearance, &rules.PadClearance, &rules.TrackClearance,
                       &rules.TextClearance, &rules.ViaClearance})
    *rule = Below(4) ? Place(2, 12) : 0;
  std::vector<Pad*> pads;
  for (int i = 0; i < 12; ++i)
    pads.push_back(PlaceTurnedPad(X(), Y(), Place(20, 120), Below(3) ? Place(20, 120) : Mil(62), 1 + Below(3),
                                  Below(2) ? 45 * Below(8) : Below(360)));
  Net* ground = PlaceNet("GND", {pads.begin(), pads.begin() + 5});
  for (int i = 0; i < 6; ++i) PlaceVia(X(), Y(), Place(5, 60));
  for (int i = 0; i < 8; ++i) {
    Track* track = PlaceTrack(X(), Y(), X(), Y(), TopLayer, Place(4, 40));
    if (i == 0) SetNet(track, ground);
  }
  for (int i = 0; i < 4; ++i)
    PlaceArc(X(), Y(), Place(5, 200), Below(360), Below(2) ? Below(360) : 360, Place(4, 30), TopLayer);
  PlaceString(X(), Y(), "KDX", TopLayer, 45 * Below(8));
  const Length x = X(), y = Y();
  PlaceFill({x, y, x + Place(5, 100), y + Place(5, 100)});
  Polygon* polygon = PlaceGround(ground);
  polygon->SurroundWithOctagons = Below(2);
  polygon->HatchAsFills = Below(2);
  polygon->HorizontalHatch = Below(4);
  polygon->VerticalHatch = Below(4);
  polygon->PourOverSameNet = Below(2);
  polygon->Grid = Place(8, 60);
  polygon->TrackWidth = Place(4, 20);
  if (Below(3) == 0) polygon->Grid = polygon->TrackWidth = 98425;  // 0.25 mm
  const WorldPoint corners[] = {{X(), Mil(1000)}, {Mil(2000), Y()}, {X(), Mil(1800)}, {Mil(1000), Y()}};
  if (Below(2))
    for (int i = 0; i <= 4; ++i) polygon->Vertices[i] = corners[i % 4];
  for (int arcs = Below(3); arcs > 0; --arcs) RoundCorner(*polygon, Below(polygon->LastVertex));

  const int before = CountErrors();
  ASSERT_TRUE(PourPolygon(polygon));
  EXPECT_EQ(CountErrors(), before);
  EXPECT_EQ(CountLoosePieces(polygon), 0);

  // Text files round lengths and angles: nothing comes too near by that, and nothing vanishes.
  const std::string file = TestPath("poured.pcb");
  ASSERT_TRUE(WriteTextBoardFile(file));
  TestBoard again;
  ASSERT_NE(LoadBoardFile(file), LoadFailed);
  ForEachFill([](Fill* fill) { EXPECT_TRUE(fill->X1 < fill->X2 && fill->Y1 < fill->Y2); });
  EXPECT_EQ(CountErrors(), before);
}

INSTANTIATE_TEST_SUITE_P(Seeds, CrowdedBoard, testing::Range(1, 25));

}  // namespace
}  // namespace kdx
