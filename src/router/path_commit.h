// path_commit.h: what a path comes too near to, and its way onto the board.
#pragma once

#include <optional>
#include <vector>

#include "boarddb/records.h"
#include "geometry/types.h"

namespace kdx {

struct PathSegment {
  Length X1 = 0, Y1 = 0, X2 = 0, Y2 = 0;
  int Layer = 0;
};
using Path = std::vector<PathSegment>;  // each run begins where the one before ends

// A run without length, which adds no track: where a path begins or ends with a change of layers, it tells from which.
inline PathSegment PointRun(WorldPoint at, int layer) { return {at.X, at.Y, at.X, at.Y, layer}; }

// Tests every run and every new via, then adds them for the current connection: what was added, which is no piece at
// all where pads lie on each other. Nothing when there is no room somewhere; HitPrimitive (router_copper.h) is then
// what was in the way. `across`: what may be ripped up is not in the way, and stays where it is.
std::optional<std::vector<RoutedPrimitive*>> CommitPath(const Path& path, bool across = false);

// Copper of the current net through which layers change at a point without a new via: a via there, or a pad with
// copper there on both. Null when there is none.
const PrimitiveHeader* FindOwnHole(Length x, Length y, int layerA, int layerB);

// For the search, by the router's own table of obstacles.
bool IsRunClear(const PathSegment& run);
// As IsRunClear; `mayDisplace`: what may be ripped up is not in the way.
enum class RoomForRun { Taken, Shared, Free };  // Free: no copper at all, not even of the current net
RoomForRun FindRoom(const PathSegment& run, bool mayDisplace);
bool IsViaClear(Length x, Length y, int layer);
// The connections that must give way to the path. False when something else is in its way.
bool FindDisplaced(const Path& path, std::vector<Connection*>& displaced);

}  // namespace kdx
