// straight_wires.cpp: looks for bends that avoid odd angles.
#include "router/straight_wires.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>
#include <utility>

#include "clearance/current_net.h"
#include "common/units.h"
#include "geometry/distances.h"
#include "router/router_copper.h"

namespace kdx {

namespace {

using Points = std::vector<WorldPoint>;

constexpr int sameAngle = 20;            // units that roundings may take an end aside
constexpr std::size_t mostRunsAway = 4;  // from where a wire may leave its way, to where it comes back
constexpr int partsOfRun = 4;
constexpr Length longestDetour = Mil(60);
// By half right angles: 0 is straight on, 4 straight back.
constexpr std::array<Length, 5> cornerCost = {0, Mil(2), Mil(10), Mil(100), Mil(10'000)};

bool IsOdd(WorldPoint from, WorldPoint to) {
  const double x = std::abs(double(to.X) - from.X), y = std::abs(double(to.Y) - from.Y);
  return std::min({x, y, std::abs(x - y)}) > sameAngle;
}

Length CostOfCorner(WorldPoint before, WorldPoint corner, WorldPoint after) {
  const double ax = double(corner.X) - before.X, ay = double(corner.Y) - before.Y, bx = double(after.X) - corner.X,
               by = double(after.Y) - corner.Y;
  const double angle = std::abs(std::atan2(ax * by - ay * bx, ax * bx + ay * by));
  return cornerCost[std::lround(angle * 4 / std::numbers::pi)];
}

// Its length, with the corners that it makes with what meets it at its ends.
double CostOf(const Points& way, const Wire& wire) {
  double cost = 0;
  for (std::size_t i = 1; i < way.size(); ++i) {
    cost += Distance(way[i - 1].X, way[i - 1].Y, way[i].X, way[i].Y);
    if (i > 1) cost += CostOfCorner(way[i - 2], way[i - 1], way[i]);
  }
  for (const WorldPoint other : wire.Others[0]) cost += CostOfCorner(other, way[0], way[1]);
  for (const WorldPoint other : wire.Others[1]) cost += CostOfCorner(way[way.size() - 2], way.back(), other);
  return cost;
}

// A place on a wire, and the number of the first of its points that come after it.
struct Place {
  WorldPoint At;
  std::size_t Next;
};

// Places on the runs around an odd one, whose ends have the numbers `odd` - 1 and `odd`.
std::vector<Place> FindPlaces(const Points& way, std::size_t odd, bool isBefore) {
  std::vector<Place> places;
  const std::size_t low = isBefore ? odd - std::min(odd, mostRunsAway) : odd;
  const std::size_t high = isBefore ? odd - 1 : std::min(odd + mostRunsAway, way.size()) - 1;
  for (std::size_t i = low; i <= high; ++i) {
    places.push_back({way[i], i + 1});
    if (i == high || IsOdd(way[i], way[i + 1])) continue;
    const Length x = way[i + 1].X - way[i].X, y = way[i + 1].Y - way[i].Y;
    const Length steps = std::max(std::abs(x), std::abs(y));
    const auto sign = [](Length value) { return value > sameAngle ? 1 : value < -sameAngle ? -1 : 0; };
    for (int part = 1; part < partsOfRun; ++part) {
      const Length step = static_cast<Length>(std::int64_t{steps} * part / partsOfRun);
      places.push_back({{way[i].X + sign(x) * step, way[i].Y + sign(y) * step}, i + 1});
    }
  }
  return places;
}

// The bends between two places that need no odd angle: one bend, or two in the middle.
std::vector<Points> FindBends(WorldPoint a, WorldPoint b) {
  if (!IsOdd(a, b)) return {{}};
  const Length dx = b.X - a.X, dy = b.Y - a.Y, slant = std::min(std::abs(dx), std::abs(dy));
  const WorldPoint by{dx > 0 ? slant : -slant, dy > 0 ? slant : -slant};
  const WorldPoint rest{dx - by.X, dy - by.Y};
  const WorldPoint halfBy{by.X / 2, by.Y / 2}, halfRest{rest.X / 2, rest.Y / 2};
  return {{{a.X + by.X, a.Y + by.Y}},
          {{b.X - by.X, b.Y - by.Y}},
          {{a.X + halfRest.X, a.Y + halfRest.Y}, {a.X + halfRest.X + by.X, a.Y + halfRest.Y + by.Y}},
          {{a.X + halfBy.X, a.Y + halfBy.Y}, {a.X + halfBy.X + rest.X, a.Y + halfBy.Y + rest.Y}}};
}

void AddPoint(Points& way, WorldPoint point) {
  if (!way.empty() && way.back() == point) return;
  if (way.size() > 1 && CostOfCorner(way[way.size() - 2], way.back(), point) == 0 && !IsOdd(way.back(), point) &&
      !IsOdd(way[way.size() - 2], point))
    way.pop_back();
  way.push_back(point);
}

struct Way {
  Points Through;
  double Cost;
};

// The cheapest first.
std::vector<Way> FindWays(const Wire& wire, const Points& old, std::size_t odd) {
  const double most = CostOf(old, wire) + longestDetour;
  std::vector<Way> ways;
  for (const Place& from : FindPlaces(old, odd, true))
    for (const Place& to : FindPlaces(old, odd, false))
      for (const Points& bends : FindBends(from.At, to.At)) {
        Points points;
        for (std::size_t i = 0; i < from.Next; ++i) AddPoint(points, old[i]);
        AddPoint(points, from.At);
        for (const WorldPoint bend : bends) AddPoint(points, bend);
        AddPoint(points, to.At);
        for (std::size_t i = to.Next; i < old.size(); ++i) AddPoint(points, old[i]);
        if (points.size() < 2) continue;
        const double cost = CostOf(points, wire);
        if (cost <= most) ways.push_back({std::move(points), cost});
      }
  std::ranges::stable_sort(ways, {}, &Way::Cost);
  return ways;
}

// What both have in common needs no test.
bool IsClear(const Points& way, const Points& old, int layer) {
  for (std::size_t i = 1; i < way.size(); ++i) {
    const WorldPoint from = way[i - 1], to = way[i];
    if (std::ranges::search(old, std::array{from, to}).empty() &&
        !IsTrackSegmentClear(from.X, from.Y, to.X, to.Y, layer))
      return false;
  }
  return true;
}

}  // namespace

bool HasOddAngles(const Wire& wire) {
  for (std::size_t i = 1; i < wire.Points.size(); ++i)
    if (IsOdd(wire.Points[i - 1], wire.Points[i])) return true;
  return false;
}

std::vector<WorldPoint> FindStraighterWay(const Wire& wire) {
  SetCurrentConnection(wire.Connection);
  if (wire.Width != NetTrackWidth()) return {};
  Points way = wire.Points;
  bool isStraighter = false;
  for (std::size_t odd = 1; odd < way.size(); ++odd) {
    if (!IsOdd(way[odd - 1], way[odd])) continue;
    const std::vector<Way> ways = FindWays(wire, way, odd);
    const auto found =
        std::ranges::find_if(ways, [&](const Way& other) { return IsClear(other.Through, way, wire.Layer); });
    if (found == ways.end()) continue;
    way = found->Through;
    isStraighter = true;
    odd = 0;
  }
  return isStraighter ? way : Points();
}

}  // namespace kdx
