// copper_judge.cpp: a flood over the copper of every net.
#include "support/copper_judge.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <numeric>
#include <set>

#include "boarddb/board.h"
#include "boarddb/connection.h"
#include "boarddb/pad.h"
#include "boarddb/via.h"
#include "boarddb/walks.h"

namespace kdx {
namespace {

// Gaps below -doubt count as surely joined and those below +doubt as perhaps joined. The band
// between keeps rounding from being reported as an error.
constexpr double doubt = 100;  // units; arcs are polylines that are true to a part of it

struct Place {
  double x, y;
};

// What a round pen covers along a line, and what the line encloses where it is filled.
struct Shape {
  // Needs two points at least, even for a dot, because gaps are measured between segments. A
  // filled line must end where it starts.
  std::vector<Place> line;
  double pen = 0;  // half its width
  bool filled = false;
};

// Twice the signed area of the triangle: positive where c lies to the left of the way from a to b,
// with y pointing up.
double Cross(Place a, Place b, Place c) { return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x); }

double ToSegment(Place p, Place a, Place b) {
  const double x = b.x - a.x, y = b.y - a.y, square = x * x + y * y;
  // The nearest point is held between the ends. A segment without length gives t = 0, so the
  // distance to its only point is measured and nothing is divided by zero.
  const double t = square > 0 ? std::clamp(((p.x - a.x) * x + (p.y - a.y) * y) / square, 0.0, 1.0) : 0;
  return std::hypot(p.x - a.x - t * x, p.y - a.y - t * y);
}

double BetweenSegments(Place a, Place b, Place c, Place d) {
  // Only true crossings count here. Segments that merely touch or lie on each other give a product
  // of 0, and the distances of the ends then yield 0 as well.
  const bool cross = Cross(a, b, c) * Cross(a, b, d) < 0 && Cross(c, d, a) * Cross(c, d, b) < 0;
  return cross ? 0 : std::min({ToSegment(a, c, d), ToSegment(b, c, d), ToSegment(c, a, b), ToSegment(d, a, b)});
}

// Counts the edges that a ray from p to the right crosses; an odd number means inside. The line
// has to be closed.
bool Encloses(const std::vector<Place>& line, Place p) {
  bool inside = false;
  for (std::size_t i = 1; i < line.size(); ++i) {
    const Place a = line[i - 1], b = line[i];
    // One end must lie above p and the other not, so a corner at the height of p isn't counted for
    // both edges that pass through it, and the divisor can't be 0.
    if ((a.y > p.y) != (b.y > p.y) && p.x < a.x + (p.y - a.y) / (b.y - a.y) * (b.x - a.x)) inside = !inside;
  }
  return inside;
}

double Gap(const Shape& a, const Shape& b) {
  // Copper wholly inside a filled shape may be far from its edges, so the distances below would
  // miss it. The value lies under -doubt and therefore counts as surely joined.
  if ((a.filled && Encloses(a.line, b.line[0])) || (b.filled && Encloses(b.line, a.line[0]))) return -2 * doubt;
  double least = HUGE_VAL;
  for (std::size_t i = 1; i < a.line.size(); ++i)
    for (std::size_t j = 1; j < b.line.size(); ++j)
      least = std::min(least, BetweenSegments(a.line[i - 1], a.line[i], b.line[j - 1], b.line[j]));
  // Negative where the copper overlaps: two tracks 100000 wide whose middle lines are 90000 apart
  // give 90000 - 50000 - 50000 = -10000.
  return least - a.pen - b.pen;
}

// The outline is given around the origin; it is turned there first and then moved to the centre.
Shape Turned(Place centre, double degrees, std::vector<Place> outline) {
  const double c = std::cos(degrees * std::numbers::pi / 180), s = std::sin(degrees * std::numbers::pi / 180);
  for (Place& at : outline) at = {centre.x + at.x * c - at.y * s, centre.y + at.x * s + at.y * c};
  return {std::move(outline), 0, true};
}

// Here and in Octagon, x and y are half the sizes.
Shape Rectangle(Place centre, double x, double y, double degrees) {
  return Turned(centre, degrees, {{-x, -y}, {x, -y}, {x, y}, {-x, y}, {-x, -y}});
}

Shape Octagon(Place centre, double x, double y, double degrees) {
  // Makes all eight sides equal when x equals y: for 100 the cut is 58.6, which leaves a straight
  // side of 2 * 41.4 = 82.8, and the slanting one is 58.6 * 1.414 = 82.8, too.
  const double cut = std::min(x, y) * (2 - std::numbers::sqrt2), u = x - cut, v = y - cut;
  return Turned(centre, degrees, {{-u, -y}, {u, -y}, {x, -v}, {x, v}, {u, y}, {-u, y}, {-x, v}, {-x, -v}, {-u, -y}});
}

std::vector<Place> ArcLine(const Arc& arc) {
  // An end that isn't greater than the start lies beyond 360: from 270 to 90 the sweep is 180, and
  // equal angles make a full circle.
  const double radius = arc.Radius, sweep = arc.EndAngle - arc.StartAngle + (arc.EndAngle > arc.StartAngle ? 0 : 360);
  // A chord leaves the arc by about radius * step² / 8 with the step in radians, which comes to
  // half of `doubt` here. For a radius of 1000000 the step is 0.02, and the chord is off by 50
  // units.
  const double step = radius > doubt ? std::sqrt(4 * doubt / radius) * 180 / std::numbers::pi : 90;
  // Rounding up keeps the real step below the allowed one and gives even a tiny arc its two
  // points.
  const int count = 1 + int(sweep / step);
  std::vector<Place> line;
  for (int i = 0; i <= count; ++i) {
    const double angle = (arc.StartAngle + sweep * i / count) * std::numbers::pi / 180;
    line.push_back({arc.X + radius * std::cos(angle), arc.Y + radius * std::sin(angle)});
  }
  return line;
}

// A pad has its hole, too, where that is larger than its copper.
Shape PadOn(const Pad& pad, int layer) {
  const bool top = layer == TopLayer, bottom = layer == BottomLayer;
  const double x = std::max(top ? pad.TopSizeX : bottom ? pad.BottomSizeX : pad.MidSizeX, pad.HoleSize) / 2.0;
  const double y = std::max(top ? pad.TopSizeY : bottom ? pad.BottomSizeY : pad.MidSizeY, pad.HoleSize) / 2.0;
  const int form = top ? pad.TopShape : bottom ? pad.BottomShape : pad.MidShape;
  const Place centre{double(pad.X), double(pad.Y)};
  if (form == RectangularShape) return Rectangle(centre, x, y, pad.Rotation);
  if (form == OctagonalShape) return Octagon(centre, x, y, pad.Rotation);
  // A round or oblong pad is a pen as wide as the shorter side, drawn along what is left of the
  // longer one. Half sizes of 60 and 30 give a pen of 30 that runs from -30 to 30; with equal
  // sizes the line shrinks to a point.
  const double pen = std::min(x, y);
  Shape shape = Rectangle(centre, x - pen, y - pen, pad.Rotation);
  shape.pen = pen;
  // The rectangle has shrunk to a line and encloses nothing.
  shape.filled = false;
  return shape;
}

Shape ShapeOn(const PrimitiveHeader& piece, int layer) {
  switch (piece.Kind) {
    case RecordKind::Pad: return PadOn(static_cast<const Pad&>(piece), layer);
    case RecordKind::Track: {
      const auto& track = static_cast<const Track&>(piece);
      return {{{double(track.X1), double(track.Y1)}, {double(track.X2), double(track.Y2)}}, track.Width / 2.0};
    }
    case RecordKind::Arc: return {ArcLine(static_cast<const Arc&>(piece)), static_cast<const Arc&>(piece).Width / 2.0};
    case RecordKind::Via: {
      const auto& via = static_cast<const Via&>(piece);
      // A segment without length, so that the loops over segments have something to measure.
      return {{{double(via.X), double(via.Y)}, {double(via.X), double(via.Y)}},
              std::max(via.Diameter, via.HoleSize) / 2.0};
    }
    // Whatever has no case above is read as a fill, so only these five kinds may be passed in.
    default: {
      const auto& fill = static_cast<const Fill&>(piece);
      // Converted before adding, so that the sum of two large coordinates can't overflow.
      return Rectangle({(double(fill.X1) + fill.X2) / 2, (double(fill.Y1) + fill.Y2) / 2},
                       std::abs(double(fill.X1) - fill.X2) / 2, std::abs(double(fill.Y1) - fill.Y2) / 2, 0);
    }
  }
}

// Copper that is in one piece on the signal layers from `first` to `last`.
struct Piece {
  const PrimitiveHeader* record;
  int first, last;
  Place from{HUGE_VAL, HUGE_VAL}, to{-HUGE_VAL, -HUGE_VAL};  // its box

