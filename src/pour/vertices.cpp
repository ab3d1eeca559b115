// vertices.cpp: changes of a polygon's outline.
#include "pour/vertices.h"

#include <cmath>
#include <complex>
#include <utility>

#include "boarddb/arc.h"
#include "boarddb/constructors.h"
#include "geometry/distances.h"
#include "pour/pieces.h"

namespace kdx {

namespace {

using Vector = std::complex<Real>;
Vector VectorOf(WorldPoint point) { return {Real(point.X), Real(point.Y)}; }
WorldPoint PointOf(Vector v) { return RoundPoint({v.real(), v.imag()}); }

// The edges that end and begin at a vertex.
std::pair<int, int> EdgesAt(const Polygon& polygon, int vertex) {
  // Vertex 0 is stored again as LastVertex, so the last edge ends there: in a square, where
  // LastVertex is 4, vertex 0 gives edges 4 and 1. LastVertex itself must not be passed, as no
  // edge follows it.
  return {vertex == 0 ? polygon.LastVertex : vertex, vertex + 1};
}

Arc* ArcOf(const Polygon& polygon, int edge) { return polygon.CornerArcs[edge]; }

// Files hold no other arcs.
bool CanBeArc(Vector centre, WorldPoint start) {
  return centre.real() >= 0 && centre.real() <= maxCoordinate && centre.imag() >= 0 && centre.imag() <= maxCoordinate &&
         std::abs(centre - VectorOf(start)) < maxArcRadius;
}

// Counter-clockwise from one point to the other.
void SetArc(Arc& arc, WorldPoint centre, WorldPoint start, WorldPoint end) {
  arc.X = centre.X;
  arc.Y = centre.Y;
  const auto radiusTo = [&](WorldPoint p) { return Distance(p.X, p.Y, centre.X, centre.Y); };
  // Rounded points may lie at unequal distances from the centre, so the mean counts: 100.2 and 101
  // give 101.
  arc.Radius = ToLength(std::nearbyint((radiusTo(start) + radiusTo(end)) / 2));
  arc.StartAngle = AngleOfPoint(start.X, start.Y, centre.X, centre.Y);
  arc.EndAngle = AngleOfPoint(end.X, end.Y, centre.X, centre.Y);
  NormalizeArcAngles(&arc);
}

void SetVertex(Polygon& polygon, int vertex, WorldPoint to) {
  polygon.Vertices[vertex] = to;
  if (vertex == 0) polygon.Vertices[polygon.LastVertex] = to;
}

// What turns and scales the chord from `a` to `b` into the present one is done to the arc.
void FitArc(Polygon& polygon, int edge, WorldPoint a, WorldPoint b) {
  // The new vertices must be in place already; `a` and `b` are the ends as they were.
  Arc* arc = ArcOf(polygon, edge);
  if (!arc) return;
  const WorldPoint newA = polygon.Vertices[edge - 1], newB = polygon.Vertices[edge];
  if (a == b || newA == newB) return StraightenEdge(polygon, edge);
  // The quotient holds turn and scale in one: a chord (10, 0) that becomes (0, 20) gives 2i, a
  // quarter turn at twice the size. Chords without length have left above, as they would divide by
  // zero.
  const Vector change = (VectorOf(newB) - VectorOf(newA)) / (VectorOf(b) - VectorOf(a));
  // Seen from the middle of the chord the centre lies straight aside, whatever rounding has made of it before.
  const Vector chord = VectorOf(b) - VectorOf(a), middle = (VectorOf(a) + VectorOf(b)) / 2.0;
  // The offset to the left, in chord lengths. A centre at (5, 5) over the chord from (0, 0) to
  // (10, 0) gives 0.5; when that chord ends at (0, 20) instead, the centre goes to (-10, 10).
  const Real aside = ((VectorOf({arc->X, arc->Y}) - middle) / chord).imag();
  const Vector centre = (VectorOf(newA) + VectorOf(newB)) / 2.0 + Vector(0, aside) * change * chord;
  if (!CanBeArc(centre, newA)) return StraightenEdge(polygon, edge);
  const auto fromStart = [&](WorldPoint p) { return Distance(p.X, p.Y, arc->StartX, arc->StartY); };
  // The arc runs counter-clockwise whichever way the edge goes. The end that was its start must
  // stay so, or the arc would become the rest of the circle.
  const bool forward = fromStart(a) <= fromStart(b);
  SetArc(*arc, PointOf(centre), forward ? newA : newB, forward ? newB : newA);
}

template <class DistanceOf>
int Nearest(int first, int last, DistanceOf distanceOf) {
  int nearest = first;
  Real least = distanceOf(first);
  for (int i = first + 1; i <= last; ++i)
    if (const Real distance = distanceOf(i); distance < least) {
      least = distance;
      nearest = i;
    }
  return nearest;
}

// A place for one more vertex before the given one.
bool MakeRoom(Polygon& polygon, int vertex) {
  if (polygon.LastVertex + 1 >= mostVertices) return false;
  // From the top down, so that no entry is overwritten before it has moved.
  for (int i = ++polygon.LastVertex; i > vertex; --i) {
    polygon.Vertices[i] = std::as_const(polygon).Vertices[i - 1];
    polygon.CornerArcs[i] = ArcOf(polygon, i - 1);
  }
  // The arc that stood here now belongs to the next edge; held by both, it could be freed twice.
  polygon.CornerArcs[vertex] = nullptr;
  return true;
}

}  // namespace

int NearestVertex(const Polygon& polygon, Length x, Length y) {
  return Nearest(0, std::max(0, polygon.LastVertex - 1),
                 [&](int i) { return Distance(x, y, polygon.Vertices[i].X, polygon.Vertices[i].Y); });
}

int NearestEdge(const Polygon& polygon, Length x, Length y) {
  return Nearest(1, polygon.LastVertex, [&](int i) {
    if (const Arc* arc = polygon.CornerArcs[i]) return PointToArcDistance(x, y, GeometryOf(*arc));
    const WorldPoint a = polygon.Vertices[i - 1], b = polygon.Vertices[i];
    return PointToSegmentDistance(x, y, a.X, a.Y, b.X, b.Y);
  });
}

void MoveVertex(Polygon& polygon, int vertex, WorldPoint to) {
  const auto [in, out] = EdgesAt(polygon, vertex);
  // Read before SetVertex, since FitArc needs the old chords.
  const WorldPoint before = polygon.Vertices[in - 1], at = polygon.Vertices[vertex], after = polygon.Vertices[out];
  SetVertex(polygon, vertex, to);
  FitArc(polygon, in, before, at);
  FitArc(polygon, out, at, after);
}

bool InsertVertex(Polygon& polygon, int edge, WorldPoint point) {
  // Checked before the arc is freed, which cannot be taken back. The arc goes before MakeRoom
  // would carry it to the next edge.
  if (polygon.LastVertex + 1 >= mostVertices) return false;
  StraightenEdge(polygon, edge);
  MakeRoom(polygon, edge);
  polygon.Vertices[edge] = point;
  return true;
}

bool DeleteVertex(Polygon& polygon, int vertex) {
  if (polygon.LastVertex <= 3) return false;
  const auto [in, out] = EdgesAt(polygon, vertex);
  StraightenEdge(polygon, in);
  StraightenEdge(polygon, out);
  for (int i = vertex; i < polygon.LastVertex; ++i) {
    polygon.Vertices[i] = std::as_const(polygon).Vertices[i + 1];
    polygon.CornerArcs[i] = ArcOf(polygon, i + 1);
  }
  polygon.CornerArcs[polygon.LastVertex--] = nullptr;
  if (vertex == 0) polygon.CornerArcs[0] = nullptr;
  // Needed when vertex 0 goes: A B C D A has become B C D A, and must end as B C D B.
  polygon.Vertices[polygon.LastVertex] = std::as_const(polygon).Vertices[0];
  return true;
}

bool RoundCorner(Polygon& polygon, int vertex) {
  const auto [in, out] = EdgesAt(polygon, vertex);
  if (ArcOf(polygon, in) || ArcOf(polygon, out) || polygon.LastVertex + 1 >= mostVertices) return false;
  const Vector corner = VectorOf(polygon.Vertices[vertex]);
  const Vector back = VectorOf(polygon.Vertices[in - 1]) - corner, on = VectorOf(polygon.Vertices[out]) - corner;
  // The other half of the edge is left for the corner at its far end.
  const Real cut = std::min(std::abs(back), std::abs(on)) / 2;
  if (cut < 1) return false;
  const Vector toBack = back / std::abs(back), toOn = on / std::abs(on), between = toBack + toOn;
  const Real cosine = std::abs(between) / 2, sine = std::abs(toBack - toOn) / 2;  // of half the angle at the corner
  // With no cosine the edges run straight on, with no sine they fold back on each other; neither
  // leaves a corner to round.
  if (cosine < 1e-6 || sine < 1e-6) return false;
  const WorldPoint from = PointOf(corner + cut * toBack), to = PointOf(corner + cut * toOn);
  // Corner, touching point and centre form a right-angled triangle. Edges of 100 and 60 at a right
  // angle give a cut of 30 and a centre 30 / 0.707 = 42.4 away on the bisector, so the radius is
  // 30.
  const Vector centre = corner + between / std::abs(between) * (cut / cosine);
  if (!CanBeArc(centre, from)) return false;

  Arc image;
  // The sign of the cross product tells the turn. As arcs run counter-clockwise, a right turn
  // swaps the ends.
  const bool leftTurn = (std::conj(toBack) * toOn).imag() < 0;
  SetArc(image, PointOf(centre), leftTurn ? from : to, leftTurn ? to : from);
  image.Width = polygon.TrackWidth;
  image.Layer = polygon.Layer;
  // Made before the outline is touched, so that a failure leaves it as it was.
  Arc* arc = NewArc(image);
  if (!arc) return false;
  NormalizeArcAngles(arc);
  MakeRoom(polygon, vertex + 1);
  SetVertex(polygon, vertex, from);
  polygon.Vertices[vertex + 1] = to;
  polygon.CornerArcs[vertex + 1] = arc;
  return true;
}

void StraightenEdge(Polygon& polygon, int edge) {
  // The slot is emptied before the arc is freed, so the polygon keeps no pointer to it.
  if (ArcOf(polygon, edge)) FreeArc(std::exchange(polygon.CornerArcs[edge], nullptr));
}

}  // namespace kdx
