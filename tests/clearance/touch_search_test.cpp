// touch_search_test.cpp: which copper a search reaches.
#include "clearance/touch_search.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "boarddb/flags.h"
#include "boarddb/undo.h"
#include "clearance/planes.h"
#include "clearance/sweeps.h"
#include "support/boards.h"

namespace kdx {
namespace {

// Lays tracks, vias, pads and polygons on a fresh board for each test, then compares what
// ProbePoint or TouchSearchFromPad reaches with the pointers kept from the placing. A search
// leaves the copper it found selected, and selected copper is not entered again, so searches over
// the same copper need a deselect between them. Contacts are followed unless a test changes modes.
// Later tests ask the plane and outline queries directly and check how selecting works with undo,
// an aborted operation and nets.
struct TouchTest : testing::Test {
  TestBoard board;
  TouchModes modes{.FollowContacts = true};
};

HitList Sorted(HitList list) {
  std::sort(list.begin(), list.end());
  return list;
}

TEST_F(TouchTest, FollowsCopperFromLayerToLayer) {
  Track* top = PlaceTrack(Mil(100), Mil(100), Mil(500), Mil(100));
  Via* through = PlaceVia(Mil(500), Mil(100));
  Track* bottom = PlaceTrack(Mil(500), Mil(100), Mil(900), Mil(100), BottomLayer);
  Pad* pad = PlacePad(Mil(900), Mil(100));
  Track* inner = PlaceTrack(Mil(900), Mil(100), Mil(900), Mil(500), 3);
  Via* blind = PlaceVia(Mil(900), Mil(500));
  SetViaLayerPair(blind, 3, 4);
  Track* beneath = PlaceTrack(Mil(900), Mil(500), Mil(500), Mil(500), 4);
  PlaceTrack(Mil(900), Mil(500), Mil(1500), Mil(500), 5);          // the blind via does not reach it
  PlaceTrack(Mil(100), Mil(111), Mil(400), Mil(111));              // near, but apart
  PlaceTrack(Mil(300), Mil(0), Mil(300), Mil(200), KeepOutLayer);  // no copper
  PlaceTrack(Mil(300), Mil(0), Mil(300), Mil(200), 2);             // on another layer
  // The chain runs top, through at (500, 100), bottom, pad at (900, 100), inner on layer 3, blind
  // at (900, 500) and beneath on layer 4.
  const HitList expected = Sorted({top, through, bottom, pad, inner, blind, beneath});
  EXPECT_EQ(Sorted(ProbePoint(Mil(100), Mil(100), TopLayer, modes)), expected);
  for (PrimitiveHeader* each : expected) EXPECT_TRUE(IsPrimitiveSelected(each));
  EXPECT_TRUE(ProbePoint(Mil(100), Mil(100), TopLayer, modes).empty()) << "selected copper is not entered again";
  DeselectTouched(expected);
  EXPECT_EQ(Sorted(TouchSearchFromPad(pad, modes)), expected);
  // The pad search selected the chain again, and the limited probe further down needs it
  // deselected.
  DeselectAll();
  EXPECT_TRUE(ProbePoint(Mil(5000), Mil(5000), TopLayer, modes).empty());
  modes.DepthLimit = 1;
  const TouchedCopper touched = ProbePoint(Mil(100), Mil(100), TopLayer, modes);
  // One step leads from top to through; bottom would be the second, so it is left out and Overflow
  // reports the cut.
  EXPECT_EQ(Sorted(touched), Sorted({top, through}));
  EXPECT_TRUE(touched.Overflow);
}

TEST_F(TouchTest, EndsAtPadsUnlessContactsAreFollowed) {
  Pad* left = PlacePad(Mil(100), Mil(100));
  Pad* right = PlacePad(Mil(900), Mil(100));
  Track* first = PlaceTrack(Mil(100), Mil(100), Mil(500), Mil(100));
  Track* second = PlaceTrack(Mil(500), Mil(100), Mil(900), Mil(100));
  Track* next = PlaceTrack(Mil(900), Mil(100), Mil(1500), Mil(100));
  modes.FollowContacts = false;
  // Both pads belong to the result, but right ends the search, so next, which starts at its
  // centre, is missing.
  EXPECT_EQ(Sorted(ProbePoint(Mil(300), Mil(100), TopLayer, modes)), Sorted({left, first, second, right}));
  DeselectAll();
  // The pad a search starts from does not end it: left is passed, right still stops it.
  EXPECT_EQ(Sorted(TouchSearchFromPad(left, modes)), Sorted({left, first, second, right}));
  DeselectAll();
  modes.FollowContacts = true;
  EXPECT_EQ(Sorted(ProbePoint(Mil(300), Mil(100), TopLayer, modes)), Sorted({left, first, second, right, next}));
  DeselectAll();
  EXPECT_EQ(Sorted(ProbePoint(Mil(100), Mil(100), TopOverlayLayer, modes)), Sorted({left, first, second, right, next}));
}

TEST_F(TouchTest, CopperOnAllLayersIsEnteredLayerByLayer) {
  Track* everywhere = PlaceTrack(Mil(100), Mil(100), Mil(500), Mil(100), MultiLayer);
  Track* top = PlaceTrack(Mil(100), Mil(0), Mil(100), Mil(300));
  Track* second = PlaceTrack(Mil(500), Mil(0), Mil(500), Mil(300), 2);
  Via* via = PlaceVia(Mil(100), Mil(300));
  Track* back = PlaceTrack(Mil(100), Mil(300), Mil(300), Mil(100), 2);
  // top enters everywhere on the top layer, which does not open layer 2. That way leads through
  // via and back, which meets everywhere at (300, 100) on layer 2, and from there second is
  // reached.
  EXPECT_EQ(Sorted(ProbePoint(Mil(100), Mil(0), TopLayer, modes)), Sorted({everywhere, top, second, via, back}));
  RemoveTrack(back);
  DeselectAll();
  // Without back nothing enters everywhere on layer 2, so second drops out though the two cross at
  // (500, 100).
  EXPECT_EQ(Sorted(ProbePoint(Mil(100), Mil(0), TopLayer, modes)), Sorted({everywhere, top, via}));
}

TEST_F(TouchTest, PlanesJoinThePadsOfOneRegion) {
  // Columns are 200 mil apart from x = 100 mil: 3 gives 700, outside both polygons; 10 gives 2100,
  // in the first; 21 gives 4300, in the second.
  const auto place = [](int column, int code) {
    Pad* pad = PlacePad(Mil(100) + column * Mil(200), Mil(100));
    pad->PlaneConnection = static_cast<std::uint8_t>(code);
    return pad;
  };
  Pad *relief = place(0, 1), *direct = place(1, 2);
  place(2, 3);  // assigned only
  place(3, 4);  // another plane
  Pad* inside = place(10, 1);
  Pad* alsoInside = place(11, 2);
  Pad* hatched = place(20, 1);
  Pad* alsoHatched = place(21, 1);
  Pad* drilled = place(5, 1);
  PlaceVia(drilled->X, drilled->Y)->HoleSize = Mil(20);
  PlacePolygon({Mil(2000), 0, Mil(3000), Mil(900)}, FirstPlaneLayer);
  PlacePolygon({Mil(4000), 0, Mil(5000), Mil(900)}, FirstPlaneLayer, true);
  EXPECT_EQ(Sorted(TouchSearchFromPad(relief, modes)), Sorted({relief, direct}));
  EXPECT_EQ(Sorted(TouchSearchFromPad(inside, modes)), Sorted({inside, alsoInside}));
  // alsoHatched has the same code and lies in the same polygon, but the polygon placed with true
  // does not join the two.
  EXPECT_EQ(TouchSearchFromPad(hatched, modes), HitList{hatched});
  EXPECT_TRUE(ArePadsJoinedByPlane(relief, direct));
  EXPECT_FALSE(ArePadsJoinedByPlane(relief, inside));
  EXPECT_FALSE(ArePadsJoinedByPlane(hatched, alsoHatched));
}

TEST_F(TouchTest, InnermostRegionAndItsNet) {
  Polygon* outer = PlacePolygon({0, 0, Mil(900), Mil(900)}, 24);
  Polygon* inner = PlacePolygon({Mil(300), Mil(300), Mil(600), Mil(600)}, 24);
  Net* net = PlaceNet("GND", {});
  SetNet(inner, net);
  EXPECT_EQ(FindPlaneRegion(Mil(100), Mil(100), 24), outer);
  EXPECT_EQ(FindPlaneRegion(Mil(400), Mil(400), 24), inner);
  EXPECT_EQ(FindPlaneRegion(Mil(400), Mil(950), 24), nullptr);
  EXPECT_EQ(GetPlaneRegionNetAt(Mil(400), Mil(400), 5), net);
  EXPECT_EQ(GetPlaneRegionNetAt(Mil(400), Mil(400), 6), nullptr);
  // A notched outline whose last edge is horizontal; points level with its corners.
  Polygon notched;
  const WorldPoint corners[] = {{0, 0}, {0, 100}, {50, 50}, {100, 100}, {100, 0}, {0, 0}};
  for (const WorldPoint& corner : corners) notched.Vertices[&corner - corners] = corner;
  notched.LastVertex = 5;
  // At y = 50 a horizontal line through the point also meets the notch's tip at (50, 50), which
  // must not flip the answer on either side. Points on an edge, such as (50, 0) and (0, 30), count
  // as inside.
  const struct {
    Length x, y;
    bool inside;
  } points[] = {{50, 40, true},   {50, 60, false},  {20, 50, true},    {80, 50, true},
                {-20, 50, false}, {120, 50, false}, {-20, 100, false}, {50, 100, false},
                {50, 0, true},    {150, 0, false},  {0, 30, true}};
  for (const auto& p : points) EXPECT_EQ(PointInPolygonOutline(p.x, p.y, &notched), p.inside) << p.x << ", " << p.y;
}

// A square whose right side is a half circle, bulging out or in.
TEST_F(TouchTest, AnOutlineFollowsItsArcs) {
  Polygon* bulging = PlacePolygon({0, 0, 1000, 1000}, FirstPlaneLayer);
  for (const bool out : {true, false}) {
    // Angles run counter-clockwise: 270 to 90 passes x = 1500 and bulges, 90 to 270 passes x = 500
    // and cuts in. The width of 100,000 units is far above the radius of 500, so the results hold
    // for the centre line alone.
    bulging->CornerArcs[2] = PlaceArc(1000, 500, 500, out ? 270 : 90, out ? 90 : 270, Mil(10));
    ComputePolygonBox(bulging);
    EXPECT_EQ(IsPointInPolygon(1400, 500, bulging), out);
    EXPECT_EQ(IsPointInPolygon(1000, 600, bulging), out) << "on the chord";
    EXPECT_EQ(IsPointInPolygon(600, 500, bulging), out);
    EXPECT_TRUE(IsPointInPolygon(400, 500, bulging));
    EXPECT_FALSE(IsPointInPolygon(1400, 900, bulging));
    bulging->CornerArcs[2] = nullptr;
  }
}

TEST_F(TouchTest, ALongChainIsTracedWhole) {
  constexpr int count = 100'000;
  for (int i = 0; i < count; ++i) {
    const Length x = Mil(100) + i % 1000 * Mil(20), y = Mil(100) + i / 1000 * Mil(30);
    // Each row is 999 tracks along x and one turn of 30 mil up to the next row. Odd rows are left
    // at their left end: i = 1999 is the turn of row 1, at x = 100 mil.
    const bool turns = i % 1000 == 999, backwards = i / 1000 % 2;
    if (turns)
      PlaceTrack(backwards ? Mil(100) : x, y, backwards ? Mil(100) : x, y + Mil(30));
    else
      PlaceTrack(x, y, x + Mil(20), y);
  }
  EXPECT_EQ(ProbePoint(Mil(105), Mil(100), TopLayer, modes).size(), count);
}

TEST_F(TouchTest, RecordsSelections) {
  Track* track = PlaceTrack(Mil(100), Mil(100), Mil(500), Mil(100));
  PlacePad(Mil(500), Mil(100)), PlacePad(Mil(100), Mil(100));
  BeginUndoGroup("Select Physical Net");
  UndoRecordingOn = true;
  EXPECT_EQ(ProbePoint(Mil(300), Mil(100), TopLayer, modes).size(), 3u);
  UndoRecordingOn = false;
  // Selecting is recorded for undo but does not count as a change to the board.
  EXPECT_FALSE(IsBoardModified());
  Undo();
  EXPECT_FALSE(IsPrimitiveSelected(track));
}

TEST_F(TouchTest, Sweeps) {
  Component* component = PlaceComponent(Mil(1000), Mil(1000), 2);
  Net* net = PlaceNet("A", {component->Pads, PlacePad(Mil(100), Mil(100))});
  SelectComponentWithMembers(component);
  Polygon* polygon = PlacePolygon({0, 0, 9, 9}, 1);
  SelectPrimitive(polygon);
  // An abort left over from earlier work must neither stop the sweep nor be cleared by it.
  OperationAborted = true;
  DeselectAll();
  EXPECT_TRUE(OperationAborted);
  OperationAborted = false;
  EXPECT_FALSE(IsPrimitiveSelected(component) || IsPrimitiveSelected(polygon) || IsPrimitiveSelected(component->Pads));
  ToggleNetSelection(net);
  EXPECT_TRUE(IsPrimitiveSelected(component->Pads));
  EXPECT_FALSE(IsPrimitiveSelected(NextPad(component->Pads)));
  ToggleNetSelection(net);
  EXPECT_FALSE(IsPrimitiveSelected(component->Pads));
}

}  // namespace
}  // namespace kdx
