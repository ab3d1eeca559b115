// clearance_search_test.cpp: what is too near, with and without a spatial index.
#include "clearance/clearance_search.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <limits>
#include <random>

#include "boarddb/extents.h"
#include "boarddb/flags.h"
#include "boarddb/settings.h"
#include "clearance/sweeps.h"
#include "clearance/touch_search.h"
#include "common/value_scope.h"
#include "support/boards.h"

namespace kdx {
namespace {

// Fills in the whole pad before adding it, so that it enters the board with its final shape and
// needs no ShapeChanged. The size and shape are the same on top, middle and bottom; tests that
// want them to differ change the pad afterwards.
Pad* PlaceSizedPad(Length x, Length y, Length sizeX, Length sizeY, int shape, Real rotation, int layer = TopLayer) {
  Pad image;
  image.X = x;
  image.Y = y;
  image.TopSizeX = image.MidSizeX = image.BottomSizeX = sizeX;
  image.TopSizeY = image.MidSizeY = image.BottomSizeY = sizeY;
  image.TopShape = image.MidShape = image.BottomShape = static_cast<std::int16_t>(shape);
  image.Rotation = rotation;
  image.Layer = static_cast<std::int16_t>(layer);
  return NewPadAndAdd(image);
}

// Nothing belongs to a net here, and all of it counts.
constexpr ClearanceModes allCounts{.ExemptOnlyWithNet = true};

// Gathers all violations and sorts them by address, so that two lists can be compared whatever
// order the search went in. An obstacle reported twice would stay in twice and make the comparison
// fail. The except argument keeps a primitive from colliding with itself.
HitList Violations(const ClearanceShape& shape, const PrimitiveHeader* except = nullptr,
                   const ClearanceModes& modes = allCounts) {
  HitList found;
  ForEachClearanceViolation(shape, modes, except, [&](PrimitiveHeader* primitive) { found.push_back(primitive); });
  std::sort(found.begin(), found.end());
  return found;
}

// Builds the primitive's shape anew for each layer it spans, since a pad may be wider on one layer
// than on another, and returns the first obstacle met. Null means that it is clear on all its
// layers.
PrimitiveHeader* Violates(const PrimitiveHeader* primitive) {
  const LayerSpan layers = GetShapeLayers(primitive);
  for (int layer = layers.First; layer <= layers.Last; ++layer)
    if (PrimitiveHeader* const obstacle =
            FindClearanceViolation(BuildShape(primitive, layer, LoadRuleClearances()), allCounts, primitive))
      return obstacle;
  return nullptr;
}

struct ClearanceSearch : testing::Test {
  TestBoard board;
};

TEST_F(ClearanceSearch, ClearancesOfBothAddUp) {
  // The rules are 5 mil each, less 7 units for what rounding takes away.
  const auto apart = [](auto place) {
    Length near = 0, far = Mil(100);
    // Halves the interval while near is a gap that is too small and far one that is wide enough.
    // It ends when they are one unit apart, so near is the largest gap that still violates. The
    // start at 0 is taken as too small without a test.
    while (far - near > 1) {
      const Length gap = near + (far - near) / 2;
      const auto [a, b] = place(gap);
      (Violates(a) ? near : far) = gap;
      // It must not matter which of the two is the one searched from.
      EXPECT_EQ(!Violates(a), !Violates(b)) << gap;
      // Both have to go before the next gap is tried, or they would be obstacles to the next pair.
      for (PrimitiveHeader* each : {a, b}) RemoveRecord(each);
    }
    return near;
  };
  using Pair = std::pair<PrimitiveHeader*, PrimitiveHeader*>;
  const Length at = Mil(1000), expected = Mil(10) - 14;
  EXPECT_EQ(apart([&](Length gap) -> Pair {
              return {PlaceTrack(at, at, at + Mil(99), at),
                      PlaceTrack(at, at + Mil(10) + gap, at + Mil(50), at + Mil(10) + gap)};
            }),
            expected);
  for (const Real rotation : {0.0, 90.0}) {
    // Offsets of 3/5 and 4/5 of the gap put the corners a whole gap apart: 100 units give 60 and
    // 80, and the distance is 100. The gap is divided by 5 first, so it only acts in steps of 5
    // units, and both sides are compared in such steps.
    EXPECT_EQ(apart([&](Length gap) -> Pair {  // corner to corner, along the diagonal 3 : 4
                return {PlaceSizedPad(at, at, Mil(60), Mil(60), RectangularShape, rotation),
                        PlaceSizedPad(at + Mil(60) + gap / 5 * 3, at + Mil(60) + gap / 5 * 4, Mil(60), Mil(60),
                                      RectangularShape, rotation)};
              }) / 5,
              expected / 5)
        << rotation;
  }
  // A square of 60 mil turned by 45 degrees reaches half its diagonal to each side; two halves
  // make 60 * 1.414214 = 84.852814 mil. That is rounded to whole units, hence the tolerance of 1.
  EXPECT_NEAR(apart([&](Length gap) -> Pair {  // both turned: their corners face each other
                return {PlaceSizedPad(at, at, Mil(60), Mil(60), RectangularShape, 45),
                        PlaceSizedPad(at + Mil(84.852814) + gap, at, Mil(60), Mil(60), RectangularShape, 45)};
              }),
              expected, 1);
  // An octagon 60 mil across its flats measures 60 / cos(22.5) = 64.943532 mil from corner to
  // opposite corner, and the turn by 22.5 degrees points those corners at each other.
  EXPECT_NEAR(apart([&](Length gap) -> Pair {  // octagons, corner to corner, too
                return {PlaceSizedPad(at, at, Mil(60), Mil(60), OctagonalShape, 22.5),
                        PlaceSizedPad(at + Mil(64.943532) + gap, at, Mil(60), Mil(60), OctagonalShape, 22.5)};
              }),
              expected, 1);
  // The arc's centre is 200 mil below, so its end at 90 degrees lies at (at, at). From there it is
  // 5 mil for half the arc's width, then the gap, then 42.426407 mil for half the diagonal of the
  // pad.
  EXPECT_NEAR(apart([&](Length gap) -> Pair {  // an arc that ends beside a turned pad
                return {PlaceArc(at, at - Mil(200), Mil(200), 90, 180, Mil(10)),
                        PlaceSizedPad(at + Mil(5) + Mil(42.426407) + gap, at, Mil(60), Mil(60), RectangularShape, 45)};
              }),
              expected, 1);
}

TEST_F(ClearanceSearch, EachKindKeepsItsOwnDistance) {
  const Length from = Mil(1030);  // 25 mil above the track
  Track* const track = PlaceTrack(Mil(500), Mil(1000), Mil(2000), Mil(1000));
  // Each obstacle is placed so that its lower edge lies at the same height: the arc, for one, has
  // its centre 55 mil up and reaches down 50 mil of radius and 5 mil of half width.
  const std::pair<std::int32_t DesignRuleSettings::*, PrimitiveHeader*> cases[] = {
      {&DesignRuleSettings::ArcClearance, PlaceArc(Mil(600), from + Mil(55), Mil(50), 0, 360, Mil(10))},
      {&DesignRuleSettings::FillClearance, PlaceFill({Mil(800), from, Mil(900), from + Mil(50)})},
      {&DesignRuleSettings::PadClearance, PlacePad(Mil(1100), from + Mil(30))},
      {&DesignRuleSettings::TextClearance, PlaceString(Mil(1300), from, "T", TopLayer)},
      {&DesignRuleSettings::ViaClearance, PlaceVia(Mil(1600), from + Mil(25))},
  };
  EXPECT_FALSE(Violates(track));
  for (const auto& [clearance, obstacle] : cases) {
    // With one clearance raised, 30 + 5 mil are more than the 25 mil there are, while the other
    // kinds still need just 10. So the obstacle found must be the one whose setting was raised.
    // The scope restores the value before the next case.
    const ValueScope wide(GetDesignRuleSettings().*clearance, Mil(30));
    EXPECT_EQ(Violates(track), obstacle) << int(obstacle->Kind);
  }
}

TEST_F(ClearanceSearch, TheDrillCountsWhereItIsWiderThanTheCopper) {
  const Length at = Mil(1000);
  Via* const via = PlaceVia(at, at, Mil(30));
  Track* const track = PlaceTrack(at - Mil(99), at + Mil(50), at + Mil(99), at + Mil(50));
  EXPECT_FALSE(Violates(track));
  // The track's near edge is 45 mil from the centre of the via. Copper of radius 15 leaves 30 mil,
  // which is enough; a hole of radius 40 leaves 5, which is not.
  SetViaHoleSize(via, Mil(80));
  EXPECT_EQ(Violates(track), via);
  EXPECT_EQ(Violates(via), track);
}

TEST_F(ClearanceSearch, APadIsAsWideAsOnEachLayer) {
  Pad* const pad = PlacePad(Mil(1000), Mil(1000));
  pad->BottomSizeX = Mil(200);
  // The size was written straight into the field of a pad already on the board, so the change has
  // to be announced before anything searches for it.
  ShapeChanged(pad);
  // The near edge of both tracks is at 1085 mil. On top the pad ends at 1030, but on the bottom,
  // being 200 mil wide, it reaches 1100 and runs into the track there.
  Track* const above = PlaceTrack(Mil(1090), 0, Mil(1090), Mil(2000), TopLayer);
  Track* const below = PlaceTrack(Mil(1090), 0, Mil(1090), Mil(2000), BottomLayer);
  EXPECT_FALSE(Violates(above));
  EXPECT_EQ(Violates(below), pad);
  EXPECT_EQ(Violates(pad), below);
}

TEST_F(ClearanceSearch, AHoleGoesThroughAllLayersAndJoinsNone) {
  for (const int layer : {int{TopLayer}, int{FirstMechanicalLayer}}) {
    // The place depends on the layer, which keeps the second round away from the tracks of the
    // first.
    Pad* pad = PlacePad(Mil(100 * layer), Mil(500), nullptr, layer);
    // The edges of the two tracks come to 26 and 24 mil from the centre of the pad, just outside
    // and just inside what the hole keeps free. Neither is on the pad's own layer, so only the
    // hole can be in their way.
    Track* far = PlaceTrack(pad->X + Mil(31), 0, pad->X + Mil(31), Mil(900), BottomLayer);
    Track* near = PlaceTrack(pad->X - Mil(29), 0, pad->X - Mil(29), Mil(900), 5);
    Track* through = PlaceTrack(pad->X, 0, pad->X, Mil(900), BottomLayer);
    EXPECT_EQ(Violates(far), nullptr);
    EXPECT_EQ(Violates(near), pad);
    EXPECT_EQ(Violates(through), pad);
    EXPECT_EQ(TouchSearchFromPad(pad, {.FollowContacts = true}).size(), 1u) << "itself";
    EXPECT_EQ(TouchSearchShape(BuildTrackShape(near), {.FollowContacts = true}).size(), 1u);
    // The touch searches leave what they found selected, and selected primitives are exempt from
    // the clearance search below.
    DeselectAll();
    HitList drilled;
    // A pad takes up several shapes, which are searched one by one with their hits put together. A
    // track reported for more than one of them would be in the list more than once.
    ForEachTakenShape(pad, LoadRuleClearances(), [&](const ClearanceShape& shape) {
      for (PrimitiveHeader* obstacle : Violations(shape, pad)) drilled.push_back(obstacle);
    });
    EXPECT_EQ(std::ranges::count(drilled, near) + std::ranges::count(drilled, through), 2);
    EXPECT_EQ(std::ranges::count(drilled, far), 0);
  }
}

TEST_F(ClearanceSearch, OnePieceInsideAnother) {
  // The outlines of pad and via are more than 100 mil apart, as the via lies wholly within the
  // pad. Measuring from edge to edge would find nothing; being inside has to count as touching,
  // from either side.
  Pad* pad = PlaceSizedPad(Mil(1000), Mil(1000), Mil(400), Mil(300), RectangularShape, 45);
  Via* via = PlaceVia(Mil(1000), Mil(1010), Mil(20));
  EXPECT_EQ(Violates(pad), via);
  EXPECT_EQ(Violates(via), pad);
  RemoveVia(via);
  EXPECT_FALSE(Violates(pad));
}

TEST_F(ClearanceSearch, WhatIsExempt) {
  Pad* pad = PlacePad(Mil(1000), Mil(1000));
  Net* net = PlaceNet("A", {pad, PlacePad(Mil(2000), Mil(1000))});
  Track* track = PlaceTrack(Mil(1000), Mil(1000), Mil(1500), Mil(1000));
  Pad* surface = PlaceSizedPad(Mil(1200), Mil(1000), Mil(50), Mil(50), RoundShape, 0);
  Track* keepOut = PlaceTrack(Mil(1100), Mil(900), Mil(1100), Mil(1100), KeepOutLayer);
  // This track and the next cross the searched one as well, but on other layers, so they must not
  // turn up in any of the lists below.
  PlaceTrack(Mil(1100), Mil(900), Mil(1100), Mil(1100), TopOverlayLayer);
  PlaceTrack(Mil(1100), Mil(900), Mil(1100), Mil(1100), 2);
  ClearanceModes modes = allCounts;
  const auto found = [&] { return Violations(BuildTrackShape(track, LoadRuleClearances()), track, modes); };
  const auto sorted = [](HitList list) {
    std::sort(list.begin(), list.end());
    return list;
  };
  EXPECT_EQ(found(), sorted({pad, surface, keepOut}));
  // Now having no net equals the current net, which is null: surface is passed over, while pad
  // belongs to a net and still collides.
  modes.ExemptOnlyWithNet = false;
  EXPECT_EQ(found(), sorted({pad, keepOut}))
      << "but for outlines, what has no net is exempt while there is no current one";
  // With a current net it is the other way round: pad shares it and is exempt, surface has none
  // and collides.
  modes.Net = net;
  EXPECT_EQ(found(), sorted({surface, keepOut}));
  SetNet(surface, net);
  EXPECT_EQ(found(), sorted({keepOut}));
  // Sharing the net no longer helps surface, which lies on one layer only; pad stays exempt.
  modes.SingleLayerPadsCollide = true;
  EXPECT_EQ(found(), sorted({surface, keepOut}));
  modes.SingleLayerPadsCollide = false;
  modes.IgnoreKeepOut = true;
  EXPECT_TRUE(found().empty());
  modes.IgnoreKeepOut = false;
  // Keep-outs count again here, so it is the selection alone that takes this one off the list. It
  // stays selected to the end of the test.
  SelectPrimitive(keepOut);
  EXPECT_TRUE(found().empty());
  SetPrimitiveTag(surface, 7);
  // With a tag given, the tag decides in place of the net: surface carries 7 and is exempt, and
  // pad collides although it belongs to the current net.
  modes.Tag = 7;
  EXPECT_EQ(found(), sorted({pad}));
  // Neither the tag of surface nor the common net exempts anything under -1, so both pads are
  // found.
  modes.Tag = -1;
  EXPECT_EQ(found(), sorted({pad, surface}));
}

TEST_F(ClearanceSearch, ATraceBeforeChangesNothing) {
  Track* track = PlaceTrack(Mil(100), Mil(100), Mil(500), Mil(100));
  PlaceTrack(Mil(100), Mil(119), Mil(500), Mil(119));
  EXPECT_TRUE(Violates(track));
  // The probe selects the track it finds. Once that is deselected, the search must find the same
  // violation as before, with no other trace of the probe in its way.
  EXPECT_EQ(ProbePoint(Mil(300), Mil(100), TopLayer, {}), HitList{track});
  DeselectPrimitive(track);
  EXPECT_TRUE(FindClearanceViolation(BuildTrackShape(track, LoadRuleClearances()), allCounts, track));
}

// Some of everything, thick enough to meet.
void PlaceAnything(std::mt19937& random, int count) {
  const auto length = [&](int low, int high) { return Mil(std::uniform_int_distribution(low, high)(random)); };
  // A value listed twice is drawn twice as often, as layer 1 is here, which makes more of the
  // pieces meet.
  const auto oneOf = [&](std::initializer_list<int> values) { return values.begin()[random() % values.size()]; };
  Component* component = PlaceComponent(Mil(2000), Mil(2000), 3);
  for (int i = 0; i < count; ++i) {
    const Length x = length(0, 4000), y = length(0, 4000);
    const int layer = oneOf({1, 1, 2, 16, 17, 28, 34});
    // About one in four gets an owner, but only pads and arcs make use of it.
    Component* owner = random() % 4 ? nullptr : component;
    switch (random() % 6) {
      case 0: PlaceTrack(x, y, x + length(-500, 500), y + length(-500, 500), layer, length(1, 60)); break;
      case 1: PlaceVia(x, y, length(10, 300))->DrillPair = static_cast<std::uint8_t>(oneOf({0, 0, 1, 8})); break;
      case 2: {
        Pad* pad =
            PlaceSizedPad(x, y, length(10, 200), length(10, 200), oneOf({1, 2, 3, 6}), oneOf({0, 90, 30, 45}), layer);
        if (random() % 3 == 0) pad->BottomSizeX = length(10, 400);
        // A record belongs either to the board or to a component, so it is taken out of the board
        // before the component gets it.
        if (owner) RemovePad(pad), AddOwnedPad(pad, owner);
        break;
      }
      case 3: PlaceFill({x, y, x + length(-300, 300), y + length(-300, 300)}, layer); break;
      case 4: {
        Arc* arc = PlaceArc(x, y, length(10, 300), oneOf({0, 45, 200}), oneOf({360, 90, 180}), length(1, 30), layer);
        if (owner) RemoveArc(arc), AddOwnedArc(arc, owner);
        break;
      }
      default: PlaceString(x, y, "R1", layer);
    }
  }
}

TEST_F(ClearanceSearch, FindsWhatOneByOneIsFound) {
  std::mt19937 random(11);
  PlaceAnything(random, 600);
  std::vector<PrimitiveHeader*> all;
  ForEachPrimitive([&](PrimitiveHeader* primitive) { all.push_back(primitive); });
  const RuleClearances clearances = LoadRuleClearances();
  int hits = 0;
  for (PrimitiveHeader* primitive : all) {
    ClearanceShape shape = BuildShape(primitive, GetShapeLayers(primitive).First, clearances);
    // Some shapes are searched on all layers at once, which few of the primitives would ask for by
    // themselves.
    if (random() % 5 == 0) shape.Layer = MultiLayer;
    const HitList found = Violations(shape, primitive);
    // Against every primitive on copper, one by one.
    HitList expected;
    // The slow way needs no index: each primitive is tested exactly against the shape, after the
    // same choice of layers that the search has to make.
    for (PrimitiveHeader* other : all) {
      // A via is taken as lying on layer 1, so that it passes as copper whatever its own layer
      // field holds.
      const int layer = other->Kind == RecordKind::Via ? 1 : other->Layer;
      const bool onCopper = IsSignalLayer(layer) || layer == KeepOutLayer || layer == MultiLayer;
      const bool proxy = other->Kind == RecordKind::Pad && static_cast<Pad*>(other)->TopShape == ProxyShape;
      // A shape on a layer without copper must find nothing at all.
      const bool searched = IsSignalLayer(shape.Layer) || shape.Layer == KeepOutLayer || shape.Layer == MultiLayer;
      if (other != primitive && onCopper && !proxy && searched && PrimitiveTouchesShape(other, shape, clearances))
        expected.push_back(other);
    }
    std::sort(expected.begin(), expected.end());
    ASSERT_EQ(found, expected);
    hits += static_cast<int>(found.size());
  }
  // Two empty lists are equal too, so a minimum of hits makes sure that the comparisons had
  // something to compare.
  EXPECT_GT(hits, 1000);
}

// A search passes over whole squares of its own net, such as lie amid a pour.
TEST_F(ClearanceSearch, OnlyTheOwnNetIsPassedOver) {
  std::mt19937 random(13);
  PlaceAnything(random, 600);
  Net *const own = PlaceNet("A", {}), *const other = PlaceNet("B", {});
  HitList all;
  ForEachPrimitive([&](PrimitiveHeader* primitive) { all.push_back(primitive); });
  // With everything on one net, whole squares can be passed over from the start.
  for (PrimitiveHeader* primitive : all) SetNet(primitive, own);
  int hits = 0;
  for (PrimitiveHeader* primitive : all) {
    // Each round takes one primitive off the net and puts another back while searches go on. What
    // is known of a square must follow these changes, or an obstacle amid its own net would be
    // missed.
    SetNet(all[random() % all.size()], random() % 2 ? other : nullptr);
    SetNet(all[random() % all.size()], own);
    const ClearanceShape shape = BuildShape(primitive, GetShapeLayers(primitive).First, LoadRuleClearances());
    HitList expected = Violations(shape, primitive);
    // Starts from the search that exempts nothing and takes out what the net should exempt. Texts
    // stay in even on their own net, and so does an outline against copper or copper against an
    // outline.
    std::erase_if(expected, [&](const PrimitiveHeader* near) {
      const bool isLikewiseOutline = (near->Layer == KeepOutLayer) == (shape.Layer == KeepOutLayer);
      return near->Kind != RecordKind::String && near->Net == own && isLikewiseOutline;
    });
    ASSERT_EQ(Violations(shape, primitive, {.Net = own, .ExemptOnlyWithNet = true}), expected);
    hits += static_cast<int>(expected.size());
  }
  EXPECT_GT(hits, 100);
}

TEST_F(ClearanceSearch, WhereANetHasRoomNothingIsTooNear) {
  std::mt19937 random(14);
  PlaceAnything(random, 60);
  const ClearanceModes modes{.Net = PlaceNet("A", {}), .SelectedCollide = true};
  ForEachPrimitive([&](PrimitiveHeader* primitive) {
    // About two thirds join the net, leaving the rest as obstacles for it.
    if (random() % 3) SetNet(primitive, const_cast<Net*>(modes.Net));
  });
  RoomAroundNets room;
  int roomy = 0;
  for (int i = 0; i < 5000; ++i) {
    const auto place = [&] { return Mil(int(random() % 4000)); };
    const Length x = place(), y = place(), width = place() / 10, height = place() / 10;
    const ClearanceShape shape = CapsuleShape(x, y, x + width, y + height, Mil(10), 1 + int(random() % 2));
    // The quick answer binds in one direction only: room means that no violation may be found,
    // while no room just means that the full search is needed. Such shapes prove nothing and are
    // skipped.
    if (!room.HasRoom(shape, modes)) continue;
    ASSERT_EQ(Violations(shape, nullptr, modes), HitList()) << x << ' ' << y;
    ++roomy;
  }
  // If HasRoom refused nearly everything, the loop would pass without testing it; more than 100
  // shapes must get through.
  EXPECT_GT(roomy, 100);
}

TEST_F(ClearanceSearch, AmongPiecesOfARunsOwnOnlyTheseAreFound) {
  std::mt19937 random(12);
  PlaceAnything(random, 600);
  HitList all, pieces;
  ForEachPrimitive([&](PrimitiveHeader* primitive) { all.push_back(primitive); });
  std::ranges::copy_if(all, std::back_inserter(pieces), [&](auto*) { return random() % 2 == 0; });
  // The index holds only about half of the primitives, though all of them are on the board. A
  // search that turned to the board instead would bring up the others.
  const SpatialIndex index(pieces, TopLayer);
  int hits = 0;
  for (const PrimitiveHeader* primitive : all) {
    const ClearanceShape shape = BuildShape(primitive, TopLayer);
    HitList found = QueryIndexWithShape(shape, false, 0, &index), expected;
    for (HitList* list : {&found, &expected}) {
      // The expected list is filled in its own turn of the loop, so that both lists then go
      // through the same filter and sorting.
      if (list == &expected)
        std::ranges::copy_if(pieces, std::back_inserter(expected), [](const PrimitiveHeader* piece) {
          return piece->Layer == TopLayer || piece->Kind == RecordKind::Via;
        });
      // The query may bring up pieces that are near but don't touch, so the exact test is applied
      // before comparing.
      std::erase_if(*list, [&](const PrimitiveHeader* piece) { return !PrimitiveTouchesShape(piece, shape); });
      std::ranges::sort(*list);
    }
    ASSERT_EQ(found, expected);
    hits += static_cast<int>(found.size());
  }
  EXPECT_GT(hits, 100);
  // Null stands for the index of the board and finds something; an index without pieces, as below,
  // is a valid one that finds nothing.
  EXPECT_TRUE(QueryIndexWithShape(BuildShape(all[0], TopLayer), false, 0, nullptr).size() > 0);
  const SpatialIndex none({}, TopLayer);
  EXPECT_TRUE(QueryIndexWithShape(BuildShape(all[0], TopLayer), false, 0, &none).empty());
}

TEST_F(ClearanceSearch, BearsRecordsWithAnyValues) {
  std::mt19937 random(3);
  constexpr Length low = std::numeric_limits<Length>::min(), high = std::numeric_limits<Length>::max();
  const auto any = [&] {
    // The 7 must match the length of the list, here and for the angles below. The extremes are
    // there to overflow sums and differences, the NaN and the infinity to upset comparisons.
    return std::initializer_list<Length>{0, -1, 1, 50000, maxCoordinate, low, high}.begin()[random() % 7];
  };
  const auto angle = [&] {
    return std::initializer_list<Real>{0, 45, 360, 1e300, -1e9, std::nan(""), HUGE_VAL}.begin()[random() % 7];
  };
  for (int i = 0; i < 300; ++i) {
    // The remainder keeps its sign, so layers below zero occur besides 0 and those up to 39.
    PlaceTrack(any(), any(), any(), any(), any() % 40, any());
    PlaceVia(any(), any(), any());
    PlaceSizedPad(any(), any(), any(), any(), any() % 9, angle(), any() % 40);
    PlaceArc(any(), any(), any(), angle(), angle(), any());
    PlaceFill({any(), any(), any(), any()});
  }
  // The rules get the two extremes as well, so adding the clearances of both sides works with the
  // largest numbers there are.
  GetDesignRuleSettings().TrackClearance = low;
  GetDesignRuleSettings().PadClearance = high;
  HitList all;
  ForEachPrimitive([&](PrimitiveHeader* primitive) { all.push_back(primitive); });
  const SpatialIndex index(all, TopLayer);
  // The results are not looked at: with such values there is no right answer to compare, and the
  // test is that each search returns.
  for (PrimitiveHeader* primitive : all) {
    Violates(primitive);
    QueryIndexWithShape(BuildShape(primitive, TopLayer), true, high, &index);
  }
  ProbePoint(any(), any(), MultiLayer, {.FollowContacts = true});
  // Both 0 and 50000 are among the values drawn, so many records meet at this point and there are
  // contacts to follow.
  ProbePoint(50000, 50000, MultiLayer, {.FollowContacts = true});
}

}  // namespace
}  // namespace kdx
