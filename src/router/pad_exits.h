// pad_exits.h: where the track of a connection leaves or reaches a pad, or what is joined to it anyway: the grid points
// around it, and the short runs that lead there from its centre.
#pragma once

#include <vector>

#include "boarddb/records.h"
#include "geometry/types.h"

namespace kdx {

// The sizes of a pad as it lies on the board, at least its hole.
struct PadSides {
  Length X, Y;
};
PadSides GetPadSides(const Pad* pad, int layer);

struct PadExit {
  int X = 0, Y = 0, Layer = 0;  // cell
  int Steps = 0;                // the length of the run in grid steps
  WorldPoint From, Bend, To;    // the run; the bend lies at one of its ends when it is straight
  const kdx::Pad* Pad;          // null where it leads to a track
  enum { Untested, Clear, Taken } State = Untested;
  int Price = 0;  // of the connections that the run displaces
};

// Of the pad first; then of what is joined to it and lies nearest to the other end. A pad on the grid has one exit on
// each of its routing layers, its centre.
std::vector<PadExit> FindPadExits(Pad* pad, WorldPoint otherEnd);
WorldPoint FindNearestJoined(Pad* pad, WorldPoint otherEnd);  // its centre where nothing is joined to it

PadExit* FindExit(std::vector<PadExit>& exits, int x, int y, int layer);

// Whether there is room for the run: straight, or along the longer side of the pad and then across, or beyond its end
// straight on to the exit. It may displace others, for a price. The test is made once.
bool IsExitClear(PadExit& exit, bool mayDisplace);

}  // namespace kdx
