// back_trace.cpp: follows the marks of a search from the target back to the start.
#include "router/back_trace.h"

#include "router/grid_run.h"
#include "router/route_grid.h"

namespace kdx {

namespace {

constexpr std::size_t mostSegments = 1000;

bool AppendSegment(Path& path, WorldPoint from, WorldPoint to, int layer) {
  if (from == to) return true;
  if (path.size() == mostSegments) return false;
  path.push_back({from.X, from.Y, to.X, to.Y, layer});
  return true;
}

// The layer may change right at an end.
void KeepLayersOfEnds(Path& path, const PadExit& target, const PadExit& start) {
  if (path.empty() && target.Layer == start.Layer) return;
  // An empty path gets its first run here, so that `back()` below has something to read.
  if (path.empty() || path.front().Layer != target.Layer)
    path.insert(path.begin(), PointRun(target.From, target.Layer));
  if (path.back().Layer != start.Layer) path.push_back(PointRun(start.From, start.Layer));
}

}  // namespace

bool TraceBack(PathSearch& search, Path& path) {
  path.clear();
  int x = search.Found.X, y = search.Found.Y, layer = search.Found.Layer, code = search.Found.Arrival;
  const PadExit* last = FindExit(search.TargetExits, x, y, layer);
  if (!last || !AppendSegment(path, last->From, last->Bend, layer) || !AppendSegment(path, last->Bend, last->To, layer))
    return false;
  WorldPoint runStart{CellToBoard(x), CellToBoard(y)};
  while (code != StartMark) {
    const int direction = code;
    // A mark holds the direction of the move into its cell, so the way back subtracts it. Equal
    // marks in a row become one run.
    if (direction >= 1 && direction <= directionCount) {
      while (code == direction) {
        x -= directionX[direction];
        y -= directionY[direction];
        code = gridRun.Cells.Read(layer, x, y);
      }
      const WorldPoint runEnd{CellToBoard(x), CellToBoard(y)};
      if (!AppendSegment(path, runStart, runEnd, layer)) return false;
      runStart = runEnd;
    } else if (code > LayerChange && code <= LayerChange + int{BottomLayer}) {
      // A change of layer stays in the same cell: code 22 is 19 + 3, so the search came from layer
      // 3. The next run starts where the last one ended.
      layer = code - LayerChange;
      code = gridRun.Cells.Read(layer, x, y);
    } else {
      // Cells outside the map read as Blocked, so a trail that leaves it ends here as well.
      return false;
    }
  }
  const PadExit* first = FindExit(search.StartExits, x, y, layer);
  // An exit leads from its pad to the grid, so that of the start is walked backwards, after that
  // of the target was walked forwards.
  if (!first || !AppendSegment(path, first->To, first->Bend, layer) ||
      !AppendSegment(path, first->Bend, first->From, layer))
    return false;
  KeepLayersOfEnds(path, *last, *first);
  return true;
}

}  // namespace kdx
