// pieces.cpp: the copper of a pour while it is being made.
#include "pour/pieces.h"

#include <cmath>

#include "geometry/distances.h"

namespace kdx {

// Builds the images of tracks and arcs in a common style, and leaves out those that are too short
// when they are added to a list. The length is tested only by the Add functions; the Make
// functions build whatever they are given.
Track MakePourTrack(WorldPoint from, WorldPoint to, PieceStyle style) {
  Track track;
  track.X1 = from.X;
  track.Y1 = from.Y;
  track.X2 = to.X;
  track.Y2 = to.Y;
  track.Layer = static_cast<std::int16_t>(style.Layer);
  track.Width = style.Width;
  track.UserPlaced = false;
  return track;
}

Arc MakePourArc(WorldPoint centre, Length radius, Real start, Real end, PieceStyle style) {
  Arc arc;
  arc.X = centre.X;
  arc.Y = centre.Y;
  arc.Radius = radius;
  // Whole turns are taken from both angles alike: 370 to 400 becomes 10 to 40, and a start of -30
  // becomes 330.
  const Real turns = 360 * std::floor(start / 360);
  arc.StartAngle = start - turns;
  // A full turn or more is written as 0 to 360, since normalising both ends would make them
  // coincide.
  arc.EndAngle = end - start >= 360 ? 360 : NormaliseAngle(end - turns);
  if (end - start >= 360) arc.StartAngle = 0;
  arc.Layer = static_cast<std::int16_t>(style.Layer);
  arc.Width = style.Width;
  return arc;
}

void AddPourTrack(std::vector<Track>& list, WorldPoint from, WorldPoint to, PieceStyle style) {
  if (Distance(from.X, from.Y, to.X, to.Y) >= style.Shortest) list.push_back(MakePourTrack(from, to, style));
}

// Text files keep angles to 0.001 degrees, which is much at the end of a wide arc: a piece ends where they can say it.
void AddPourArc(std::vector<Arc>& list, WorldPoint centre, Length radius, Real start, Real end, PieceStyle style) {
  // Both ends are rounded inward, so the piece never grows. The small allowance keeps an angle
  // that is a hair above 12.346 by rounding from moving on to 12.347.
  start = std::ceil(start * 1000 - 1e-6) / 1000;
  end = std::floor(end * 1000 + 1e-6) / 1000;
  // Measured after rounding; a piece whose ends have passed each other comes out negative and is
  // dropped as well.
  if (DegreesToRadians(end - start) * radius >= style.Shortest)
    list.push_back(MakePourArc(centre, radius, start, end, style));
}

WorldPoint RoundPoint(Point point) { return {ToLength(std::nearbyint(point.X)), ToLength(std::nearbyint(point.Y))}; }

Segment SegmentOf(const Track& track) { return {Real(track.X1), Real(track.Y1), Real(track.X2), Real(track.Y2)}; }

std::vector<PrimitiveHeader*> AllPieces(PourPieces& pieces) {
  std::vector<PrimitiveHeader*> all;
  for (Track& track : pieces.Tracks) all.push_back(&track);
  for (Arc& arc : pieces.Arcs) all.push_back(&arc);
  for (Fill& fill : pieces.Fills) all.push_back(&fill);
  return all;
}

}  // namespace kdx
