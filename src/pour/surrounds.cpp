// surrounds.cpp: rings around obstacles, drawn along their clearance shapes.
#include "pour/surrounds.h"

#include <cmath>
#include <initializer_list>

#include "boarddb/layers.h"
#include "boarddb/pad.h"
#include "boarddb/settings.h"
#include "geometry/distances.h"

namespace kdx {

namespace {

// For textFileStep, and angles that text files keep to 0.001 degrees.
constexpr Length roomForRounding = 25;

// From the edge of an obstacle of each kind to the middle of its ring.
RuleClearances OutlineDistances(const RingStyle& style) {
  // The clearance of the pour's own pieces and that of the obstacle add up, with half the width,
  // rounded up, and the room for rounding. Clearances of 100 for tracks, 80 for arcs and 120 for
  // pads and a width of 15 give a base of 100 + 7 + 1 + 25 = 133, and 253 around a pad.
  const DesignRuleSettings& rules = GetDesignRuleSettings();
  const Length own = std::max({rules.TrackClearance, rules.ArcClearance, style.MakesFills ? rules.FillClearance : 0});
  const Length base = own + style.Piece.Width / 2 + style.Piece.Width % 2 + roomForRounding;
  return {base + rules.ArcClearance,   base + rules.FillClearance, base + rules.PadClearance,
          base + rules.TrackClearance, base + rules.TextClearance, base + rules.ViaClearance};
}

class Ring {
 public:
  Ring(PourPieces& pieces, PieceStyle style) : pieces_(pieces), style_(style) {}

  void Corners(std::initializer_list<Point> corners) {
    // Starting from the last corner draws the closing side first. The list must hold at least one
    // corner.
    WorldPoint from = RoundPoint(corners.end()[-1]);
    for (const Point& corner : corners) {
      const WorldPoint to = RoundPoint(corner);
      Line(from, to);
      from = to;
    }
  }

  // All within `radius` of the segment from `a` to `b`; `direction` is that of a single point.
  enum class Ends { Round, Octagonal, Square };
  void Capsule(Point a, Point b, Real radius, Ends ends, Point direction = {1, 0}) {
    // Rounded up so that the ring comes no nearer than asked. Taking the tolerance off first keeps
    // a tiny excess over a whole number from adding a full unit.
    const Real r = std::ceil(radius - tolerance), length = Distance(a.X, a.Y, b.X, b.Y);
    const Real ux = length > 0 ? (b.X - a.X) / length : direction.X;
    const Real uy = length > 0 ? (b.Y - a.Y) / length : direction.Y;
    const auto at = [&](Real along, Real aside) {
      return Point{a.X + along * ux - aside * uy, a.Y + along * uy + aside * ux};
    };
    // Half the radius off each corner keeps the slants of the octagon outside the circle: with r =
    // 100 one runs from (-100, -50) to (-50, -100), about 106 from the centre.
    const Real end = length + r, cut = r / 2;
    if (ends == Ends::Square) return Corners({at(-r, -r), at(end, -r), at(end, r), at(-r, r)});
    if (ends == Ends::Octagonal)
      return Corners({at(-r, cut - r), at(cut - r, -r), at(end - cut, -r), at(end, cut - r), at(end, r - cut),
                      at(end - cut, r), at(cut - r, r), at(-r, r - cut)});
    if (length == 0) return Bow(a, r, 0, 360);
    // Angles run on past 360, because Bow drops an arc whose end is not above its start. With `b`
    // straight to the right of `a`, the half circle at `b` goes from 270 to 450.
    const Real angle = AngleOfPoint(b.X, b.Y, a.X, a.Y);
    Line(RoundPoint(at(0, -r)), RoundPoint(at(length, -r)));
    Bow(b, r, angle + 270, angle + 450);
    Line(RoundPoint(at(length, r)), RoundPoint(at(0, r)));
    Bow(a, r, angle + 90, angle + 270);
  }

