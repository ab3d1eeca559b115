// outline.cpp: the outline of a polygon that is poured.
#include "pour/outline.h"

#include <cmath>

#include "boarddb/extents.h"
#include "clearance/planes.h"
#include "common/progress.h"
#include "geometry/distances.h"
#include "pour/pieces.h"

namespace kdx {

namespace {

// Breaks the outline of a polygon into parts that a scan line crosses once at most, and turns the
// crossings into spans of the inside. The constructor first merges straight edges, then divides
// arcs, filling one list of parts for each scan direction and a common box, and sorts the lists at
// the end. ForEachScanSpan depends on that order as it moves upward through the lines.
// PointInOutline uses the box only to reject quickly, and asks the polygon itself for the rest.
WorldBox BoxOf(WorldPoint a, WorldPoint b) { return NormaliseBox(WorldBox{a.X, a.Y, b.X, b.Y}); }

// Whether the second edge goes on along the same horizontal or vertical line.
bool ContinuesStraight(const OutlineEdge& a, const OutlineEdge& b) {
  // The sense of travel is not compared, so an edge that doubles back along the same line counts
  // as well.
  if (a.Arc || b.Arc) return false;
  return (a.From.X == a.To.X && b.From.X == b.To.X && a.To.X == b.To.X) ||
         (a.From.Y == a.To.Y && b.From.Y == b.To.Y && a.To.Y == b.To.Y);
}

}  // namespace

PourOutline::PourOutline(const Polygon& polygon) : polygon_(polygon), box_(noBox) {
  const int last = std::min<int>(polygon.LastVertex, maxVertices - 1);
  // The arc at index i belongs to the edge that ends at vertex i.
  for (int i = 1; i <= last; ++i) AddEdge({polygon.Vertices[i - 1], polygon.Vertices[i], polygon.CornerArcs[i]});
  if (last > 0) AddEdge({polygon.Vertices[last], polygon.Vertices[0], nullptr});  // closed already, as a rule
  for (const OutlineEdge& edge : edges_) AddParts(edge);
  for (std::vector<Part>& parts : parts_)
    std::sort(parts.begin(), parts.end(), [](const Part& a, const Part& b) { return a.Low < b.Low; });
}

void PourOutline::AddEdge(const OutlineEdge& edge) {
  // An arc that ends where it starts is a full circle and has to stay.
  if (edge.From == edge.To && !edge.Arc) return;
  if (edges_.empty() || !ContinuesStraight(edges_.back(), edge)) {
    edges_.push_back(edge);
    return;
  }
  edges_.back().To = edge.To;
  // An edge that goes back all the way leaves nothing: 0 to 100 and then 100 to 0 is dropped,
  // while 100 to 40 would leave 0 to 40.
  if (edges_.back().From == edge.To) edges_.pop_back();
}

// An arc is divided where it turns back as seen along X or Y. It may be travelled against its sense.
void PourOutline::AddParts(const OutlineEdge& edge) {
  if (!edge.Arc) return AddPart(edge.From, edge.To, nullptr, 0);
  ArcGeometry arc = GeometryOf(*edge.Arc);

  // The walk below goes from the start angle to the end angle, so an edge travelled the other way
  // has its ends swapped.
  const bool forward = Distance(edge.From.X, edge.From.Y, arc.StartX, arc.StartY) <=
                       Distance(edge.From.X, edge.From.Y, arc.EndX, arc.EndY);
  const WorldPoint last = forward ? edge.To : edge.From;
  // Equal angles make a full turn here, not an empty arc.
  const Real end = arc.EndAngle > arc.StartAngle ? arc.EndAngle : arc.EndAngle + 360;
  WorldPoint from = forward ? edge.From : edge.To;
  Real angle = arc.StartAngle;
  while (angle < end) {
    // The next multiple of 90 degrees, strictly above the angle, or the loop would stand still
    // there. An arc from 30 to 200 gives 30 to 90, 90 to 180 and 180 to 200.
    const Real next = std::min(end, 90 * (std::floor(angle / 90) + 1));
    // The last part ends on the vertex itself, not on a computed point, so that it meets the next
    // edge without a gap.
    const WorldPoint to = next == end ? last : RoundPoint(PointOnCircle(arc.CenterX, arc.CenterY, arc.Radius, next));
    AddPart(from, to, edge.Arc, (angle + next) / 2);
    from = to;
    angle = next;
  }
}

void PourOutline::AddPart(WorldPoint from, WorldPoint to, const Arc* arc, Real middle) {
  // The ends are enough for arcs, too, as they are divided at their outermost points.
  box_ = UnionBox(box_, BoxOf(from, to));
  const auto add = [&](ScanDirection direction, Length line1, Length place1, Length line2, Length place2) {
    // A part along the scan line has no single crossing; its neighbours settle the matter.
    if (line1 == line2) return;
    Part part = line1 < line2 ? Part{line1, line2, place1, place2} : Part{line2, line1, place2, place1};
    if (arc) {
      const bool horizontal = direction == ScanDirection::Horizontal;
      part.Radius = arc->Radius;
      part.CentreAcross = horizontal ? arc->Y : arc->X;
      part.CentreAlong = horizontal ? arc->X : arc->Y;
      // Taken at the middle of the part, because the cosine or sine may be zero at its ends.
      part.Side = (horizontal ? CosDegrees(middle) : SinDegrees(middle)) < 0 ? -1 : 1;
    }
    parts_[int(direction)].push_back(part);
  };
  add(ScanDirection::Horizontal, from.Y, from.X, to.Y, to.X);
  add(ScanDirection::Vertical, from.X, from.Y, to.X, to.Y);
}

Length PourOutline::Part::PlaceAt(Length line) const {
  // The exact vertex, so that parts which meet there give equal places and can cancel.
  if (line == High) return HighPlace;
  Real place;
  if (Side == 0) {
    place = LowPlace + (Real(line) - Low) * (Real(HighPlace) - LowPlace) / (Real(High) - Low);
  } else {
    const Real away = line - CentreAcross;
    place = CentreAlong + Side * std::sqrt(std::max(0.0, Radius * Radius - away * away));
    place = std::clamp(place, Real(std::min(LowPlace, HighPlace)), Real(std::max(LowPlace, HighPlace)));
  }
  return ToLength(std::nearbyint(place));
}

bool PourOutline::PointInOutline(Length x, Length y) const {
  return PointInBox(x, y, GrowBox(box_, 1)) && PointInPolygonOutline(x, y, &polygon_);
}

void PourOutline::ForEachScanSpan(ScanDirection direction, Length grid, SpanVisitor visit) const {
  const std::vector<Part>& parts = parts_[int(direction)];
  if (parts.empty()) return;
  const bool horizontal = direction == ScanDirection::Horizontal;
  const std::int64_t low = horizontal ? box_.Y1 : box_.X1, high = horizontal ? box_.Y2 : box_.X2;
  // Rounds down below zero as well, where plain division would round up: -7 on a grid of 5 gives
  // -2.
  const auto floorDivide = [grid](std::int64_t v) { return v >= 0 ? v / grid : -((-v + grid - 1) / grid); };
  std::vector<const Part*> reached;  // by the present line
  std::vector<Length> places;
  auto next = parts.begin();
  // Lines on the lower and upper border of the box are left out: from 0 to 100 on a grid of 25
  // there are lines at 25, 50 and 75. Counting in 64 bits keeps the last step from overflowing.
  for (std::int64_t at = (floorDivide(low) + 1) * grid; at < high && !OperationAborted; at += grid) {
    const Length line = static_cast<Length>(at);
    std::erase_if(reached, [line](const Part* part) { return part->High < line; });
    // A part counts from above Low up to and including High. Where the outline passes through a
    // vertex on the line, this gives one crossing; at a peak it gives two that cancel, and at a
    // low point none.
    for (; next != parts.end() && next->Low < line; ++next)
      if (next->High >= line) reached.push_back(&*next);
    places.clear();
    for (const Part* part : reached) places.push_back(part->PlaceAt(line));
    std::sort(places.begin(), places.end());
    // Two crossings at the same place cancel each other.
    std::size_t kept = 0;
    // Places 10, 40, 40 and 90 thus become one span from 10 to 90, not two that meet at 40.
    for (const Length place : places)
      if (kept > 0 && places[kept - 1] == place)
        --kept;
      else
        places[kept++] = place;
    for (std::size_t i = 0; i + 1 < kept; i += 2) visit(line, places[i], places[i + 1]);
    StepProgress();
  }
}

}  // namespace kdx
