// placement_refinement.cpp: several searches at a time; each generation goes on from the best outcome of all before.
#include "placer/placement_refinement.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <future>
#include <limits>
#include <optional>
#include <vector>

#include "placer/crowded_cells.h"
#include "placer/free_positions.h"
#include "placer/placement_search.h"
#include "placer/supply_capacitors.h"
#include "placer/trial_routes.h"

namespace kdx {

namespace {

constexpr int searchesAtOnce = 8;
constexpr int fewestGenerations = 10, mostGenerations = 24;
constexpr int unitsTimesGenerations = 4000;  // a large board gets fewer generations
constexpr int arrangements = 5;              // the first generations arrange all units anew; the others, a part of them
constexpr int patience = 8;                  // generations without a better outcome that end it
constexpr double shareOfSearch = 0.05;  // of the units: the first search takes so many off, the second twice as many
constexpr int exploringSearches = 3;    // of the other generations: they only try neighbours
constexpr int mostSteps = 80;           // of these, two for each unit
constexpr double excessWeight = 1;      // of a track too many in a cell, as so many inches of connections
constexpr double harmlessExcess = 50;   // the routes find ways around so little

// Nodes that trial routes may reach, for each pair of pads.
constexpr std::int64_t mostUntangling = 50'000'000, untanglingOfPair = 250;
constexpr double mostNodes = 150'000;  // on a larger board too few changes would be tried: routing it got harder

struct Outcome {
  std::vector<PlacedUnit> Units;
  PlacementSearch::Cost Cost{std::numeric_limits<double>::max(), 0};
};

// What found no room stands beside one another above the outline.
void PlaceAbove(std::span<PlacedUnit> units, const PlacementTask& task) {
  const auto bodyOf = [](const PlacedUnit& unit) {
    WorldBox body = unit.Body;
    for (int turn = 0; turn < unit.Turn; ++turn) body = TurnBox(body);
    return body;
  };
  const WorldPoint corner{task.Outline.X1, task.Outline.Y2};
  double height = Mil(1000);
  Length width = task.Outline.X2 - task.Outline.X1;
  for (const PlacedUnit& unit : units) {
    const WorldBox body = bodyOf(unit);
    height += unit.HasPlace ? 0 : std::max(body.X2 - body.X1, body.Y2 - body.Y1);
    width = std::max(width, body.X2 - body.X1);
  }
  if (corner.Y + height > maxCoordinate) width = std::max(width, maxCoordinate - corner.X);  // one pile is too high
  const Length slack = 2 * task.Grid;                                                        // for what snapping takes
  FreePositions free(task.Grid);
  free.Start(
      {corner.X - slack, corner.Y, HoldToBoard(double(corner.X) + width + slack), HoldToBoard(corner.Y + height)});
  free.Occupy({corner.X, corner.Y, corner.X, corner.Y});
  for (const PlacedUnit& unit : units)
    if (unit.HasPlace) free.Occupy(ShiftBox(bodyOf(unit), unit.At));
  for (PlacedUnit& unit : units) {
    if (unit.HasPlace) continue;
    if (const auto place = free.Find(bodyOf(unit), corner)) unit.At = *place;
    free.Occupy(ShiftBox(bodyOf(unit), unit.At));
  }
}

// What comes of the placement after a while; the placement itself when that is no better.
Outcome Untangle(const std::vector<PlacedUnit>& units, const PlacementTask& task, unsigned seed,
                 FunctionRef<bool()> goesOn) {
  Outcome outcome{units};
  PlacementSearch search(task, outcome.Units, seed);
  std::optional<TrialRoutes> routes;
  const auto measure = [&] {
    routes.emplace(task, outcome.Units);
    return routes->RouteAll(goesOn) ? search.CostWith(*routes) : std::numeric_limits<double>::max();
  };
  const double before = measure();
  std::int64_t pads = 0;
  for (const PlacedUnit& unit : units) pads += std::int64_t(unit.Lands.size());
  search.Untangle(*routes, std::min(mostUntangling, untanglingOfPair * pads * pads), goesOn);
  outcome.Cost = {0, measure()};  // all routed anew, as before
  return outcome.Cost.Rest < before ? outcome : Outcome{units, {0, before}};
}

}  // namespace

void ImprovePlacement(std::span<PlacedUnit> units, const PlacementTask& task, FunctionRef<bool()> goesOn) {
  TieSupplyCapacitors(units);
  PlacementSearch(task, units, 1).Improve(goesOn);
  PlaceAbove(units, task);
}

void RefinePlacement(std::span<PlacedUnit> units, const PlacementTask& task, FunctionRef<bool()> goesOn) {
  std::atomic<bool> isStopped = false;
  const int generations =
      std::clamp(unitsTimesGenerations / std::max(int(units.size()), 1), fewestGenerations, mostGenerations);
  TieSupplyCapacitors(units);
  Outcome best{{units.begin(), units.end()}};
  const auto search = [&](int generation, int number) {
    const bool isArranged = generation < arrangements,
               isAnew = isArranged || (best.Cost.AreaWaiting > 0 && number % 2 != 0);
    Outcome outcome{best.Units};
    PlacementSearch one(task, outcome.Units, unsigned(searchesAtOnce * generation + number + 1));
    const auto isWanted = [&] { return !isStopped; };
    if (!one.HasWork()) return outcome;
    if (!isAnew && number < exploringSearches) {
      one.Explore(std::min(2 * int(units.size()), mostSteps), isWanted);
    } else {
      if (!isArranged)
        one.PlaceAnew(isAnew ? 1 : shareOfSearch * (number + 1), isWanted);
      else if (generation > 0 || number > 0)
        one.Arrange(isWanted);
      one.Improve(isWanted);
    }
    PlacementSearch::Cost cost = one.Total();
    if (isStopped || cost >= best.Cost) return outcome;  // whatever the cells say
    const std::optional<double> excess = MeasureCrowding(outcome.Units, task, isWanted);
    if (!excess) return outcome;
    cost.Rest += excessWeight * Mil(1000) * std::max(*excess - harmlessExcess, 0.0);
    outcome.Cost = cost;
    return outcome;
  };
  // All at once. Nothing when `goesOn` ended them.
  const auto runSearches = [&](auto&& one) {
    std::vector<std::future<Outcome>> running;  // its end waits for all of them
    std::vector<Outcome> outcomes;
    try {
      // Those that get no thread of their own run when their outcome is asked for.
      for (int number = 0; number < searchesAtOnce; ++number)
        running.push_back(std::async(std::launch::async | std::launch::deferred, one, number));
      for (std::future<Outcome>& each : running) {
        while (each.wait_for(std::chrono::milliseconds(10)) == std::future_status::timeout)
          if (!isStopped && !goesOn()) isStopped = true;
        outcomes.push_back(each.get());
      }
    } catch (...) {
      isStopped = true;
      throw;
    }
    if (isStopped) outcomes.clear();
    return outcomes;
  };
  for (int generation = 0, better = 0;
       generation < generations && generation <= better + (best.Cost.AreaWaiting > 0 ? 2 : 1) * patience;
       ++generation) {
    for (Outcome& outcome : runSearches([&, generation](int number) { return search(generation, number); }))
      if (outcome.Cost < best.Cost) best = std::move(outcome), better = generation;
    if (isStopped) return;
    std::copy(best.Units.begin(), best.Units.end(), units.begin());
    if (!goesOn()) return;
  }
  if (best.Cost.AreaWaiting == 0 && PlacementSearch(task, best.Units, 1).HasWork() &&
      TrialRoutes::CountNodes(task) <= mostNodes) {
    best.Cost.Rest = std::numeric_limits<double>::max();  // is measured otherwise now
    const auto untangle = [&](int number) {
      return Untangle(best.Units, task, unsigned(number + 1), [&] { return !isStopped; });
    };
    for (Outcome& outcome : runSearches(untangle))
      if (outcome.Cost < best.Cost) best = std::move(outcome);
    if (isStopped) return;
    std::copy(best.Units.begin(), best.Units.end(), units.begin());
  }
  PlaceAbove(units, task);
}

}  // namespace kdx