  void Band(const ClearanceShape& shape) {
    ArcGeometry arc{shape.X1, shape.Y1, shape.R, shape.X2, shape.Y2};
    ComputeArcEndPoints(arc);
    const Real start = arc.StartAngle, end = arc.EndAngle + (arc.EndAngle < start ? 360 : 0);
    const Real half = std::ceil(shape.HalfWidth - tolerance);
    const Point centre{shape.X1, shape.Y1};
    Bow(centre, shape.R + half, start, end);
    // A band at least as wide as its radius leaves no hole to line.
    if (shape.R > half) Bow(centre, shape.R - half, start, end);
    if (end - start >= 360) return;
    // The half circles bulge away from the band: at a start of 0 degrees this one runs from 180 to
    // 360, below the end point.
    Bow({arc.StartX, arc.StartY}, half, start + 180, start + 360);
    Bow({arc.EndX, arc.EndY}, half, end, end + 180);
  }

 private:
  void Line(WorldPoint from, WorldPoint to) {
    if (from != to) pieces_.Tracks.push_back(MakePourTrack(from, to, style_));
  }
  void Bow(Point centre, Real radius, Real start, Real end) {
    if (start < end) pieces_.Arcs.push_back(MakePourArc(RoundPoint(centre), ToLength(radius), start, end, style_));
  }

  PourPieces& pieces_;
  const PieceStyle style_;
};

Ring::Ends EndsOf(const PrimitiveHeader& obstacle, const RingStyle& style) {
  if (obstacle.Kind == RecordKind::Track) {
    const Track& track = static_cast<const Track&>(obstacle);
    // Square ends win over octagons. With a pour width of 10, tracks up to 20 get them. The 64-bit
    // product cannot overflow.
    if (style.SquareAroundTracks && !track.Teardrop && track.Width <= std::int64_t{2} * style.Piece.Width)
      return Ring::Ends::Square;
  }
  return style.Octagons ? Ring::Ends::Octagonal : Ring::Ends::Round;
}

}  // namespace

void SurroundObstacle(PourPieces& rings, const PrimitiveHeader* obstacle, const RingStyle& style) {
  const RuleClearances distances = OutlineDistances(style);
  Ring ring(rings, style.Piece);
  const Ring::Ends ends = EndsOf(*obstacle, style);
  LayerSpan layers{style.Piece.Layer, style.Piece.Layer};
  // Off the signal layers a pad gets a ring for its shape on each of its layers, all in the same
  // piece style.
  if (!IsSignalLayer(style.Piece.Layer) && obstacle->Kind == RecordKind::Pad) layers = GetShapeLayers(obstacle);
  for (int layer = layers.First; layer <= layers.Last; ++layer) {
    const ClearanceShape s = BuildShape(obstacle, layer, distances);
    switch (s.Kind) {
      case ShapeKind::Circle: ring.Capsule({s.X1, s.Y1}, {s.X1, s.Y1}, s.R, ends); break;
      case ShapeKind::Capsule: ring.Capsule({s.X1, s.Y1}, {s.X2, s.Y2}, s.R, ends); break;
      case ShapeKind::Octagon:
        // Capsule uses the direction unscaled when both points coincide, so its length must be 1.
        ring.Capsule({s.X1, s.Y1}, {s.X2, s.Y2}, s.R, Ring::Ends::Octagonal, {s.X3, s.Y3});
        break;
      case ShapeKind::ArcBand: ring.Band(s); break;
      case ShapeKind::Rectangle:
      case ShapeKind::RoundedRectangle:
        ring.Corners({{s.BoxX1, s.BoxY1}, {s.BoxX2, s.BoxY1}, {s.BoxX2, s.BoxY2}, {s.BoxX1, s.BoxY2}});
        break;
      case ShapeKind::RotatedRectangle: ring.Corners({{s.X1, s.Y1}, {s.X2, s.Y2}, {s.X3, s.Y3}, {s.X4, s.Y4}}); break;
      case ShapeKind::None: break;
    }
  }
}

}  // namespace kdx
