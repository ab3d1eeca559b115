// free_positions.cpp: candidates beside occupied boxes, and what they cost.
#include "placer/free_positions.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <tuple>

#include "boarddb/board.h"
#include "boarddb/settings.h"
#include "common/units.h"
#include "geometry/distances.h"

namespace kdx {

namespace {

// Keeps the first one of the cheapest.
template <class Cost>
struct Best {
  // Empty until the first offer; Least means nothing before that. On equal cost the earlier offer
  // stays, so the order of offers decides ties.
  std::optional<WorldPoint> Place;
  Cost Least{};
  void Offer(WorldPoint place, const Cost& cost) {
    if (Place && !(cost < Least)) return;
    Place = place;
    Least = cost;
  }
};

}  // namespace

// The lower bound keeps the grid above zero, which the divisions and the loops stepping by it rely
// on.
Length GetPlacementGrid() { return std::clamp(GetPlacementSettings().PlacementGrid, Mil(1), Mil(1000)); }
double GetExactPlacementGrid() {
  const double grid = GetPlacementGrid();
  // Rounds the grid to a thousandth of a millimetre and converts it back. Only when that lands
  // within half a unit of the stored value is the grid taken as metric; otherwise the whole number
  // stands.
  const double metric = MmToRealUnits(std::nearbyint(RealUnitsToMm(grid) * 1000) / 1000);
  return std::abs(metric - grid) <= 0.5 ? metric : grid;
}

WorldPoint OnExactGrid(WorldPoint place) {
  const auto exact = [grid = GetPlacementGrid(), step = GetExactPlacementGrid()](Length at, Length origin) {
    const double line = std::nearbyint((double(at) - origin) / grid);
    return std::abs(at - (origin + line * grid)) > 2 ? at : ToLength(origin + line * step);
  };
  return {exact(place.X, GetOriginX()), exact(place.Y, GetOriginY())};
}

Length LeastPlacementClearance() { return 2 * std::clamp(GetDesignRuleSettings().PadClearance, 0, Mil(500)); }

Length GetPlacementClearance(bool isLarge) {
  const PlacementSettings& settings = GetPlacementSettings();
  // The lower bound is at most 1000 mil, so it cannot exceed the upper one, as clamp requires.
  return std::clamp(isLarge ? settings.LargeComponentClearance : settings.SmallComponentClearance,
                    LeastPlacementClearance(), Mil(10'000));
}

Length FreePositions::SnapNearest(Length value) const { return NearestOnGrid(value, 0, grid_); }
Length FreePositions::SnapUp(Length value) const { return ToLength(std::ceil(double(value) / grid_) * grid_); }
Length FreePositions::SnapBest(Length value) const {
  const Length up = SnapUp(value), nearest = SnapNearest(value);
  return std::abs(up - value) < std::abs(nearest - value) ? up : nearest;
}

// Must come before Occupy, since it drops all boxes and builds a new raster for the area.
void FreePositions::Start(const WorldBox& area) {
  area_ = area;
  occupied_.clear();
  raster_ = BoxRaster(area);
}

// The list supplies the sides that Find tries, the raster answers overlap queries; both must hold
// the same boxes. The owner number is always 0 because IsFree accepts every owner.
void FreePositions::Occupy(const WorldBox& box) {
  occupied_.push_back(box);
  raster_.Add(box, 0);
}

void FreePositions::RaiseTop(Length top) { area_.Y2 = std::max(area_.Y2, top); }

bool FreePositions::IsFree(const WorldBox& box, WorldPoint at, bool insideArea) const {
  const WorldBox placed = ShiftBox(box, at);
  if (insideArea && (placed.X1 < area_.X1 || placed.X2 > area_.X2 || placed.Y1 < area_.Y1 || placed.Y2 > area_.Y2))
    return false;
  return !raster_.HasOverlap(placed, [](int) { return true; });  // touching is allowed
}

std::optional<WorldPoint> FreePositions::FindBesideLine(const WorldBox& box, Length lineX, WorldPoint target) const {
  constexpr Length farthest = Mil(4000);
  const Length bottom = SnapUp(area_.Y1);
  // Widens the distance one grid step at a time and stops at the first one with a free place, so
  // later offsets are not compared.
  for (Length offset = 0; offset <= farthest; offset += grid_) {
    Best<std::tuple<Length, Length, Length>> best;
    for (Length y = bottom; y <= area_.Y2; y += grid_)
      for (Length x : {SnapUp(lineX + offset), SnapNearest(lineX - offset)}) {
        // The area is not checked here, so a box may stick out of it.
        if (!IsFree(box, {x, y}, false)) continue;
        const WorldPoint centre = MiddleOf(ShiftBox(box, {x, y}));
        // Tuples compare in order: distance of the centre from the line first, then the target's
        // x, then its y.
        best.Offer({x, y}, {std::abs(centre.X - lineX), std::abs(centre.X - target.X), std::abs(centre.Y - target.Y)});
      }
    if (best.Place) return best.Place;
  }
  return std::nullopt;
}

std::optional<WorldPoint> FreePositions::Find(const WorldBox& box, WorldPoint target,
                                              std::span<const WorldBox> neighbours) const {
  const auto distance = [&](WorldPoint place, int xShare) {
    const WorldPoint centre = MiddleOf(ShiftBox(box, place));
    // Sideways distance counts less than vertical: with a share of 3, 300 across and 100 up cost
    // 100 + 50 = 150.
    return std::abs(double(centre.Y) - target.Y) / 2 + std::abs(double(centre.X) - target.X) / xShare;
  };
  // Reference points that put the box beside another one; those that align the two edges.
  const auto rightOf = [&](const WorldBox& r) { return SnapUp(SubtractLengths(r.X2, box.X1)); };
  // Taking off half a grid step makes the nearest line one that does not reach into the other box.
  // On a grid of 10, 47 becomes 42 and snaps to 40; snapping 47 directly would give 50 and
  // overlap.
  const auto leftOf = [&](const WorldBox& r) { return SnapNearest(SubtractLengths(r.X1, box.X2) - grid_ / 2); };
  const auto above = [&](const WorldBox& r) { return SnapUp(SubtractLengths(r.Y2, box.Y1)); };
  const auto below = [&](const WorldBox& r) { return SnapNearest(SubtractLengths(r.Y1, box.Y2) - grid_ / 2); };
  const auto lefts = [&](const WorldBox& r) { return SnapBest(SubtractLengths(r.X1, box.X1)); };
  const auto rights = [&](const WorldBox& r) { return SnapBest(SubtractLengths(r.X2, box.X2)); };
  const auto tops = [&](const WorldBox& r) { return SnapBest(SubtractLengths(r.Y2, box.Y2)); };
  const auto bottoms = [&](const WorldBox& r) { return SnapBest(SubtractLengths(r.Y1, box.Y1)); };

  Best<double> best;
  const auto offer = [&](WorldPoint place, double weight, int xShare) {
    const double cost = weight * distance(place, xShare);
    // The cost is compared first, so the raster is asked only about places that would win.
    if ((!best.Place || cost < best.Least) && IsFree(box, place, true)) best.Offer(place, cost);
  };
  for (const WorldBox& r : neighbours)
    for (const WorldPoint& place : {WorldPoint{rightOf(r), tops(r)},
                                    {rightOf(r), bottoms(r)},
                                    {leftOf(r), tops(r)},
                                    {leftOf(r), bottoms(r)},
                                    {lefts(r), above(r)},
                                    {rights(r), above(r)},
                                    {lefts(r), below(r)},
                                    {rights(r), below(r)}})
      offer(place, 1, 4);
  // Any free place beside a neighbour ends the search, even if one beside another box would be
  // cheaper.
  if (best.Place) return best.Place;

  // At least one grid step, so that the divisions by size below never meet a zero.
  const Length width = std::max(box.X2 - box.X1, grid_), height = std::max(box.Y2 - box.Y1, grid_);
  for (const WorldBox& r : occupied_)
    for (const WorldPoint& place :
         {WorldPoint{rightOf(r), tops(r)}, {leftOf(r), tops(r)}, {lefts(r), above(r)}, {lefts(r), below(r)}})
      offer(place, 1, 3);
  // All passes over the occupied boxes share one best, and the weights rank them: corner places
  // count double, those along a side triple. An aligned place at distance 300 beats one along a
  // side at 110 (330) but loses to one at 90 (270).
  for (const WorldBox& r : occupied_)
    for (const WorldPoint& place :
         {WorldPoint{leftOf(r), above(r)}, {rightOf(r), above(r)}, {leftOf(r), below(r)}, {rightOf(r), below(r)}})
      offer(place, 2, 3);
  for (const WorldBox& r : occupied_) {
    // Along each side, as often as the box fits.
    const auto steps = [](Length side, Length size) { return std::max(1, side / size); };
    // Both ends are included: a side of 1000 and a width of 300 give n = 3 and offsets 0, 333, 666
    // and 1000 before snapping. The product is formed in 64 bits so that long sides do not
    // overflow.
    for (int i = 0, n = steps(r.X2 - r.X1, width); i <= n; ++i) {
      const Length x = SnapNearest(r.X1 + Length(std::int64_t(r.X2 - r.X1) * i / n) - box.X1);
      offer({x, above(r)}, 3, 3);
      offer({x, below(r)}, 3, 3);
    }
    for (int i = 0, n = steps(r.Y2 - r.Y1, height); i <= n; ++i) {
      const Length y = SnapNearest(r.Y1 + Length(std::int64_t(r.Y2 - r.Y1) * i / n) - box.Y1);
      offer({rightOf(r), y}, 3, 3);
      offer({leftOf(r), y}, 3, 3);
    }
  }
  // Empty when nothing is occupied, as candidates arise only beside other boxes, or when none of
  // them is free inside the area.
  return best.Place;
}

}  // namespace kdx