  Piece(const PrimitiveHeader* record, int first, int last) : record(record), first(first), last(last) {
    // The outer layers and one between them stand for all, since a pad has just three sets of
    // sizes: for 1 to 16 these are the layers 1, 8 and 16.
    for (const int layer : {first, (first + last) / 2, last}) {
      const Shape shape = ShapeOn(*record, layer);
      for (const Place at : shape.line) {
        // Widened by `doubt`, so that the quick test of the boxes in Gap can't discard a pair that
        // might still touch.
        from = {std::min(from.x, at.x - shape.pen - doubt), std::min(from.y, at.y - shape.pen - doubt)};
        to = {std::max(to.x, at.x + shape.pen + doubt), std::max(to.y, at.y + shape.pen + doubt)};
      }
    }
  }
};

// The least on any layer that both have. Pads are the same on all layers between the outer ones.
double Gap(const Piece& a, const Piece& b) {
  const int first = std::max(a.first, b.first), last = std::min(a.last, b.last);
  // No common layer, or boxes apart: too far to join, without measuring any segment.
  if (first > last || a.from.x > b.to.x || b.from.x > a.to.x || a.from.y > b.to.y || b.from.y > a.to.y) return HUGE_VAL;
  double least = HUGE_VAL;
  // The set drops repeated numbers, so pieces that share a single layer are measured once.
  for (const int layer : std::set{first, (first + last) / 2, last})
    least = std::min(least, Gap(ShapeOn(*a.record, layer), ShapeOn(*b.record, layer)));
  return least;
}

// Tracks, arcs and fills for all layers are copper of its own on each of them; pads and vias lead through the board.
std::vector<Piece> PiecesOf(const PrimitiveHeader* record) {
  if (record->Kind == RecordKind::Via) {
    const int pair = static_cast<const Via*>(record)->DrillPair;
    // Pair 3 joins the layers 5 and 6; pair 0 stands for a via through all sixteen.
    return {{record, pair ? 2 * pair - 1 : 1, pair ? 2 * pair : 16}};
  }
  const int layer = record->Layer;
  if (layer >= 1 && layer <= 16) return {{record, layer, layer}};
  // Any other layer adds no copper to the flood.
  if (layer != MultiLayer) return {};
  if (record->Kind == RecordKind::Pad) return {{record, 1, 16}};
  std::vector<Piece> pieces;
  for (int each = 1; each <= 16; ++each) pieces.emplace_back(record, each, each);
  return pieces;
}

// The smallest outline on an internal plane around a place in a pad, the plane itself, or nothing for a pad that the
// plane doesn't join: one without a hole, or inside a hatched outline, which is drawn as copper of its own.
using Region = std::pair<int, const Polygon*>;
Region RegionAt(const Pad& pad, Place at) {
  if (pad.PlaneConnection > 12 || pad.PlaneConnection % 3 == 0 || !pad.HoleSize || pad.Layer != MultiLayer) return {};
  // Values 1 and 2 lead to the first plane, 4 and 5 to the second, 10 and 11 to the fourth;
  // multiples of 3 have been turned away above.
  const int plane = FirstPlaneLayer + pad.PlaneConnection / 3;
  const Polygon* innermost = nullptr;
  double least = HUGE_VAL;
  ForEachPolygonOnLayer(
      [&](Polygon* polygon) {
        std::vector<Place> line;
        for (int i = 0; i <= polygon->LastVertex; ++i) {
          const Place corner{double(polygon->Vertices[i].X), double(polygon->Vertices[i].Y)};
          if (const Arc* arc = polygon->CornerArcs[i]) {
            std::vector<Place> bow = ArcLine(*arc);
            const auto far = [&](Place at) { return std::hypot(at.x - corner.x, at.y - corner.y); };
            // The bow belongs before its corner in the outline, so it is turned to end at the
            // corner. The other way round, the line would double back on itself and spoil both the
            // area and the test for inside.
            if (far(bow.front()) < far(bow.back())) std::ranges::reverse(bow);
            line.insert(line.end(), bow.begin(), bow.end());
          }
          line.push_back(corner);
        }
        double area = 0;
        // Sums up triangles from the first corner. The sign only tells the direction of drawing,
        // hence std::abs below.
        for (std::size_t i = 1; i < line.size(); ++i) area += Cross(line[0], line[i - 1], line[i]) / 2;
        if (!Encloses(line, at) || std::abs(area) >= least) return;
        least = std::abs(area);
        innermost = polygon;
      },
      plane);
  // Asked only after the walk, as the hatching matters for the innermost outline alone.
  if (innermost && (innermost->HorizontalHatch || innermost->VerticalHatch)) return {};
  return {plane, innermost};
}

// Several when its middle lies on an outline.
std::set<Region> RegionsOf(const Pad& pad) {
  std::set<Region> regions;
  // Probes four places 100 units off the middle in x and y. One region in the result means that
  // the pad is clear of the outlines there; with several it can't be said which one it joins.
  for (const double x : {pad.X - doubt, pad.X + doubt})
    for (const double y : {pad.Y - doubt, pad.Y + doubt}) regions.insert(RegionAt(pad, {x, y}));
  return regions;
}

// Numbers that belong together.
class Groups {
 public:
  // Each number starts as a group of its own.
  explicit Groups(std::size_t size) : of_(size) { std::iota(of_.begin(), of_.end(), 0); }
  // Follows the links to the number that stands for the group. This ends because Join links only
  // such numbers, so no circle can arise.
  int Of(int i) const {
    while (of_[i] != i) i = of_[i];
    return i;
  }
  void Join(int a, int b) { of_[Of(a)] = Of(b); }

