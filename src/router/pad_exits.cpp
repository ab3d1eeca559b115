// pad_exits.cpp: finds and tests the runs between a pad and the grid.
#include "router/pad_exits.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <set>
#include <tuple>
#include <utility>
#include <variant>

#include "boarddb/pad.h"
#include "boarddb/settings.h"
#include "clearance/record_shapes.h"
#include "geometry/distances.h"
#include "netlist/net_utilities.h"
#include "router/grid_run.h"
#include "router/path_commit.h"
#include "router/route_grid.h"
#include "router/route_run.h"
#include "router/router_copper.h"
#include "router/track_lines.h"

namespace kdx {

// Lists the grid cells where a track can leave a pad or the copper joined to it, and tests the
// short run to a cell only when asked. FindPadExits gathers the pad's own cells, then those of up
// to ten joined pieces, the nearest to the other end first, and drops repeated cells. FindExit
// looks a cell up again; IsExitClear tries several shapes of run and keeps the outcome in the
// exit.
PadSides GetPadSides(const Pad* pad, int layer) {
  PadSides sides{GetPadExtentXOnLayer(pad, layer), GetPadExtentYOnLayer(pad, layer)};
  if (pad->Rotation == 90 || pad->Rotation == 270) std::swap(sides.X, sides.Y);
  return sides;
}

namespace {

constexpr int reachBeyondPad = 2;  // grid steps from where a track has passed the pads beside it

void AddExitsOnLayer(const Pad* pad, int layer, std::vector<PadExit>& exits) {
  const WorldPoint centre{pad->X, pad->Y};
  const int middleX = BoardToCell(pad->X), middleY = BoardToCell(pad->Y);
  const int code = gridRun.Cells.Read(layer, middleX, middleY);  // blocked where foreign copper crosses the pad
  // This exit is Clear from the start, so IsExitClear never tests it. A Blocked centre goes on to
  // the cells around the pad instead.
  if (IsOnRouteGrid(pad->X) && IsOnRouteGrid(pad->Y) && code != Blocked) {
    exits.push_back({middleX, middleY, layer, 0, centre, centre, centre, pad, PadExit::Clear});
    return;
  }
  const double grid = GetRouterSettings().RouteGrid;
  const PadSides sides = GetPadSides(pad, layer);
  const Length past = ClearanceToPad();
  // The division is cut to whole steps before the margin is added: a side of 60, 10 past it and a
  // grid of 25 give 40 / 25, so 1 + 2 = 3 cells each way.
  const int reachX = static_cast<int>((sides.X / 2 + past) / grid) + reachBeyondPad;
  const int reachY = static_cast<int>((sides.Y / 2 + past) / grid) + reachBeyondPad;
  for (int y = middleY - reachY; y <= middleY + reachY; ++y)
    for (int x = middleX - reachX; x <= middleX + reachX; ++x) {
      const WorldPoint to{CellToBoard(x), CellToBoard(y)};
      const double length = std::hypot(double(to.X) - centre.X, double(to.Y) - centre.Y);
      // Steps is the straight distance, even if the run gets a bend later: a cell 3 steps across
      // and 4 up counts 5.
      exits.push_back({x, y, layer, static_cast<int>(std::nearbyint(length / grid)), centre, to, to, pad});
    }
}

// Where a run along a long pad, which may lie at any angle, has left the pads beside it behind and can turn to the
// exit.
std::vector<WorldPoint> FindTurns(const PadExit& exit) {
  const Pad* const pad = exit.Pad;
  const Length sizeX = GetPadExtentXOnLayer(pad, exit.Layer), sizeY = GetPadExtentYOnLayer(pad, exit.Layer);
  const double half = std::max(sizeX, sizeY) / 2, past = ClearanceToPad();
  // The direction of the longer side: a pad at rotation 0 that is longer in Y gets 90 degrees, so
  // (x, y) points along Y.
  const double angle = (pad->Rotation + (sizeX > sizeY ? 0 : 90)) * std::numbers::pi / 180;
  double x = std::cos(angle), y = std::sin(angle);
  // How far the exit lies from the centre along that direction; below zero it is beyond the
  // opposite end, and the direction is turned round.
  const double along = (double(exit.To.X) - pad->X) * x + (double(exit.To.Y) - pad->Y) * y;
  if (sizeX == sizeY || std::abs(along) <= half) return {};
  if (along < 0) x = -x, y = -y;
  std::vector<WorldPoint> turns;
  // The nearer turn comes first, and IsExitClear tries the second only if the first is taken or
  // has a price.
  for (const double reach : {half + past / 2, half + past})
    turns.push_back({ToLength(pad->X + x * reach), ToLength(pad->Y + y * reach)});
  return turns;
}

}  // namespace

namespace {

constexpr std::size_t mostJoined = 10;  // pieces that have exits of their own

void AddExits(const Pad* pad, std::vector<PadExit>& exits) {
  for (int layer = TopLayer; layer <= BottomLayer; ++layer)
    if (IsRoutingLayer(layer) && (pad->Layer == MultiLayer || pad->Layer == layer)) AddExitsOnLayer(pad, layer, exits);
}

// The grid points along it.
void AddExits(const Track* track, std::vector<PadExit>& exits) {
  if (!IsRoutingLayer(track->Layer)) return;
  // The added step avoids a division by zero for a short track and keeps the points less than a
  // grid step apart: a length of 110 on a grid of 25 gives 5 steps of 22.
  const int steps = static_cast<int>(GetCopperLength(track) / GetRouterSettings().RouteGrid) + 1;
  for (int step = 0; step <= steps; ++step) {
    const double part = double(step) / steps;
    const int x = BoardToCell(ToLength(std::lerp(track->X1, track->X2, part))),
              y = BoardToCell(ToLength(std::lerp(track->Y1, track->Y2, part)));
    const WorldPoint to{CellToBoard(x), CellToBoard(y)};
    // Neighbouring steps can fall into one cell; RemoveDoubles takes out the repeats. Without a
    // pad, IsExitClear tries the straight run alone.
    exits.push_back({x, y, track->Layer, 0, NearestOnTrack(track, to), to, to, nullptr});
  }
}

struct JoinedPiece {
  std::variant<const Pad*, const Track*> Copper;
  WorldPoint Nearest;  // to the other end
  double Way;
};

// The nearest ones first, without the pad itself.
std::vector<JoinedPiece> SortJoined(Pad* pad, WorldPoint otherEnd) {
  std::vector<JoinedPiece> pieces;
  const auto add = [&](auto* copper, WorldPoint nearest) {
    pieces.push_back({copper, nearest, Distance(nearest.X, nearest.Y, otherEnd.X, otherEnd.Y)});
  };
  const FixedCopper& joined = gridRun.Fixed.Around(pad);
  for (const Pad* each : joined.Pads)
    if (each != pad) add(each, {each->X, each->Y});
  for (const Track* each : joined.Tracks)
    if (GetCopperLength(each) > 0) add(each, NearestOnTrack(each, otherEnd));
  // Stable, so that at equal distance pads stay before tracks and the choice of the nearest ones
  // does not waver.
  std::ranges::stable_sort(pieces, {}, &JoinedPiece::Way);
  return pieces;
}

// Where two exits lead to one point, the first one stays.
void RemoveDoubles(std::vector<PadExit>& exits) {
  std::set<std::tuple<int, int, int>> known;
  std::erase_if(exits, [&](const PadExit& exit) { return !known.emplace(exit.X, exit.Y, exit.Layer).second; });
}

}  // namespace

std::vector<PadExit> FindPadExits(Pad* pad, WorldPoint otherEnd) {
  std::vector<PadExit> exits;
  AddExits(pad, exits);
  std::vector<JoinedPiece> joined = SortJoined(pad, otherEnd);
  // The pad alone gives no cell twice on a layer, so there are no doubles to remove.
  if (joined.empty()) return exits;
  joined.resize(std::min(joined.size(), mostJoined));
  for (const JoinedPiece& piece : joined)
    std::visit([&](const auto* copper) { AddExits(copper, exits); }, piece.Copper);
  RemoveDoubles(exits);
  return exits;
}

WorldPoint FindNearestJoined(Pad* pad, WorldPoint otherEnd) {
  const std::vector<JoinedPiece> joined = SortJoined(pad, otherEnd);
  // At equal distance the centre of the pad is kept.
  const bool isNearer = !joined.empty() && joined[0].Way < Distance(pad->X, pad->Y, otherEnd.X, otherEnd.Y);
  return isNearer ? joined[0].Nearest : WorldPoint{pad->X, pad->Y};
}

PadExit* FindExit(std::vector<PadExit>& exits, int x, int y, int layer) {
  const auto found = std::find_if(exits.begin(), exits.end(), [&](const PadExit& exit) {
    return exit.X == x && exit.Y == y && exit.Layer == layer;
  });
  // The pointer leads into the vector and holds only as long as nothing is added to it or removed.
  return found == exits.end() ? nullptr : &*found;
}

bool IsExitClear(PadExit& exit, bool mayDisplace) {
  // The first outcome stands, also for a later call with another mayDisplace.
  if (exit.State != PadExit::Untested) return exit.State == PadExit::Clear;
  exit.State = PadExit::Taken;
  // Only `from` is a reference; `to` is a copy. When exit.From is moved further down, test starts
  // from the new place.
  const WorldPoint &from = exit.From, to = exit.To;
  const auto test = [&](WorldPoint bend) {
    // With the bend at `to`, the second run has no length, and the test without displacing skips
    // it.
    const Path run = {{from.X, from.Y, bend.X, bend.Y, exit.Layer}, {bend.X, bend.Y, to.X, to.Y, exit.Layer}};
    int price = 0;
    if (mayDisplace) {
      std::vector<Connection*> displaced;
      if (!FindDisplaced(run, displaced)) return;
      for (const Connection* connection : displaced) price += MemoryOf(connection).CrossingCost;
    } else if (!IsRunClear(run[0]) || (bend != to && !IsRunClear(run[1]))) {
      return;
    }
    // A later shape replaces an earlier one only if it is cheaper.
    if (exit.State == PadExit::Clear && price >= exit.Price) return;
    exit.State = PadExit::Clear;
    exit.Price = price;
    exit.Bend = bend;
  };
  test(to);
  // A straight run without a price can't be bettered, and an exit to a track has no pad sides to
  // follow.
  if (!exit.Pad || (exit.State == PadExit::Clear && exit.Price == 0)) return exit.State == PadExit::Clear;
  const PadSides sides = GetPadSides(exit.Pad, exit.Layer);
  // From (0, 0) to (50, 20) on a pad that is wider in X, the bend lies at (50, 0): along the pad
  // first, then across.
  if (from.X != to.X && from.Y != to.Y) test(sides.X >= sides.Y ? WorldPoint{to.X, from.Y} : WorldPoint{from.X, to.Y});
  for (const WorldPoint& turn : FindTurns(exit))
    if (exit.State == PadExit::Taken || exit.Price > 0) test(turn);
  // Where something lies across the middle of the pad, a track may begin beside it.
  if (exit.State == PadExit::Taken && DistanceToShape(BuildShape(exit.Pad, exit.Layer), to.X, to.Y) <= 0) {
    // The run shrinks to a point on the pad's own copper, so what crosses the centre no longer
    // counts.
    exit.From = to;
    test(to);
  }
  return exit.State == PadExit::Clear;
}

}  // namespace kdx
