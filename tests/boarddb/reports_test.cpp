// reports_test.cpp: orders of lists, counts and the ends of connections.
#include <gtest/gtest.h>

#include "boarddb/comparisons.h"
#include "boarddb/connection_ends.h"
#include "boarddb/flags.h"
#include "boarddb/statistics.h"
#include "boarddb/text_string.h"
#include "support/boards.h"

using namespace kdx;

namespace {

// The letters are compared before the digits, so CN1 comes after every C part. Digits compare as a
// number, which puts C2 before C10, and a bare number goes before the same number with a suffix:
// C10, C10A, C10B.
TEST(Comparisons, DesignatorsCountUpwards) {
  TestBoard board;
  std::vector<Component*> parts;
  for (const char* name : {"CN1", "C10B", "C2", "C10", "C1", "C10A"})
    NameComponent(parts.emplace_back(PlaceComponent(0, 0, 0)), name);
  std::ranges::sort(parts, CompareComponentDesignators);
  std::string order;
  for (const Component* part : parts) order += GetComponentDesignatorText(part) + ' ';
  EXPECT_EQ(order, "C1 C2 C10 C10A C10B CN1 ");
}

TEST(Statistics, CountsWhatIsThere) {
  TestBoard board;
  PlaceTrack(0, 0, Mil(100), 0);
  SetPrimitiveErrorMark(PlaceTrack(0, 0, Mil(100), 0, TopOverlayLayer));
  PlaceVia(0, 0)->HoleSize = 0;
  PlacePad(0, 0)->HoleSize = Mil(1000);
  PlacePad(0, 0)->HoleSize = Mil(1000) + 1;
  // The component brings three pads of its own, so with the two placed singly there are 5 pads.
  // The marked track and this component make the 2 error primitives.
  SetPrimitiveErrorMark(PlaceComponent(0, 0, 3));
  CountBoardStatistics();
  const BoardStatistics& s = boardStatistics;
  EXPECT_EQ(std::tie(s.Tracks, s.Vias, s.Pads, s.Holes, s.Components, s.ErrorPrimitives),
            std::make_tuple(2, 1, 5, 5, 1, 2));
  // This count writes into the same shared statistics that s refers to, so s.Tracks changes from 2
  // to 1 without being read anew.
  CountPrimitivesForProgress();
  EXPECT_EQ(s.Tracks, 1);
  EXPECT_EQ(CountPadsOnLayer(MultiLayer, true), 2);
  EXPECT_EQ(CountPadsOnLayer(MultiLayer, false), 3);
}

TEST(ConnectionEnds, AreOrdered) {
  TestBoard board;
  Connection connection;
  NetNode a, b;
  // Without nodes at its ends a connection can't be loaded.
  EXPECT_FALSE(LoadConnectionEnds(&connection));
  connection.NodeA = &a;
  connection.NodeB = &b;
  a.Pad = PlacePad(1007, 30);
  b.Pad = PlacePad(0, 30);
  // Both pads lie at Y 30, so X decides: NodeA is at 1007 and NodeB at 0, and the ends come out
  // swapped in connectionEnds.
  EXPECT_TRUE(LoadConnectionEndsOrdered(&connection));
  EXPECT_EQ(connectionEnds.EndAX, 0);
  EXPECT_EQ(connectionEnds.EndBX, 1007);
  EXPECT_EQ(connectionEnds.EndSizeX[0][16], Mil(60));
}

}  // namespace
