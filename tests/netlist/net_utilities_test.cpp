// net_utilities_test.cpp: measures of nets, and the pads that a search has touched.
#include "netlist/net_utilities.h"

#include <gtest/gtest.h>

#include "boarddb/connection.h"
#include "boarddb/flags.h"
#include "support/boards.h"

namespace kdx {
namespace {

// Measures routed and unrouted nets in both units, and collects selected pads and vias as pads.
// Each test lays out a board by hand and compares with numbers worked out from it.
TEST(NetUtilities, LengthsAreInTheUnitOfTheBoard) {
  TestBoard test;
  Net* net = PlaceNet("A", {PlacePad(0, 0), PlacePad(Mil(300), Mil(400)), PlacePad(Mil(300), Mil(500))});
  MarkConnectionRouted(FirstNetConnection(net), 0);
  SetNet(PlaceTrack(0, 0, Mil(300), Mil(400)), net);
  SetNet(PlaceArc(0, 0, Mil(100), 270, 90, Mil(10)), net);
  // The track is 500 long by its sides of 300 and 400, and the half circle of radius 100 adds 314.
  EXPECT_EQ(GetNetRoutedLength(net), 500 + 314);
  EXPECT_EQ(GetTotalUnroutedLength(), 700);
  SetDisplayImperial(false);
  // The open connection counts 300 + 400 along the axes, and 700 mil are 17.78 mm.
  EXPECT_EQ(GetTotalUnroutedLength(), 18);
}

TEST(NetUtilities, TouchedPadsAreCollectedAndLetGo) {
  TestBoard test;
  Component* component = PlaceComponent(Mil(10), 0, 40);
  ForEachOwnedPad(SelectPrimitive);
  SelectPrimitive(PlacePad(Mil(20), 0));
  PlacePad(0, 0);
  SelectPrimitive(PlaceVia(Mil(30), 0, Mil(44)));
  Via image;
  image.Diameter = Mil(55);
  Via* owned = NewVia(image);
  AddOwnedVia(owned, component);
  SelectPrimitive(owned);
  const std::vector<Pad> pads = CollectTouchedPads();
  // 40 pads of the part, a free pad, the part's via and a free via. The pad at 0, 0 was not
  // selected.
  ASSERT_EQ(pads.size(), 43u);
  EXPECT_EQ(pads[0].Owner, component);
  EXPECT_EQ(pads[40].X, Mil(20));
  EXPECT_EQ(pads[41].MidSizeY, Mil(55));
  EXPECT_EQ(pads[42].MidSizeY, Mil(44));
  EXPECT_TRUE(CollectTouchedPads().empty());
}

}  // namespace
}  // namespace kdx