 private:
  std::vector<int> of_;
};

std::string NameOf(const Pad* pad) {
  return (pad->Owner && pad->Owner->Designator ? pad->Owner->Designator->Text : "free") + "-" + pad->Name;
}

class NetJudge {
 public:
  // Pieces of no net join, too.
  NetJudge(const Net* net, std::vector<Piece> pieces)
      : net_(net), pieces_(std::move(pieces)), surely_(pieces_.size()), perhaps_(pieces_.size()) {
    // For each region the first pad found in it. Later pads join that one, which puts all pads of
    // a region into one group.
    std::map<Region, int> sureRegions, regions;  // and a pad there
    for (int i = 0; i < int(pieces_.size()); ++i) {
      const Piece& piece = pieces_[i];
      for (int j = 0; j < i; ++j) {
        const double gap = Gap(piece, pieces_[j]);
        // Whatever is surely joined is perhaps joined as well, so the sure groups are always parts
        // of the perhaps groups.
        if (gap < -doubt) surely_.Join(i, j);
        if (gap < doubt) perhaps_.Join(i, j);
      }
      if (piece.record->Kind != RecordKind::Pad) continue;
      pads_[piece.record] = i;
      const std::set<Region> own = RegionsOf(*static_cast<const Pad*>(piece.record));
      for (const Region& region : own) {
        // Zero is the empty region, where no plane joins the pad. Without this test, all such pads
        // would be joined with each other.
        if (!region.first) continue;
        perhaps_.Join(i, regions.try_emplace(region, i).first->second);
        // Only a pad with a single region is sure of its plane.
        if (own.size() == 1) surely_.Join(i, sureRegions.try_emplace(region, i).first->second);
      }
    }
  }

