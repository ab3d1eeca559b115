// route_grid.cpp: the grid that tracks are routed on, and its cells.
#include "router/route_grid.h"

#include <algorithm>
#include <cmath>

#include "boarddb/board.h"
#include "boarddb/settings.h"
#include "common/units.h"

namespace kdx {

namespace {

// Turns board lengths into steps of the route grid and back. Cells are counted from the coordinate
// origin, while the snapping to lines starts from an origin that is handed in or read from the
// board. The step is read from the router settings at each call.
double Grid() { return GetRouterSettings().RouteGrid; }

// The differences are taken in 64 bits, as two lengths far apart could overflow a Length. A tie
// goes to the lower line.
Length NearerOf(Length value, Length low, Length high) {
  return std::int64_t{value} - low <= std::int64_t{high} - value ? low : high;
}

}  // namespace

bool IsOnRouteGrid(Length value) {
  const double steps = value / Grid();
  return std::abs(std::nearbyint(steps) - steps) < 0.01;
}

int BoardToCell(Length value) { return static_cast<int>(std::nearbyint(value / Grid())); }
Length CellToBoard(int cell) { return ToLength(cell * Grid()); }

Length SnapToRouteGrid(Length value) {
  const double low = std::floor(value / Grid());
  return NearerOf(value, ToLength(low * Grid()), ToLength((low + 1) * Grid()));
}

Length SnapUpToRouteGrid(Length value, Length origin) {
  const double steps = std::trunc((double(value) - origin) / Grid());
  const Length line = ToLength(origin + steps * Grid());
  return line >= value ? line : ToLength(origin + (steps + 1) * Grid());
}

// The mirror case: 30 keeps 20, and -30 goes from -20 on to -40.
Length SnapDownToRouteGrid(Length value, Length origin) {
  const double steps = std::trunc((double(value) - origin) / Grid());
  const Length line = ToLength(origin + steps * Grid());
  return line <= value ? line : ToLength(origin + (steps - 1) * Grid());
}

Length NearestLineUp(Length value, Length origin) {
  const Length low = SnapDownToRouteGrid(value, origin), high = SnapUpToRouteGrid(value, origin);
  return std::int64_t{high} - value <= std::int64_t{value} - low ? high : low;
}

namespace {

Length NearestLine(Length value, Length origin) {
  return NearerOf(value, SnapDownToRouteGrid(value, origin), SnapUpToRouteGrid(value, origin));
}

}  // namespace

Length SnapXToRouteGrid(Length x) { return NearestLine(x, GetOriginX()); }
Length SnapYToRouteGrid(Length y) { return NearestLine(y, GetOriginY()); }

// The test comes first because clamping would let a NaN through.
double UsableRouteGrid(double grid) {
  return std::isfinite(grid) ? std::clamp<double>(grid, finestRouteGrid, coarsestRouteGrid) : Mil(20);
}

}  // namespace kdx
