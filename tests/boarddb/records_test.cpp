// records_test.cpp: what the accessors make of the fields: sizes on layers, pairs, angles, limits of texts.
#include <gtest/gtest.h>

#include <cmath>
#include <tuple>

#include "boarddb/arc.h"
#include "boarddb/copies.h"
#include "boarddb/flags.h"
#include "boarddb/text_string.h"
#include "boarddb/transform.h"
#include "support/boards.h"

namespace kdx {

// Checks what the accessors work out from the raw fields of pads, vias, arcs, fills and texts.
// Most tests fill in a record that is on no board, call a setter or normalizer and compare the
// result with worked values. Tables hold the cases where layer, plane code or angle decides. The
// fill and error mark tests need a board, since they turn a part or walk over marked records.
// PrintTo stands outside the unnamed namespace, beside WorldPoint, so that GoogleTest finds it and
// can print points that differ.
void PrintTo(const WorldPoint& point, std::ostream* out) { *out << '(' << point.X << ", " << point.Y << ')'; }

namespace {

// Top, middle and bottom differ in size, so an answer shows which of them was used.
Pad ThroughPad() {
  Pad pad;
  pad.Layer = MultiLayer;
  pad.TopSizeX = pad.TopSizeY = Mil(60);
  pad.MidSizeX = pad.MidSizeY = Mil(50);
  pad.BottomSizeX = pad.BottomSizeY = Mil(70);
  pad.MidShape = OctagonalShape;
  pad.HoleSize = Mil(30);
  pad.SolderMaskExpansion = Mil(4);
  return pad;
}

TEST(Pads, SizeAndShapeFollowTheLayer) {
  struct Case {
    int ownLayer, planeConnection, layer;
    double size;  // mils
    int shape;
  };
  // The columns are the pad's own layer, its plane code, the layer asked about, and the size and
  // shape expected there. On 21 a through pad measures 60 + 2 x 4 = 68, its top size with the mask
  // expansion on both sides, and a pad of layer 16 measures 70 + 2 x 4 = 78 on 22. Layer 27 gives
  // the hole, 30. Code 5 leaves nothing on layer 24, where code 4 gives a relief.
  const Case cases[] = {
      {34, 0, 1, 60, RoundShape},      {34, 0, 5, 50, OctagonalShape},  {34, 0, 16, 70, RoundShape},
      {34, 0, 17, 0, RoundShape},      {34, 0, 19, 0, RoundShape},      {34, 0, 21, 68, RoundShape},
      {34, 0, 27, 30, RoundShape},     {34, 0, 34, 50, OctagonalShape}, {34, 5, 24, 0, RoundShape},
      {34, 5, 23, 50, RoundShape},     {34, 5, 25, 50, RoundShape},     {34, 4, 24, 50, ReliefShape},
      {34, 4, 23, 50, RoundShape},     {34, 13, 23, 0, RoundShape},     {28, 0, 9, 50, OctagonalShape},
      {1, 0, 19, 60, RoundShape},      {1, 0, 16, 0, RoundShape},       {16, 0, 22, 78, RoundShape},
      {23, 0, 23, 70, OctagonalShape}, {30, 0, 30, 50, OctagonalShape}, {18, 0, 18, 70, RoundShape},
  };
  for (const Case& c : cases) {
    Pad pad = ThroughPad();
    pad.Layer = static_cast<std::int16_t>(c.ownLayer);
    pad.PlaneConnection = static_cast<std::uint8_t>(c.planeConnection);
    EXPECT_EQ(GetPadSizeXOnLayer(&pad, c.layer), Mil(c.size)) << c.ownLayer << " on " << c.layer;
    EXPECT_EQ(GetPadShapeOnLayer(&pad, c.layer), c.shape) << c.ownLayer << " on " << c.layer;
  }
  Pad pad = ThroughPad();
  EXPECT_EQ(GetPadMaxSizeX(&pad), Mil(70));
  // A hole wider than the copper sets the largest size.
  pad.HoleSize = Mil(90);
  EXPECT_EQ(GetPadMaxSizeX(&pad), Mil(90));
  pad.Layer = TopLayer;
  pad.HoleSize = 0;
  EXPECT_EQ(GetPadSizeXOnLayer(&pad, 24), 0);
}

TEST(Pads, CornersAndAxisTurnWithThePad) {
  Pad pad;
  pad.X = pad.Y = 1000;
  pad.TopSizeX = 80;
  pad.TopSizeY = 40;
  using Corners = std::array<WorldPoint, 4>;
  // The corners begin at the lower left and go up first: half of 80 by 40 around (1000, 1000)
  // gives (960, 980).
  EXPECT_EQ(GetPadCorners(&pad, 1), (Corners{{{960, 980}, {960, 1020}, {1040, 1020}, {1040, 980}}}));
  // The third argument widens the pad by 10 on every side, so the upper right corner moves from
  // (1040, 1020) to (1050, 1030).
  EXPECT_EQ(GetPadCorners(&pad, 1, 10)[2], (WorldPoint{1050, 1030}));
  SetPadRotation(&pad, 450);
  EXPECT_EQ(pad.Rotation, 90);
  // The order turns with the pad. The first corner, 40 left and 20 below the centre, is now 20
  // right and 40 below it.
  EXPECT_EQ(GetPadCorners(&pad, 1), (Corners{{{1020, 960}, {980, 960}, {980, 1040}, {1020, 1040}}}));
  // The axis ends lie half the length less half the width from the centre, 40 - 20 = 20, here
  // along Y.
  EXPECT_EQ(GetPadAxisY1(1, &pad), 980);
  EXPECT_EQ(GetPadAxisY2(1, &pad), 1020);
  EXPECT_EQ(GetPadAxisX1(1, &pad), 1000);
  SetPadRotation(&pad, 720);
  EXPECT_EQ(pad.Rotation, 0);
  std::swap(pad.TopSizeX, pad.TopSizeY);
  EXPECT_EQ(GetPadAxisY1(1, &pad), 1020);  // end 1 of an upright pad lies above
  EXPECT_EQ(GetPadCorners(&pad, 16, 0)[0], (WorldPoint{1000, 1000})) << "where it does not appear";
}

TEST(Pads, PlaneCodesFitTheLayer) {
  // Codes 1 to 12 go in threes. On a through pad the third of a group becomes the first, so 6
  // turns into 4; on a surface pad the first two become the third, so 4 and 5 turn into 6. 0 and
  // 13 stay.
  const int through[] = {0, 1, 2, 1, 4, 5, 4, 7, 8, 7, 10, 11, 10, 13};
  const int surface[] = {0, 3, 3, 3, 6, 6, 6, 9, 9, 9, 12, 12, 12, 13};
  for (int code = 0; code < 14; ++code) {
    EXPECT_EQ(NormalizePadPlaneCode(code, MultiLayer), through[code]);
    EXPECT_EQ(NormalizePadPlaneCode(code, TopLayer), surface[code]);
  }
}

TEST(Vias, LayersAndSizesFollowThePair) {
  Via via;
  via.Diameter = Mil(50);
  via.HoleSize = Mil(28);
  // The order of the two layers doesn't matter: 4 and 3 give pair 2. Layers that form no pair,
  // such as 2 and 3, give 0. Keep 5 and 6 last, because the checks below the loop rely on them.
  const int pairs[][3] = {{1, 2, 1}, {4, 3, 2}, {2, 3, 0}, {15, 16, 8}, {1, 16, 0}, {5, 6, 3}};
  for (const auto& [a, b, pair] : pairs) {
    SetViaLayerPair(&via, a, b);
    EXPECT_EQ(GetViaDrillPair(&via), pair) << a << " " << b;
  }
  EXPECT_EQ(GetViaFirstLayer(&via), 5);
  EXPECT_EQ(GetViaLastLayer(&via), 6);
  for (int layer = 1; layer <= layerCount; ++layer)
    EXPECT_EQ(IsViaOnPairLayer(&via, layer), layer == 5 || layer == 6 || layer == 34) << layer;
  // The via runs from 5 to 6, so it has no size on 1 or 21. On 24 it measures 48, the hole of 28
  // and 20 more.
  const std::pair<int, double> sizes[] = {{1, 0}, {5, 50}, {21, 0}, {24, 48}, {33, 28}, {34, 50}, {28, 0}};
  for (const auto& [layer, size] : sizes) EXPECT_EQ(GetViaSizeOnLayer(&via, layer), Mil(size)) << layer;
  MakeViaThroughHole(&via);
  EXPECT_FALSE(IsViaOnPairLayer(&via, 1));
  EXPECT_EQ(GetViaSizeOnLayer(&via, 21), Mil(54));
}

TEST(Arcs, AnglesEndInOneTurnWhateverTheyWere) {
  // 360 stays as it is instead of becoming 0, and 720 comes down to 360. For -1e9 the remainder is
  // -280, which makes 80. A stored value of -1 asks just for a result within one turn.
  const double cases[][2] = {{-90, 270}, {450, 90}, {360, 360}, {720, 360}, {1e300, -1}, {INFINITY, 0}, {-1e9, 80}};
  for (const auto& [given, stored] : cases) {
    Arc arc;
    arc.Radius = 100;
    arc.StartAngle = given;
    NormalizeArcAngles(&arc);
    if (stored >= 0) {
      EXPECT_EQ(arc.StartAngle, stored) << given;
    }
    EXPECT_TRUE(arc.StartAngle >= 0 && arc.StartAngle <= 360) << given;
  }
  Arc arc;
  arc.X = 1000;
  arc.Radius = 100;
  arc.StartAngle = 90;
  arc.EndAngle = 180;
  NormalizeArcAngles(&arc);
  // Normalizing also sets the end points: 90 degrees on a radius of 100 around (1000, 0) lies at
  // (1000, 100).
  EXPECT_EQ((WorldPoint{arc.StartX, arc.StartY}), (WorldPoint{1000, 100}));
  EXPECT_EQ((WorldPoint{arc.EndX, arc.EndY}), (WorldPoint{900, 0}));
}

// A fill has no angle.
TEST(Fills, SlantingTurnsOfAPartLeaveThemTheirSides) {
  const TestBoard board;
  // Answers the box of a fill after its part has moved and made the given turns. Each call places
  // a new part, so no result carries over.
  const auto turned = [](Real step, int steps) {
    Component* const part = PlaceComponent(Mil(1000), Mil(2000), 1);
    Fill image;
    image.Layer = TopLayer;
    std::tie(image.X1, image.Y1, image.X2, image.Y2) = std::tuple(Mil(1100), Mil(1980), Mil(1200), Mil(2020));
    Fill* const fill = NewFill(image);
    AddOwnedFill(fill, part);
    MoveComponentTo(part, Mil(2000), Mil(2000));
    for (int i = 0; i < steps; ++i) RotateComponentBy(part, step, part->X, part->Y, false);
    return WorldBox{fill->X1, fill->Y1, fill->X2, fill->Y2};
  };
  for (const auto& [step, steps] : {std::pair(45, 1), {30, 3}, {45, 2}, {45, 4}, {330, 9}, {60, 6}}) {
    // The yardstick is the nearest number of quarter turns. 45 x 1 is half a quarter and lround
    // takes it up to 1, and 330 x 9 makes 33.
    const WorldBox box = turned(step, steps), right = turned(90, static_cast<int>(std::lround(step * steps / 90.0)));
    EXPECT_EQ(box.X2 - box.X1, right.X2 - right.X1) << step << " x " << steps;
    EXPECT_EQ(box.Y2 - box.Y1, right.Y2 - right.Y1) << step << " x " << steps;
    if (step * steps % 90 == 0) {
      // Whole quarters must also end in the same place, apart from a few units that rounding adds
      // at each step.
      EXPECT_LT(std::abs(box.X1 - right.X1) + std::abs(box.Y1 - right.Y1), 10) << step << " x " << steps;
    }
  }
}

TEST(Records, TextsKeepTheirLimits) {
  Pad pad;
  SetPadName(&pad, "12345");
  EXPECT_EQ(pad.Name, "1234");
  SetPadName(&pad, "A中文");
  // Three characters are already too long here, so the limit does not count characters, yet the
  // cut falls between two of them.
  EXPECT_EQ(pad.Name, "A中");
  Component component;
  SetComponentPattern(&component, "PATTERN-OF-15-C");
  EXPECT_EQ(component.Pattern, "PATTERN-OF-1");
  TextString string;
  SetStringText(&string, std::string(255, 'x'));
  EXPECT_EQ(string.Text.size(), 254u);
}

TEST(Records, NothingHasItsOwnAnswers) {
  EXPECT_TRUE(IsUnlocked(nullptr));
  // Nothing is both locked and unlocked, so neither answer may be taken as the opposite of the
  // other.
  EXPECT_TRUE(IsLocked(nullptr));
  EXPECT_EQ(GetPadTopShape(nullptr), RoundShape);
  EXPECT_EQ(GetNetPlaneLayer(nullptr), 34);
  EXPECT_EQ(GetNetPriority(nullptr), 2);
  EXPECT_EQ(GetComponentDesignatorText(nullptr), "");
  EXPECT_FALSE(IsTrackHorizontal(nullptr));
  // Writing to nothing must simply have no effect.
  SetPadName(nullptr, "1");
  StorePrimitive<Track>(nullptr, Track());
}

TEST(Flags, AnErrorMarkClearedOffTheBoardIsGone) {
  TestBoard test;
  Track* track = PlaceTrack(0, 0, 9, 0);
  int marked = 0;
  const auto count = [&](PrimitiveHeader*) { ++marked; };
  SetPrimitiveErrorMark(track);
  ForEachPrimitiveInError(count);
  RemoveTrack(track);
  ClearPrimitiveErrorMark(track);
  AddTrack(track);
  // The second walk adds nothing to the 1 from the first, as the mark was cleared while the track
  // was off the board.
  ForEachPrimitiveInError(count);
  EXPECT_EQ(marked, 1);
}

TEST(Flags, SelectingClearsTheLowBitsOnly) {
  Pad pad;
  // The low four bits go and 0x0010 is set. In 0x8023 the bits 0x8000 and 0x0020 survive, which
  // makes 0x8030.
  const int words[][2] = {{0x000F, 0x0010}, {0x8023, 0x8030}};
  for (const auto& [before, after] : words) {
    pad.Status = before;
    SelectPrimitive(&pad);
    EXPECT_EQ(pad.Status, after);
  }
  ClearFlag(&pad, MarkedFlag);
  DeselectPrimitive(&pad);
  EXPECT_EQ(pad.Status, 0x8000);
}

}  // namespace
}  // namespace kdx
