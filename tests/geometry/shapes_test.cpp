// shapes_test.cpp: the overlap of shapes against distances that are worked out here in another way.
#include "geometry/shapes.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <limits>
#include <numbers>
#include <random>
#include <sstream>

using namespace kdx;

namespace {

// Checks ShapesOverlap against distances found by sampling. A Reference pairs the core of a shape,
// without its radius, with an outline to walk along and a distance function. RandomCore makes two
// cores, WalkAlong finds the distance between them, and Grown gives them radii that together just
// miss or just cover it, which settles the expected answer. Further tests take shapes that barely
// touch and fields filled with extreme numbers.
constexpr double turn = 2 * std::numbers::pi;

// A core as a curve to walk along and a distance from any point to it. Filled figures are 0 inside.
struct Reference {
  ClearanceShape shape;                  // without its radius
  std::function<Point(double)> outline;  // for 0 to 1
  std::function<double(Point)> distanceTo;
};

// A filled rectangle of half-sizes w and h about (x, y), turned by `angle` radians; a segment when h is 0.
Reference Box(double x, double y, double w, double h, double angle) {
  const double c = std::cos(angle), s = std::sin(angle);
  const auto place = [=](double u, double v) { return Point{x + u * c - v * s, y + u * s + v * c}; };
  Reference made;
  made.outline = [=](double t) {
    // Each side takes a quarter of the way. At t = 1 the side is 4 with no part left, which the
    // remainder turns into the first corner, so the outline closes.
    const double side = t * 4, part = side - std::floor(side);
    switch (static_cast<int>(side) % 4) {
      case 0: return place(-w + 2 * w * part, -h);
      case 1: return place(w, -h + 2 * h * part);
      case 2: return place(w - 2 * w * part, h);
      default: return place(-w, h - 2 * h * part);
    }
  };
  made.distanceTo = [=](Point p) {
    // Turns the point back into the rectangle's own axes, where the distance is what sticks out
    // beyond the half-sizes. Inside, both parts are 0. With w and h at 0 this is the distance to a
    // point, which serves as the core of a circle.
    const double u = (p.X - x) * c + (p.Y - y) * s, v = (p.Y - y) * c - (p.X - x) * s;
    return std::hypot(std::max(0.0, std::abs(u) - w), std::max(0.0, std::abs(v) - h));
  };
  const Point k1 = place(-w, -h), k2 = place(w, -h), k3 = place(w, h), k4 = place(-w, h);
  made.shape.X1 = k1.X, made.shape.Y1 = k1.Y, made.shape.X2 = k2.X, made.shape.Y2 = k2.Y;
  made.shape.X3 = k3.X, made.shape.Y3 = k3.Y, made.shape.X4 = k4.X, made.shape.Y4 = k4.Y;
  return made;
}

// The octagons of half-size `radius` that stand along `angle`, with their middles on a segment.
Reference Octagon(Point from, Point to, double radius, double angle) {
  Reference made;
  std::vector<Point> corners;
  for (int i = 0; i < 8; ++i) {
    // The half-size reaches to the flat sides, so the corners lie further out: 10 gives 10.82. The
    // half step in the angle makes a flat side face `angle`.
    const double at = angle + (i + 0.5) / 8 * turn, reach = radius / std::cos(turn / 16);
    const Point away{reach * std::cos(at), reach * std::sin(at)};
    // Corners that point along the way go to its far end and the others stay, which stretches two
    // sides. Eight corners are enough only while the segment runs parallel to a side, as it does
    // along `angle` or across it.
    const bool isAhead = away.X * (to.X - from.X) + away.Y * (to.Y - from.Y) > 0;
    corners.push_back({(isAhead ? to : from).X + away.X, (isAhead ? to : from).Y + away.Y});
  }
  const auto corner = [=](int i) { return corners[i % 8]; };
  made.outline = [=](double t) {
    // Holds t = 1 on the last side, whose end is the first corner again.
    const int side = std::min(int(t * 8), 7);
    const double part = t * 8 - side;
    const Point a = corner(side), b = corner(side + 1);
    return Point{a.X + (b.X - a.X) * part, a.Y + (b.Y - a.Y) * part};
  };
  made.distanceTo = [=](Point p) {
    double least = 1e9;
    bool isInside = true;
    for (int i = 0; i < 8; ++i) {
      const Point a = corner(i), side{corner(i + 1).X - a.X, corner(i + 1).Y - a.Y}, to{p.X - a.X, p.Y - a.Y};
      // The corners run counter-clockwise, so a point inside is on the left of all eight sides.
      isInside &= side.X * to.Y - side.Y * to.X >= 0;
      const double along = (to.X * side.X + to.Y * side.Y) / (side.X * side.X + side.Y * side.Y);
      const double part = std::clamp(along, 0.0, 1.0);
      least = std::min(least, std::hypot(to.X - part * side.X, to.Y - part * side.Y));
    }
    return isInside ? 0.0 : least;
  };
  made.shape.X1 = from.X, made.shape.Y1 = from.Y, made.shape.X2 = to.X, made.shape.Y2 = to.Y;
  made.shape.X3 = std::cos(angle), made.shape.Y3 = std::sin(angle), made.shape.R = radius;
  return made;
}

Reference Arc(double x, double y, double radius, double start, double sweep) {
  Reference made;
  const auto place = [=](double at) {
    return Point{x + radius * std::cos(at / 360 * turn), y + radius * std::sin(at / 360 * turn)};
  };
  made.outline = [=](double t) { return place(start + t * sweep); };
  made.distanceTo = [=](Point p) {
    // How far the point lies past the start, counter-clockwise. Adding 720 keeps the value
    // positive for starts up to 360, as fmod would keep a negative sign.
    const double past = std::fmod(std::atan2(p.Y - y, p.X - x) / turn * 360 - start + 720, 360);
    if (past <= sweep) return std::abs(std::hypot(p.X - x, p.Y - y) - radius);
    const Point a = place(start), b = place(start + sweep);
    return std::min(std::hypot(p.X - a.X, p.Y - a.Y), std::hypot(p.X - b.X, p.Y - b.Y));
  };
  made.shape.Kind = ShapeKind::ArcBand;
  made.shape.X1 = x, made.shape.Y1 = y, made.shape.R = radius;
  // A full circle must not go through fmod, which would make its end equal to its start and leave
  // an arc without length.
  made.shape.X2 = start, made.shape.Y2 = sweep == 360 ? start + 360 : std::fmod(start + sweep, 360);
  return made;
}

Reference RandomCore(ShapeKind kind, std::mt19937& random) {
  const auto in = [&](double low, double high) { return std::uniform_real_distribution(low, high)(random); };
  // The draws in the braces are all made before one of them is picked, so the choice does not
  // change how many numbers are used up.
  const auto oneOf = [&](std::initializer_list<double> values) { return values.begin()[random() % values.size()]; };
  const double x = std::round(in(0, 1000)), y = std::round(in(0, 1000));
  const double w = oneOf({1, in(1, 50), in(50, 600)}), h = oneOf({0, in(1, 50), in(50, 600)});
  // Square and 45 degree positions are mixed in on purpose, as free angles would hardly ever hit
  // them.
  const double quarter = oneOf({0, 90, 180, 270}), angle = oneOf({in(0, 360), quarter, 45});
  Reference made;
  switch (kind) {
    case ShapeKind::Circle: made = Box(x, y, 0, 0, 0); break;
    case ShapeKind::Capsule: made = Box(x, y, w, 0, angle / 360 * turn); break;
    case ShapeKind::RotatedRectangle: made = Box(x, y, w, h, angle / 360 * turn); break;
    case ShapeKind::Octagon: {
      const double along = angle / 360 * turn, longer = oneOf({0, h}), across = along + oneOf({0, turn / 4});
      made = Octagon({x, y}, {x + longer * std::cos(across), y + longer * std::sin(across)}, w, along);
      break;
    }
    case ShapeKind::ArcBand:
      made = Arc(x, y, oneOf({w, in(200, 800)}), angle == 360 ? 0 : angle, oneOf({360 - quarter, in(0, 359), 90}));
      break;
    default:
      made = Box(x, y, w, h, 0);
      // Upright rectangles are given by two opposite corners, so the third corner made by Box
      // moves into the second place.
      made.shape.X2 = made.shape.X3;
      made.shape.Y2 = made.shape.Y3;
  }
  made.shape.Kind = kind;
  // Brings a full circle that starts elsewhere into range: 45 to 405 becomes 0 to 360, which
  // covers the same points.
  if (kind == ShapeKind::ArcBand && made.shape.Y2 > 360) made.shape.X2 = 0, made.shape.Y2 = 360;
  return made;
}

// The least distance from the outline of `a` to `b`: many samples, then ever finer ones around the best.
double WalkAlong(const Reference& a, const Reference& b) {
  constexpr int samples = 360;
  std::vector<double> distances(samples + 1);
  for (int i = 0; i <= samples; ++i) distances[i] = b.distanceTo(a.outline(i / double{samples}));
  double least = *std::min_element(distances.begin(), distances.end());
  for (int i = 0; i <= samples; ++i) {
    // Goes on only from samples that are lowest among their neighbours. In a run of equal values
    // just the first is taken.
    if ((i > 0 && distances[i - 1] <= distances[i]) || (i < samples && distances[i + 1] < distances[i])) continue;
    double low = std::max(0, i - 1) / double{samples}, high = std::min(samples, i + 1) / double{samples};
    for (int step = 0; step < 60; ++step) {
      // Each step drops the third next to the worse of two inner points. After 60 steps less than
      // 1e-10 of the bracket is left.
      const double one = low + (high - low) / 3, two = high - (high - low) / 3;
      const double atOne = b.distanceTo(a.outline(one)), atTwo = b.distanceTo(a.outline(two));
      least = std::min({least, atOne, atTwo});
      (atOne < atTwo ? high : low) = atOne < atTwo ? two : one;
    }
  }
  return least;
}

RealBox BoxAround(const Reference& core) {
  RealBox box = {1e9, 1e9, -1e9, -1e9};
  for (int i = 0; i <= 720; ++i) {
    const Point p = core.outline(i / 720.0);
    box = {std::min(box.X1, p.X), std::min(box.Y1, p.Y), std::max(box.X2, p.X), std::max(box.Y2, p.Y)};
  }
  return box;
}

ClearanceShape Grown(ClearanceShape s, const RealBox& core, double radius) {
  // The outline was only sampled, so its box can be slightly too small. For an arc of radius 800
  // and half a degree between samples that is below 0.01, which the extra 1 covers.
  const double margin = radius + 1;
  s.SetBox({core.X1 - margin, core.Y1 - margin, core.X2 + margin, core.Y2 + margin});
  // An octagon takes the radius twice: R becomes its outer half-size, and HalfWidth, set next,
  // keeps the rounding.
  if (s.Kind == ShapeKind::Octagon) s.R += radius;
  (s.Kind == ShapeKind::ArcBand || s.Kind == ShapeKind::Octagon ? s.HalfWidth : s.R) = radius;
  if (s.Kind != ShapeKind::RotatedRectangle) return s;
  // A rotated rectangle holds its outer corners besides the radius, so they are made again from
  // the middle and the sizes, each half-size larger by the radius.
  const double w = std::hypot(s.X2 - s.X1, s.Y2 - s.Y1), angle = std::atan2(s.Y2 - s.Y1, s.X2 - s.X1);
  const double h = std::hypot(s.X4 - s.X1, s.Y4 - s.Y1);
  const ClearanceShape grown = Box((s.X1 + s.X3) / 2, (s.Y1 + s.Y3) / 2, w / 2 + radius, h / 2 + radius, angle).shape;
  s.X1 = grown.X1, s.Y1 = grown.Y1, s.X2 = grown.X2, s.Y2 = grown.Y2;
  s.X3 = grown.X3, s.Y3 = grown.Y3, s.X4 = grown.X4, s.Y4 = grown.Y4;
  return s;
}

std::string Describe(const ClearanceShape& s) {
  std::ostringstream out;
  out.precision(12);
  out << "kind " << static_cast<int>(s.Kind) << " R " << s.R << " half " << s.HalfWidth << " (" << s.X1 << ", " << s.Y1
      << ") (" << s.X2 << ", " << s.Y2 << ") (" << s.X3 << ", " << s.Y3 << ") (" << s.X4 << ", " << s.Y4 << ")";
  return out.str();
}

TEST(Shapes, OverlapAgreesWithSampledDistances) {
  constexpr ShapeKind kinds[] = {ShapeKind::Capsule,         ShapeKind::Rectangle, ShapeKind::Circle,
                                 ShapeKind::Octagon,         ShapeKind::ArcBand,   ShapeKind::RoundedRectangle,
                                 ShapeKind::RotatedRectangle};
  std::mt19937 random(4);
  int checked = 0, apart = 0;
  for (int round = 0; round < 120; ++round)
    for (const ShapeKind kindA : kinds)
      for (const ShapeKind kindB : kinds) {
        const Reference a = RandomCore(kindA, random), b = RandomCore(kindB, random);
        const RealBox boxA = BoxAround(a), boxB = BoxAround(b);
        // Both ways are needed. If b lies wholly inside a filled a, the outline of a stays clear
        // of b, and only the walk along b finds 0.
        const double distance = std::min(WalkAlong(a, b), WalkAlong(b, a));
        apart += distance > 0.1;
        // Radii that just miss, just reach, or cover the distance.
        for (const double more : {-5.0, -0.01, 0.01, 5.0}) {
          const double reach = distance + more;
          if (reach < 0) continue;
          // A plain rectangle has no radius to grow, so the other shape gets the whole reach.
          // Otherwise a distance of 20 and 5 more are split into 7.5 and 17.5.
          const double share = kindA == ShapeKind::Rectangle ? 0 : kindB == ShapeKind::Rectangle ? 1 : 0.3;
          if (kindA == ShapeKind::Rectangle && kindB == ShapeKind::Rectangle) {
            // Two plain rectangles keep their distance whatever the reach, so they can only be
            // tested as apart.
            if (distance < 0.1 || more > 0) continue;
          }
          const ClearanceShape grownA = Grown(a.shape, boxA, kindA == ShapeKind::Rectangle ? 0 : reach * share);
          const ClearanceShape grownB = Grown(b.shape, boxB, kindB == ShapeKind::Rectangle ? 0 : reach * (1 - share));
          const bool expected = more > 0;
          ++checked;
          ASSERT_EQ(ShapesOverlap(grownA, grownB), expected) << "distance " << distance << " reach " << reach << "\n"
                                                             << Describe(grownA) << "\n"
                                                             << Describe(grownB);
          ASSERT_EQ(ShapesOverlap(grownB, grownA), expected) << "the other way round";
        }
      }
  // The loop skips cases, so these counts make sure that enough were left and that enough cores
  // were really apart.
  EXPECT_GT(checked, 10000);
  EXPECT_GT(apart, 400);
}

ClearanceShape Capsule(Real x1, Real y1, Real x2, Real y2, Real r) {
  ClearanceShape s =
      RectangleShape({std::min(x1, x2) - r, std::min(y1, y2) - r, std::max(x1, x2) + r, std::max(y1, y2) + r}, 1);
  s.Kind = ShapeKind::Capsule;
  s.X1 = x1, s.Y1 = y1, s.X2 = x2, s.Y2 = y2, s.R = r;
  return s;
}

TEST(Shapes, Touching) {
  const ClearanceShape disc = CircleShape(0, 0, 10, 1);
  EXPECT_TRUE(ShapesOverlap(disc, RectangleShape({10.0005, -5, 20, 5}, 1)));
  EXPECT_FALSE(ShapesOverlap(disc, RectangleShape({10.002, -5, 20, 5}, 1)));
  // The lower end of the capsule is at 15 - 5 = 10, exactly on the disc.
  EXPECT_TRUE(ShapesOverlap(disc, Capsule(0, 15, 0, 40, 5)));
  // The boxes overlap, but the slanted cores are 3.54 apart and the radii add up to only 2.
  EXPECT_FALSE(ShapesOverlap(Capsule(0, 0, 10, 10, 1), Capsule(0, 5, 10, 15, 1)));
  EXPECT_TRUE(ShapesOverlap(RectangleShape({0, 0, 10, 10}, 1), RectangleShape({10, 10, 20, 20}, 1)));
  EXPECT_FALSE(ShapesOverlap(disc, ClearanceShape()));
  // A point counts as inside up to about 1 beyond the edge of the disc.
  EXPECT_TRUE(PointInShape(disc, 10.9, 0));
  EXPECT_FALSE(PointInShape(disc, 11.1, 0));
}

TEST(Shapes, BearAnyNumbers) {
  const Real values[] = {0, -1, 1, 4.0e9, -4.0e9, std::numeric_limits<Real>::infinity(), std::nan("")};
  std::mt19937 random(1);
  const auto any = [&] { return values[random() % std::size(values)]; };
  for (int i = 0; i < 20000; ++i) {
    ClearanceShape shapes[2];
    for (ClearanceShape& s : shapes) {
      s.Kind = static_cast<ShapeKind>(random() % 10);
      for (Real* field : {&s.R, &s.HalfWidth, &s.X1, &s.Y1, &s.X2, &s.Y2, &s.X3, &s.Y3, &s.X4, &s.Y4}) *field = any();
      // The boxes stay large and alike whatever the other fields hold, so they cannot settle the
      // answer before those fields are used.
      s.SetBox({-9e9, -9e9, 9e9, 9e9});
    }
    // For numbers like these no right overlap is known. The calls have to come back, and a first
    // shape of kind None may not overlap anything.
    EXPECT_EQ(ShapesOverlap(shapes[0], shapes[1]) && shapes[0].Kind == ShapeKind::None, false);
  }
}

}  // namespace