  // Each complaint uses the grouping that favours the board: a routed line is false only if its
  // pads aren't even perhaps joined, an open one only if they surely are. Doubtful cases go
  // unreported.
  std::vector<std::string> FindFalseRoutes() {
    std::vector<std::string> found;
    // The surely joined groups that hold at least one pad of the net's nodes.
    std::set<int> apart;
    int open = 0;
    for (const NetNode* node = net_->Nodes; node; node = static_cast<const NetNode*>(node->Next))
      if (pads_.contains(node->Pad)) apart.insert(surely_.Of(pads_[node->Pad]));
    for (const Connection* c = net_->Connections; c; c = static_cast<const Connection*>(c->Next)) {
      const Pad *const a = GetConnectionRealPadA(c), *const b = GetConnectionRealPadB(c);
      const std::string name = net_->Name + ": " + NameOf(a) + " to " + NameOf(b);
      if (!pads_.contains(a) || !pads_.contains(b)) continue;  // on no copper
      const int ofA = pads_[a], ofB = pads_[b];
      const bool routed = c->Flags & RoutedFlag;
      if (routed && perhaps_.Of(ofA) != perhaps_.Of(ofB)) found.push_back("routed without copper, " + name);
      if (!routed && surely_.Of(ofA) == surely_.Of(ofB)) found.push_back("open though joined, " + name);
      if (!routed) ++open;
      // A line may end on a proxy pad instead of a real one. Such an end has no copper of its own,
      // so it must touch copper in the group of one of the two real pads.
      for (const Pad* end : {c->NodeA->Pad, c->NodeB->Pad})
        if (end->TopShape == ProxyShape && !HoldsEnd(*end, {perhaps_.Of(ofA), perhaps_.Of(ofB)}))
          found.push_back("open end in the air, " + name);
    }
    // Three separate pieces need two open lines, so a third is needless. This is asked only when
    // nothing else was found for the net.
    if (found.empty() && open > std::max(int(apart.size()) - 1, 0))
      found.push_back("needless open lines, " + net_->Name + ": " + std::to_string(open) + " between " +
                      std::to_string(apart.size()) + " pieces");
    return found;
  }

