// line_patterns.cpp: straight runs, slants, corners and detours between two pads.
#include "router/line_patterns.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "boarddb/settings.h"
#include "common/progress.h"
#include "router/probes.h"
#include "router/route_grid.h"
#include "router/route_run.h"
#include "router/router_copper.h"
#include "router/row_routes.h"

namespace kdx {

namespace {

// Tries simple shapes for the connection loaded in `connectionEnds`, on the horizontal and
// vertical layers of `routeRun`. Straight and slanted runs are computed from the pads; the others
// send probes out of both pads and look for a place where these can be joined. Row and column
// versions share one function that takes a lane. The pieces are put together from A to B and go
// through LayPath, whose refusal makes the search go on to the next place or shape. Patterns may
// swap the two ends, so none may rely on which pad was A before.
constexpr Length nearlyStraight = 100 * unitsPerMil;
constexpr int mostCornerRetries = 5;

Lane Row() { return {routeRun.HorizontalLayer, false}; }
Lane Column() { return {routeRun.VerticalLayer, true}; }

// Swaps the shared ends themselves, so points must be read with EndA and EndB after this call, not
// before.
void OrderEnds(const Lane& lane) {
  if (lane.Along(EndA()) > lane.Along(EndB())) SwapRouteEnds();
}

// Both outer paths start at their pads. The last is therefore walked backwards with each piece
// turned round: b-p, p-q becomes q-p, p-b, and the whole leads from A to B.
Path Joined(Path first, const Path& middle, Path last) {
  first.insert(first.end(), middle.begin(), middle.end());
  for (auto run = last.rbegin(); run != last.rend(); ++run)
    first.push_back({run->X2, run->Y2, run->X1, run->Y1, run->Layer});
  return first;
}

// --- Both pads in one row or column

bool RouteInLine(const Lane& lane) {
  OrderEnds(lane);
  const WorldPoint a = EndA(), b = EndB();
  if (lane.Across(a) != lane.Across(b) || lane.Along(a) == lane.Along(b) || !AreEndsOnLayer(lane.Layer)) return false;
  const auto [smaller, larger] = std::minmax({GetEndSizeAcross(0, lane), GetEndSizeAcross(1, lane)});
  // Half the pad and its clearance, rounded up to the grid, so that a run at this distance passes
  // beside the pad.
  const auto offsetFor = [](Length size) {
    return SnapUpToRouteGrid(ToLength(std::nearbyint(size / 2.0)) + ClearanceToPad(), 0);
  };
  // The offset for the smaller pad comes first as the shorter way round, and each offset is tried
  // on both sides.
  for (const Length size : {smaller, larger})
    for (const int side : {1, -1})
      if (RouteStraightOrHump(lane, a, b, side * offsetFor(size))) return true;
  // Pads beside the grid are joined through their middles.
  return LayPath(MakePath({a, b}, lane.Layer)) || AddBracketRoute(lane, a, b, offsetFor(larger));
}
bool RouteRowPattern() { return RouteInLine(Row()); }
bool RouteColumnPattern() { return RouteInLine(Column()); }

// --- Nearly so

bool AreNearlyInLine(const Lane& lane) {
  // Widened to 64 bits, since the difference of two far coordinates may not fit a Length.
  return std::abs(std::int64_t{lane.Across(EndA())} - lane.Across(EndB())) <= nearlyStraight &&
         AreEndsOnLayer(lane.Layer);
}

// Straight, a slant in the middle, and straight again.
bool RouteDiagonal(const Lane& lane) {
  if (!AreNearlyInLine(lane)) return false;
  OrderEnds(lane);
  const WorldPoint a = EndA(), b = EndB();
  const Length length = lane.Along(b) - lane.Along(a), step = std::abs(lane.Across(b) - lane.Across(a));
  // The step is at most `nearlyStraight` and the length is more, so the slant fits between the
  // pads. Without a step there is nothing to slant.
  if (length <= nearlyStraight || step == 0) return false;
  // The slant is centred and goes as far along as across, which makes it 45 degrees. With 1000 mil
  // along from 0 and a step of 60, it begins at 470 and ends at 530.
  const Length turn = lane.Along(a) + ToLength(std::nearbyint(length / 2.0)) - ToLength(std::nearbyint(step / 2.0));
  return LayPath(MakePath({a, lane.At(turn, lane.Across(a)), lane.At(turn + step, lane.Across(b)), b}, lane.Layer));
}
bool RouteRowDiagonalPattern() { return RouteDiagonal(Row()); }
bool RouteColumnDiagonalPattern() { return RouteDiagonal(Column()); }

// Tries a run between two probes on the lines of the grid, from the middle between `low` and `high` outwards. The run
// goes across `lane`, along which both probes came.
bool JoinProbes(const ProbeList& fromA, const ProbeList& fromB, const Lane& lane, int runLayer, Length low,
                Length high) {
  // Halved before adding, so that the sum cannot overflow.
  const Length middle = SnapDownToRouteGrid(low / 2 + high / 2, lane.OriginAlong());
  const double grid = GetRouterSettings().RouteGrid;
  for (int step = 0; !OperationAborted; ++step) {
    // Steps 0, 1, 2, 3, 4 give the middle, then +1, -1, +2 and -2 grid lines.
    const Length out = ToLength((step + 1) / 2 * grid), place = step % 2 ? middle + out : middle - out;
    // Gives up only when both sides have left the range; until then the side that is already
    // outside is still tried.
    if (std::int64_t{middle} - out < low && std::int64_t{middle} + out > high) return false;
    const auto a = FindPointOnProbe(fromA, lane, place), b = FindPointOnProbe(fromB, lane, place);
    // A place counts only if both probes reach it, and even then the whole path may find no room;
    // the search then moves on.
    if (a && b &&
        LayPath(Joined(ConnectPadToPoint(fromA, *a), MakePath({*a, *b}, runLayer), ConnectPadToPoint(fromB, *b))))
      return true;
  }
  return false;
}

// Both pads leave their row, to a common one beside it.
bool RouteBesideLine(const Lane& lane) {
  if (!AreNearlyInLine(lane)) return false;
  OrderEnds(lane);
  // The probes leave at right angles to the pads' row but stay on its layer, so the joining run
  // needs no change of layer.
  const Lane across{lane.Layer, !lane.IsColumn};
  const WorldPoint a = EndA(), b = EndB();
  for (const int side : {1, -1}) {
    const auto probe = [&](WorldPoint start, WorldPoint target) {
      return RunProbe(across, start, ToLength(std::int64_t{across.Along(start)} + side * largestSideStep),
                      across.Across(target));
    };
    const ProbeList fromA = probe(a, b), fromB = probe(b, a);
    // The range takes in both pads and both probe ends, whichever way the probes went and however
    // far they got.
    const auto [low, high] =
        std::minmax({across.Along(a), across.Along(b), across.Along(fromA.End()), across.Along(fromB.End())});
    if (JoinProbes(fromA, fromB, across, lane.Layer, low, high)) return true;
  }
  return false;
}
bool RouteRowProbePattern() { return RouteBesideLine(Row()); }
bool RouteColumnProbePattern() { return RouteBesideLine(Column()); }

// --- One corner

struct ExtraObstacleScope {
  // Clears the obstacle on every way out of RouteCorner, so that it does not stand in the way of
  // later routes.
  ~ExtraObstacleScope() { ClearExtraObstacle(); }
};

// Out of `from` along the lane, out of `to` along the other one, and a via where the two meet. Where it has no room,
// the probes avoid the place the next time.
bool RouteCorner(const Lane& lane, const Lane& other, WorldPoint from, WorldPoint to) {
  const ExtraObstacleScope obstacle;
  // Aims past the target by `largestSideStep`, so that a probe can still meet the other one when
  // that has stepped aside.
  const auto beyond = [](Length start, Length target) {
    return ToLength(std::int64_t{target} + (target >= start ? largestSideStep : -largestSideStep));
  };
  std::optional<WorldPoint> avoided;
  for (int retry = 0; retry < mostCornerRetries && !OperationAborted; ++retry) {
    const ProbeList first = RunProbe(lane, from, beyond(lane.Along(from), lane.Along(to)), lane.Across(to), avoided);
    const ProbeList last = RunProbe(other, to, beyond(other.Along(to), other.Along(from)), other.Across(from), avoided);
    const std::optional<WorldPoint> corner = IntersectProbeLists(first, last);
    if (!corner) return false;
    // The obstacle of the last try is meant for the probes alone and must be gone before copper is
    // laid.
    ClearExtraObstacle();
    if (LayPath(Joined(ConnectPadToPoint(first, *corner), {}, ConnectPadToPoint(last, *corner)))) return true;
    avoided = corner;
    SetExtraObstacleCircle(corner->X, corner->Y, ToLength(GetRouterSettings().RouteGrid) / 2);
  }
  return false;
}

bool CanLeave(int pad, int layer) { return pad == layer || pad == MultiLayer; }

bool RouteOneCornerPattern() {
  OrderEnds(Row());
  const auto horizontalFirst = [] {
    return CanLeave(connectionEnds.EndALayer, routeRun.HorizontalLayer) &&
           CanLeave(connectionEnds.EndBLayer, routeRun.VerticalLayer) && RouteCorner(Row(), Column(), EndA(), EndB());
  };
  const auto verticalFirst = [] {
    return CanLeave(connectionEnds.EndALayer, routeRun.VerticalLayer) &&
           CanLeave(connectionEnds.EndBLayer, routeRun.HorizontalLayer) && RouteCorner(Column(), Row(), EndA(), EndB());
  };
  // With A on the left, this first tries the corner level with the lower pad. For A at (0, 0) and
  // B at (500, 300) straight probes meet at (500, 0); for A at (0, 300) and B at (500, 0), at (0,
  // 0).
  if (EndB().Y > EndA().Y) return horizontalFirst() || verticalFirst();
  return verticalFirst() || horizontalFirst();
}

// --- Two corners

// Runs out of both pads along the lane, joined by one across it. `sideA`, `sideB`: 1 for rightwards or upwards.
bool RouteTwoCorners(const Lane& lane, int acrossLayer, int sideA, int sideB) {
  if (!AreEndsOnLayer(lane.Layer)) return false;
  const WorldPoint a = EndA(), b = EndB();
  const auto [low, high] = std::minmax({lane.Along(a), lane.Along(b)});
  const auto endOf = [&, l = low, h = high](int side) {
    return ToLength(side > 0 ? std::int64_t{h} + largestSideStep : std::int64_t{l} - largestSideStep);
  };
  const ProbeList fromA = RunProbe(lane, a, endOf(sideA), lane.Across(b));
  const ProbeList fromB = RunProbe(lane, b, endOf(sideB), lane.Across(a));
  // Opposite sides make a Z with the crossing run between the pads. Equal sides make a U, whose
  // crossing run lies beyond the outer pad: with pads at 0 and 1000 and side 1, from 1000 to
  // `largestSideStep` farther.
  if (sideA != sideB) return JoinProbes(fromA, fromB, lane, acrossLayer, low, high);
  return sideA > 0 ? JoinProbes(fromA, fromB, lane, acrossLayer, high, endOf(1))
                   : JoinProbes(fromA, fromB, lane, acrossLayer, endOf(-1), low);
}

bool RouteTwoCornerPattern() {
  // Pads in one row or column have no room between them for a Z in both directions.
  if (EndA().X == EndB().X || EndA().Y == EndB().Y) return false;
  OrderEnds(Row());
  if (RouteTwoCorners(Row(), routeRun.VerticalLayer, 1, -1)) return true;
  // The ends are ordered by X only, so here the direction from A to B has to be worked out for the
  // probes to run towards each other.
  const int up = EndB().Y > EndA().Y ? 1 : -1;
  return RouteTwoCorners(Column(), routeRun.HorizontalLayer, up, -up);
}

// The four U shapes: open to the left, right, bottom and top in turn.
bool RouteTwoCornerVariants() {
  OrderEnds(Row());
  for (const int side : {1, -1})
    if (RouteTwoCorners(Row(), routeRun.VerticalLayer, side, side)) return true;
  for (const int side : {1, -1})
    if (RouteTwoCorners(Column(), routeRun.HorizontalLayer, side, side)) return true;
  return false;
}

}  // namespace

std::span<const LinePattern> GetLinePatterns() {
  // Static, because the returned span only points to the array. The order goes from plain runs to
  // detours.
  static constexpr LinePattern patterns[] = {
      RouteRowPattern,        RouteColumnPattern,      RouteRowDiagonalPattern, RouteColumnDiagonalPattern,
      RouteRowProbePattern,   RouteColumnProbePattern, RouteOneCornerPattern,   RouteTwoCornerPattern,
      RouteTwoCornerVariants,
  };
  return patterns;
}

}  // namespace kdx
