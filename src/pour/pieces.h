// pieces.h: the copper of a pour while it is being made: images of tracks and arcs that are not on the board.
#pragma once

#include <vector>

#include "boarddb/arc.h"
#include "common/lengths.h"

namespace kdx {

// What all pieces of a pour have in common.
struct PieceStyle {
  int Layer;
  Length Width;
  // Shorter pieces are not worth having: the round ends of their neighbours cover them.
  Length Shortest = Width;
};

struct PourPieces {
  std::vector<Track> Tracks;
  std::vector<Arc> Arcs;
  std::vector<Fill> Fills;
};

template <class Piece>
void Append(std::vector<Piece>& list, const std::vector<Piece>& more) {
  list.insert(list.end(), more.begin(), more.end());
}

Track MakePourTrack(WorldPoint from, WorldPoint to, PieceStyle style);
// The angles may lie beyond 360, with `start` below `end`.
Arc MakePourArc(WorldPoint centre, Length radius, Real start, Real end, PieceStyle style);

// These pass over what is too short.
void AddPourTrack(std::vector<Track>& list, WorldPoint from, WorldPoint to, PieceStyle style);
void AddPourArc(std::vector<Arc>& list, WorldPoint centre, Length radius, Real start, Real end, PieceStyle style);

WorldPoint RoundPoint(Point point);
Segment SegmentOf(const Track& track);

// For the box trees. They must stay as they are while it is used.
std::vector<PrimitiveHeader*> AllPieces(PourPieces& pieces);

}  // namespace kdx
