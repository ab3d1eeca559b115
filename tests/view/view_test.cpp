// view_test.cpp: what part of the board the window shows, and where its points lie.
#include "view/layer_steps.h"
#include "view/location.h"
#include "view/sampler.h"

namespace kdx {
namespace {

// The expected numbers below rest on this window of 800 by 600 pixels. The scope is declared after
// the canvas it refers to, so it ends first.
struct ViewTest : testing::Test {
  TestBoard board;
  Canvas canvas{800, 600};
  CanvasScope scope{canvas};
  void TearDown() override { *Options = OptionsRecord(); }
  WorldBox View() const { return board.board->ViewRect; }
};

TEST_F(ViewTest, PointsGoToPixelsAndBack) {
  SetZoomScale(0.001);
  SetViewRect(0, 0, 800'000, 600'000);
  // The scale is pixels per unit, and screen Y runs down from the top: 100'000 units are 100
  // pixels above the bottom, at 600 - 100 = 500.
  EXPECT_EQ(WorldToScreenPoint(100'000, 100'000), (Pixel{100, 500}));
  EXPECT_EQ(ScreenToWorldPoint({100, 500}), (WorldPoint{100'000, 100'000}));
  // By the scale alone this would be (-5000, -50'000); points outside the world are brought back
  // to its edge.
  EXPECT_EQ(ScreenToWorldPoint({-5, 650}), (WorldPoint{0, 0}));

  // The whole world in sight, smaller than the window: 860 pixels leave 32 bits.
  canvas.SetSize(1000, 700);
  // A scale of 0 is below what is allowed, so the smallest one is taken instead.
  SetZoomScale(0);
  SetLocationX(0);
  SetLocationY(0);
  CentreViewOnLocation();
  EXPECT_EQ(View(), (WorldBox{0, 0, maxCoordinate, maxCoordinate}));
  EXPECT_EQ(ScreenToWorldPoint({999, 0}), (WorldPoint{maxCoordinate, maxCoordinate}));
  // World Y 0 lies at pixel 700, just below the last row, 699. A box without size still gets an
  // extent of 1 each way.
  const PixelBox corner = ScreenRectOfBox({0, 0, 0, 0}, 0);
  EXPECT_EQ(corner, (PixelBox{0, 700, 1, 701}));
}

TEST_F(ViewTest, ZoomToRectShowsAllOfIt) {
  struct Case {
    WorldBox box;
    WorldPoint location;
    double scale;
    WorldPoint locationAfter;
  };
  const Length end = maxCoordinate;
  // The tighter side sets the scale: 1000 mil are 10'000'000 units, and 600 pixels over these give
  // 0.00006. A side of length 0 sets no limit, and largestZoomScale caps the rest. A location
  // within the new view stays; one outside moves to the middle of the box, as from 9000 to 1500
  // mil.
  const Case cases[] = {
      {{Mil(1000), Mil(1000), Mil(2000), Mil(2000)}, {Mil(1100), Mil(1100)}, 0.00006, {Mil(1100), Mil(1100)}},
      {{Mil(1000), Mil(1000), Mil(2000), Mil(2000)}, {Mil(9000), Mil(1100)}, 0.00006, {Mil(1500), Mil(1500)}},
      {{Mil(1000), Mil(1000), Mil(1001), Mil(1001)}, {0, 0}, largestZoomScale, {Mil(1000.5), Mil(1000.5)}},
      {{Mil(1000), Mil(1000), Mil(1000), Mil(2000)}, {0, 0}, 0.00006, {Mil(1000), Mil(1500)}},
      {{Mil(1000), Mil(1000), Mil(1000), Mil(1000)}, {0, 0}, largestZoomScale, {Mil(1000), Mil(1000)}},
      {{end - Mil(10), end - Mil(10), end, end}, {0, 0}, 0.006, {end - Mil(5), end - Mil(5)}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.box.X2);
    SetLocationX(c.location.X);
    SetLocationY(c.location.Y);
    ZoomToRect(c.box.X1, c.box.Y1, c.box.X2, c.box.Y2);
    EXPECT_DOUBLE_EQ(GetZoomScale(), c.scale);
    EXPECT_EQ(GetLocationXY(), c.locationAfter);
    EXPECT_LE(View().X2, end);
    EXPECT_GE(View().X1, 0);
  }
  // Relies on the last case being the one at the world's corner. Its view is 133'333 units wide
  // for a box of 100'000, so centred it would pass the end by about 16'667.
  EXPECT_EQ(View().X2, end) << "pushed back, not cut";
  EXPECT_NEAR(double(View().X2) - View().X1, 800 / 0.006, 2);
}

TEST_F(ViewTest, LocationKeepsToTheGrid) {
  struct Case {
    Length origin;
    double location, snapped;  // mil
  };
  // The grid is 20 mil, counted from the origin, and halves go away from it: 15 becomes 25 from
  // origin 5, and 70 becomes 60 from origin 100. In the last case that would give -10, off the
  // board, so the location goes to 10.
  const Case cases[] = {{Mil(5), 24, 25},   {Mil(5), 14, 5}, {Mil(5), 15, 25}, {Mil(100), 70, 60},
                        {Mil(100), 71, 80}, {0, 0, 0},       {Mil(10), 0, 10}};
  SetZoomScale(0.0001);
  SetViewRect(0, 0, Mil(800), Mil(600));
  for (const Case& c : cases) {
    SetOriginX(c.origin);
    SetLocationX(Mil(c.location));
    SnapLocationToGrid();
    EXPECT_EQ(GetLocationX(), Mil(c.snapped)) << c.location;
  }
  // Starts from the last case, with origin and location both at 10 mil, where a step to the left
  // would lead to -10.
  MoveLocationLeft();
  EXPECT_EQ(GetLocationX(), Mil(10)) << "the board area ends before the next step";
  SetViewRect(Mil(80), Mil(80), Mil(160), Mil(140));
  SetLocationX(Mil(90));
  SetLocationY(Mil(93));
  MoveLocationFarLeft();
  EXPECT_EQ(GetLocationXY(), (WorldPoint{Mil(10), Mil(93)})) << "also from where the edge is out of sight";
  SetViewRect(0, 0, Mil(800), Mil(600));
  // Out of sight: back by a grid step.
  SetOriginX(0);
  SetLocationX(Mil(1500));
  SnapLocationToGrid();
  EXPECT_EQ(GetLocationX(), Mil(780));
}

TEST_F(ViewTest, LayerStepsPassOverWhatIsHidden) {
  for (int layer = 1; layer <= 34; ++layer)
    SetLayerVisible(layer, layer == 1 || layer == 16 || layer == 17 || layer == 34);
  const auto walk = [](void (*step)(), std::initializer_list<int> expected) {
    for (const int layer : expected) {
      step();
      EXPECT_EQ(GetCurrentLayer(), layer);
    }
  };
  // Each walk goes on from the layer where the one before stopped. Past the last visible layer the
  // steps start over, and the signal steps also pass over 17 and 34.
  walk(NextLayer, {16, 17, 34, 1});
  walk(PreviousLayer, {34, 17});
  walk(NextSignalLayer, {1, 16, 1});

  // One layer alone: empty signal layers are passed over, and the old layer is hidden.
  PlaceTrack(0, 0, Mil(100), 0, BottomLayer);
  SetLayerVisible(16, false);
  SetLayerVisible(17, false);
  // Only 1 and 34 are visible now. The step passes over the empty layers up to 16, which has the
  // track, and hides 1 but not 34.
  walk(NextLayer, {16});
  EXPECT_TRUE(IsLayerVisible(16) && IsLayerVisible(34) && !IsLayerVisible(1));
  walk(NextLayer, {17});
  EXPECT_FALSE(IsLayerVisible(34));
  SetCurrentLayer(34);
  // The search wraps round and passes over layer 1, which has nothing on it.
  walk(NextLayer, {16});
}

}  // namespace
}  // namespace kdx
