// plane_test.cpp: angles, distances, intersections and arcs against worked-out cases.
#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "geometry/arcs.h"

using namespace kdx;

namespace {

constexpr Real infinity = std::numeric_limits<Real>::infinity();

TEST(Angles, Normalise) {
  // The result runs from 0 to 360 with both ends included: 360 and 720 give 360 and not 0, so a
  // full circle keeps its end angle. Infinity gives 0.
  const Real cases[][2] = {{-30, 330}, {0, 0},      {360, 360},  {720, 360},
                           {721, 1},   {1000, 280}, {-400, 320}, {infinity, 0}};
  for (const auto& [angle, normal] : cases) EXPECT_DOUBLE_EQ(NormaliseAngle(angle), normal) << angle;
  EXPECT_FALSE(std::signbit(NormaliseAngle(-360))) << "would read -0.000";
  // At this size neighbouring numbers lie much further apart than 360, so only the range can be
  // asked for.
  for (const Real huge : {1e300, -1e300}) {
    EXPECT_GE(NormaliseAngle(huge), 0);
    EXPECT_LE(NormaliseAngle(huge), 360);
  }
}

TEST(Angles, TurnedPoints) {
  EXPECT_EQ(MirrorThenRotatePoint(10, 0, 90, false), (WorldPoint{0, 10}));
  // The mirror comes first and turns the sign of X: (10, 0) becomes (-10, 0), and the quarter turn
  // takes it to (0, -10).
  EXPECT_EQ(MirrorThenRotatePoint(10, 0, 90, true), (WorldPoint{0, -10}));
  EXPECT_EQ(MirrorThenRotatePoint(100, 20, -90, false), (WorldPoint{20, -100}));
  constexpr Length low = std::numeric_limits<Length>::min(), high = std::numeric_limits<Length>::max();
  // The lowest value has no positive counterpart, being one further from zero than the highest, so
  // the result has to be held at the limit. The next case gets there through the diagonal, which
  // is 1.41 times as long.
  EXPECT_EQ(MirrorThenRotatePoint(low, low, 180, false), (WorldPoint{high, high}));
  EXPECT_EQ(MirrorThenRotatePoint(high, high, 45, false), (WorldPoint{0, high}));
}

TEST(Angles, DirectionsAndRanges) {
  // A point on the centre has no direction and gets 270. The point just below the axis must give
  // 0, though adding a full turn to its tiny negative angle would round to 360.
  const Real points[][3] = {{0, 0, 270}, {-1, 0, 180}, {1, -1, 315}, {0, 5, 90}, {1e9, -1e-9, 0}, {-1, -1, 225}};
  for (const auto& [x, y, angle] : points) EXPECT_DOUBLE_EQ(AngleOfPoint(x, y, 0, 0), angle) << x << ", " << y;
  // A range whose start is above its end runs through 0. Equal angles stand for a single direction
  // with a small tolerance, not for a full circle, which is 0 to 360.
  const struct {
    Real start, end, angle;
    bool inside;
  } ranges[] = {
      {350, 10, 0, true}, {350, 10, 180, false}, {10, 10, 10.0005, true}, {10, 10, 11, false}, {0, 360, 200, true}};
  for (const auto& r : ranges)
    EXPECT_EQ(AngleInArcRange(r.start, r.end, r.angle), r.inside) << r.start << " " << r.angle;
  // A boundary belongs to the quadrant that begins there, so 90 is in 2. The exception is 360,
  // which stays in 4 while 0 is in 1.
  const Real quadrants[][2] = {{0, 1}, {89.9, 1}, {90, 2}, {359, 4}, {360, 4}, {-90, 4}, {450, 2}};
  for (const auto& [angle, quadrant] : quadrants) EXPECT_EQ(QuadrantOfAngle(angle), quadrant) << angle;
}

TEST(Distances, PointsSegmentsAndBoxes) {
  EXPECT_DOUBLE_EQ(PointToSegmentDistance(5, 5, 0, 0, 0, 10), 5);
  EXPECT_DOUBLE_EQ(PointToSegmentDistance(5, 5, 0, 10, 0, 0), 5);
  EXPECT_DOUBLE_EQ(PointToSegmentDistance(0, 20, 0, 0, 0, 10), 10);
  EXPECT_DOUBLE_EQ(PointToSegmentDistance(0, 10, 0, 0, 10, 10), std::sqrt(50));
  EXPECT_DOUBLE_EQ(PointToSegmentDistance(3, 4, 0, 0, 0, 0), 5);
  // The point is 1.41 from the dot, more than the 1 given, and still counts as near, so this test
  // is looser than the distance.
  EXPECT_TRUE(PointNearSegment(1, 1, 0, 0, 0, 0, 1));
  EXPECT_TRUE(CirclesOverlap(0, 0, 2.0005, 0, 1, 1));
  EXPECT_FALSE(CirclesOverlap(0, 0, 2.002, 0, 1, 1));
  EXPECT_FALSE(BoxesOverlapByMargin({0, 0, 10, 10}, {10, 0, 20, 10}));
  EXPECT_TRUE(BoxesOverlap(RealBox{0, 0, 10, 10}, RealBox{10.0005, 0, 20, 10}));
  EXPECT_FALSE(BoxesOverlap(RealBox{0, 0, 10, 10}, RealBox{10.002, 0, 20, 10}));
  EXPECT_TRUE(PointInBox(10.0005, 5, 10, 10, 0, 0));
}

void ExpectPoints(const Intersections& found, std::initializer_list<Point> points) {
  // Stops before the loop if the count is wrong, which also keeps the index within the two points
  // of `got`. The order of the points matters.
  ASSERT_EQ(found.Count, static_cast<int>(points.size()));
  const Point got[] = {found.P1, found.P2};
  int i = 0;
  for (const Point& p : points) {
    EXPECT_NEAR(got[i].X, p.X, 1e-6);
    EXPECT_NEAR(got[i].Y, p.Y, 1e-6);
    ++i;
  }
}

TEST(Intersections, Circles) {
  const Circle unit = {0, 0, 1};
  // The point nearer to the segment's second end comes first.
  ExpectPoints(CircleSegmentIntersections(unit, {-2, 0, 2, 0}), {{1, 0}, {-1, 0}});
  ExpectPoints(CircleSegmentIntersections(unit, {0, 0, 0, 0.5}), {});
  ExpectPoints(CircleSegmentIntersections(unit, {1, 0, 3, 0}), {{1, 0}});
  ExpectPoints(CircleSegmentIntersections(unit, {-2, 1, 2, 1}), {{0, 1}});
  ExpectPoints(CircleSegmentIntersections(unit, {1, 0, 1, 0}), {});
  ExpectPoints(CircleSegmentIntersections({5, 0, 0}, {0, 0, 10, 0}), {{5, 0}});
  ExpectPoints(CircleCircleIntersections(unit, {2, 0, 1}), {{1, 0}});
  ExpectPoints(CircleCircleIntersections(unit, {3, 0, 1}), {});
  ExpectPoints(CircleCircleIntersections(unit, unit), {});
  // The centres are 6 apart, so the points lie at X = 3 and, with a radius of 5, at 4 above and
  // below.
  ExpectPoints(CircleCircleIntersections({0, 0, 5}, {6, 0, 5}), {{3, -4}, {3, 4}});
}

TEST(Intersections, Segments) {
  // Parallel segments that overlap on one line give a single point, here where the overlap starts.
  // The last two cases put the allowed gap between 0.005 and 0.02.
  const struct {
    Segment a, b;
    bool meet;
    Point at;
  } cases[] = {
      {{0, 0, 10, 0}, {5, 0.0005, 5, 10}, true, {5, 0.0005}},
      {{0, 0, 10, 0}, {0, 1, 10, 1}, false, {}},
      {{0, 0, 10, 0}, {5, 0, 20, 0}, true, {5, 0}},
      {{0, 0, 10, 10}, {0, 10, 10, 0}, true, {5, 5}},
      {{0, 0, 1000, 0}, {1000.005, -1, 1000.005, 1}, true, {1000.005, 0}},
      {{0, 0, 1000, 0}, {1000.02, -1, 1000.02, 1}, false, {}},
  };
  for (const auto& c : cases) {
    const auto found = SegmentIntersectionPoint(c.a, c.b);
    ASSERT_EQ(found.has_value(), c.meet) << c.b.X1;
    if (!found) continue;
    EXPECT_DOUBLE_EQ(found->X, c.at.X);
    EXPECT_DOUBLE_EQ(found->Y, c.at.Y);
  }
}

TEST(Intersections, Tangents) {
  Point p1, p2;
  ASSERT_TRUE(TangentPoints({10, 0}, {0, 0}, 6, p1, p2));
  for (const Point& p : {p1, p2}) {
    EXPECT_NEAR(Distance(p.X, p.Y, 0, 0), 6, 1e-9);
    // The points are (3.6, 4.8) and (3.6, -4.8): 3.6 * 6.4 - 4.8 * 4.8 is 0.
    EXPECT_NEAR(p.X * (10 - p.X) - p.Y * p.Y, 0, 1e-9);  // at right angles to the radius
  }
  EXPECT_NEAR(p1.Y, -p2.Y, 1e-9);
  EXPECT_FALSE(TangentPoints({6, 0}, {0, 0}, 6, p1, p2));
}

TEST(Arcs, BoxHoldsTheArcTightly) {
  for (int start = 0; start <= 360; start += 15)
    for (int end = 0; end <= 360; end += 15) {
      const int sweep = end < start ? end + 360 - start : end - start;
      RealBox swept = {infinity, infinity, -infinity, -infinity};
      // Whole degrees hit both ends and the quarter points exactly, so the sampled box has no
      // error of its own and can be compared to 1e-9.
      for (int i = 0; i <= sweep; ++i) {
        const Point p = PointOnCircle(100, 50, 10, start + i);
        swept = {std::min(swept.X1, p.X), std::min(swept.Y1, p.Y), std::max(swept.X2, p.X), std::max(swept.Y2, p.Y)};
      }
      const RealBox box = GetArcBoundingBox(100, 50, 10, start, end);
      EXPECT_NEAR(box.X1, swept.X1, 1e-9) << start << " to " << end;
      EXPECT_NEAR(box.Y1, swept.Y1, 1e-9) << start << " to " << end;
      EXPECT_NEAR(box.X2, swept.X2, 1e-9) << start << " to " << end;
      EXPECT_NEAR(box.Y2, swept.Y2, 1e-9) << start << " to " << end;
    }
}

TEST(Arcs, MeetingsAndDistances) {
  const ArcGeometry upper = {0, 0, 1, 0, 180};
  EXPECT_EQ(ArcSegmentIntersections(upper, {-2, 0.5, 2, 0.5}).Count, 2);
  EXPECT_EQ(ArcSegmentIntersections(upper, {-2, -0.5, 2, -0.5}).Count, 0);
  // The circles meet at X = 0.5, above and below the axis. `upper` keeps the higher point, which
  // lies on the left half of the second circle, so `left` has one meeting and `right` none.
  const ArcGeometry right = {1, 0, 1, 270, 90}, left = {1, 0, 1, 90, 270};
  const RealBox box = {-1, -1, 2, 1};
  EXPECT_EQ(ArcArcIntersections(upper, left, box, box).Count, 1);
  EXPECT_EQ(ArcArcIntersections(upper, right, box, box).Count, 0);
  EXPECT_DOUBLE_EQ(PointToArcDistance(0, 3, upper), 2);
  // The point lies below the half circle, so the nearest place is the end at (1, 0), with 3 and 4
  // as the sides.
  EXPECT_DOUBLE_EQ(PointToArcDistance(4, -4, upper), 5);
  EXPECT_DOUBLE_EQ(PointToArcDistance(0, 0, upper), 1);
}

}  // namespace
