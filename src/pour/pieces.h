// pieces.h: the copper of a pour while it is being made: images of tracks and arcs that are not on the board.
#pragma once

#include <span>
#include <vector>

#include "boarddb/records.h"
#include "geometry/arcs.h"

namespace kdx {

// What all pieces of a pour have in common.
struct PieceStyle {
  int Layer;
  Length Width;
};

struct PourPieces {
  std::vector<Track> Tracks;
  std::vector<Arc> Arcs;
};

Track MakePourTrack(WorldPoint from, WorldPoint to, PieceStyle style);
// The angles may lie beyond 360, with `start` below `end`.
Arc MakePourArc(WorldPoint centre, Length radius, Real start, Real end, PieceStyle style);

// Only pieces that are as long as wide are worth having.
void AddPourTrack(std::vector<Track>& list, WorldPoint from, WorldPoint to, PieceStyle style);
void AddPourArc(std::vector<Arc>& list, WorldPoint centre, Length radius, Real start, Real end, PieceStyle style);

WorldPoint RoundPoint(Point point);
Segment SegmentOf(const Track& track);
ArcGeometry GeometryOf(const Arc& arc);  // with its end points

// For the box trees. The lists must stay as they are while it is used.
std::vector<PrimitiveHeader*> AllPieces(std::span<PourPieces* const> lists);

}  // namespace kdx
