// board_scaling_test.cpp: boards read in mils become boards in database units.
#include "files/board_scaling.h"

#include <gtest/gtest.h>

#include "boarddb/polygon.h"
#include "support/boards.h"

namespace kdx {
namespace {

// ScaleBoard multiplies lengths by its factor, so a track placed at a raw 100 must end up at
// Mil(100), and it must be filed again under its new height or the lookup by bucket would miss it.
TEST(ScaleBoard, EveryLengthOfEveryRecord) {
  TestBoard test;
  const Track* track = PlaceTrack(100, 200, 300, 200, TopLayer, 10);
  Component* component = PlaceComponent(1000, 500, 0);
  Pad* member = PlacePad(1000, 500, component);
  for (auto set : {SetPadTopSizeX, SetPadMidSizeX, SetPadBottomSizeX}) set(member, 60);
  Pad* proxy = PlacePad(7, 8);
  SetPadTopShape(proxy, ProxyShape);
  // Read only after the shape is set: the size of a proxy pad must come through unscaled, though
  // its position is scaled like any other.
  const Length proxySize = proxy->TopSizeX;
  Polygon outline;
  outline.Layer = TopLayer;
  outline.LastVertex = 1;
  // 200,000 times 10,000 is 2,000,000,000, which lies beyond maxCoordinate, so this height must be
  // clipped there while the 3 beside it scales as usual.
  outline.Vertices[1] = {3, 200'000};
  const Polygon* polygon = NewPolygon(outline);
  AddPolygon(const_cast<Polygon*>(polygon));

  ScaleBoard(10'000);
  EXPECT_EQ(track->X1, Mil(100));
  EXPECT_EQ(track->Width, Mil(10));
  EXPECT_EQ(GetHorizontalTrackHead(BucketOf(Mil(200)), TopLayer), track) << "found by its new place";
  EXPECT_EQ(component->X, Mil(1000));
  EXPECT_EQ(member->TopSizeX, Mil(60));
  EXPECT_EQ(proxy->X, Mil(7));
  EXPECT_EQ(proxy->TopSizeX, proxySize);
  EXPECT_EQ(polygon->Vertices[1], (WorldPoint{Mil(3), maxCoordinate}));
}

}  // namespace
}  // namespace kdx