 private:
  bool HoldsEnd(const Pad& end, const std::set<int>& groups) const {
    const Place at{double(end.X), double(end.Y)};
    for (int i = 0; i < int(pieces_.size()); ++i) {
      const Piece& piece = pieces_[i];
      // An end on all layers may touch a piece on whichever layer it has, so the piece's own first
      // layer is taken and the range test below holds.
      const int layer = end.Layer == MultiLayer ? piece.first : end.Layer;
      if (groups.contains(perhaps_.Of(i)) && layer >= piece.first && layer <= piece.last &&
          Gap(ShapeOn(*piece.record, layer), {{at, at}}) < doubt)
        return true;
    }
    return false;
  }

  const Net* const net_;
  // Must stay ahead of the groups: members are initialized in the order of declaration, and the
  // groups take their size from this vector.
  const std::vector<Piece> pieces_;
  Groups surely_, perhaps_;
  // The index in pieces_ for each pad; a pad that is missing here gave no piece.
  std::map<const PrimitiveHeader*, int> pads_;
};

}  // namespace

std::vector<std::string> FindFalseRoutes() {
  std::map<const Net*, std::vector<Piece>> copper;
  const auto take = [&](PrimitiveHeader* record) {
    const Net* const net = IsLinked(record->Net) ? record->Net : nullptr;
    // Pads without a net are left out, while other copper without one stays in under null. Proxy
    // pads are only ends of lines and mustn't join anything.
    if (record->Kind == RecordKind::Pad && (!net || static_cast<Pad*>(record)->TopShape == ProxyShape)) return;
    for (const Piece& piece : PiecesOf(record)) copper[net].push_back(piece);
  };
  ForEachTrack(take), ForEachOwnedTrack(take);
  ForEachArc(take), ForEachOwnedArc(take);
  ForEachVia(take), ForEachOwnedVia(take);
  ForEachFill(take), ForEachOwnedFill(take);
  ForEachPad(take), ForEachOwnedPad(take);
  std::vector<std::string> found;
  ForEachNet([&](Net* net) {
    // A copy, because the copper without a net is added to it and has to be there again for the
    // next net. Such copper may close a gap in any net that it touches.
    std::vector<Piece> pieces = copper[net];
    pieces.insert(pieces.end(), copper[nullptr].begin(), copper[nullptr].end());
    for (std::string& line : NetJudge(net, std::move(pieces)).FindFalseRoutes()) found.push_back(std::move(line));
  });
  return found;
}

}  // namespace kdx
