// vertices_test.cpp: however an outline is changed, it stays closed and its arcs join its corners.
#include "pour/vertices.h"

#include <gtest/gtest.h>

#include <random>

#include "boarddb/polygon.h"
#include "geometry/distances.h"
#include "support/boards.h"

namespace kdx {
namespace {

// Edits polygon outlines and checks that they stay closed. One test applies up to 2000 random
// edits and checks the outline after each; two more use plain squares to check which corner or
// edge is nearest and how a corner is rounded. The last vertex repeats the first, and edge i runs
// from vertex i - 1 to vertex i, with its arc, if it has one, at the same index i. An arc may run
// either way along its edge, so the better of the two pairings of ends has to fit.
void ExpectWhole(const Polygon& polygon) {
  EXPECT_EQ(polygon.Vertices[0], polygon.Vertices[polygon.LastVertex]);
  for (int i = 1; i <= polygon.LastVertex; ++i) {
    const Arc* arc = polygon.CornerArcs[i];
    if (!arc) continue;
    const WorldPoint a = polygon.Vertices[i - 1], b = polygon.Vertices[i];
    const Real forward = Distance(a.X, a.Y, arc->StartX, arc->StartY) + Distance(b.X, b.Y, arc->EndX, arc->EndY);
    const Real backward = Distance(b.X, b.Y, arc->StartX, arc->StartY) + Distance(a.X, a.Y, arc->EndX, arc->EndY);
    EXPECT_LT(std::min(forward, backward), 8) << "edge " << i;
  }
}

TEST(Vertices, AnOutlineStaysWholeWhateverIsDoneToIt) {
  TestBoard board;
  // The seed is fixed, so a failing step comes back at the same i.
  std::mt19937 random(1);
  const auto below = [&](int limit) { return int(random() % unsigned(limit)); };
  Polygon& polygon = *PlacePolygon({Mil(1000), Mil(1000), Mil(2000), Mil(2000)}, TopLayer);
  int rounded = 0;
  for (int i = 0; i < 2000 && !testing::Test::HasFailure(); ++i) {
    const WorldPoint point{Mil(1000) + below(10'000'000), Mil(1000) + below(10'000'000)};
    const int vertex = NearestVertex(polygon, point.X, point.Y), edge = NearestEdge(polygon, point.X, point.Y);
    switch (below(5)) {
      case 0: MoveVertex(polygon, vertex, point); break;
      case 1: InsertVertex(polygon, edge, point); break;
      case 2: DeleteVertex(polygon, vertex); break;
      case 3: rounded += RoundCorner(polygon, vertex); break;
      case 4: StraightenEdge(polygon, edge); break;
    }
    ExpectWhole(polygon);
  }
  // With hardly any rounded corners the arc check would have had nothing to look at.
  EXPECT_GT(rounded, 20);
}

TEST(Vertices, TheNearestOnesAreFoundAllAround) {
  TestBoard board;
  const Polygon& polygon = *PlacePolygon({Mil(1000), Mil(1000), Mil(2000), Mil(2000)}, TopLayer);
  for (int i = 1; i <= polygon.LastVertex; ++i) {
    const WorldPoint a = polygon.Vertices[i - 1], b = polygon.Vertices[i];
    EXPECT_EQ(NearestVertex(polygon, a.X, a.Y), i - 1);
    EXPECT_EQ(NearestEdge(polygon, (a.X + b.X) / 2, (a.Y + b.Y) / 2), i);
  }
}

TEST(Vertices, ARoundedCornerIsAQuarterInsideTheSquare) {
  TestBoard board;
  Polygon& polygon = *PlacePolygon({0, 0, Mil(1000), Mil(1000)}, TopLayer);
  // Rounding puts two vertices in place of one. Going down from the highest index keeps the
  // indexes still to come valid, and 4 corners end as 8 vertices.
  for (const int corner : {3, 2, 1, 0}) ASSERT_TRUE(RoundCorner(polygon, corner));
  ASSERT_EQ(polygon.LastVertex, 8);
  for (int i = 1; i <= 8; ++i) {
    const Arc* arc = polygon.CornerArcs[i];
    if (!arc) continue;
    // An arc from 270 to 0 gives -270 + 360 = 90; one from 0 to 90 gives 450, which the remainder
    // brings back to 90.
    EXPECT_NEAR(std::fmod(arc->EndAngle - arc->StartAngle + 360, 360), 90, 0.001) << i;
  }
  EXPECT_FALSE(RoundCorner(polygon, 0)) << "an arc ends there";
}

}  // namespace
}  // namespace kdx
