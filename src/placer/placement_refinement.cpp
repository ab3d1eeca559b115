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
#include "placer/large_units.h"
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
constexpr double excessWeight = 0.5;    // of what is too much in the cells, as so many inches of connections

// Boards with less free room than this are arranged thoroughly: there it takes care to find an order in which all fits.
constexpr double tightRoom = 0.35;

// Boards whose trial routes are quick are untangled, in several stages. After each one, only the best outcomes go on.
constexpr double mostNodes = 150'000;
constexpr int generationsBefore = 3;  // all of their outcomes are untangled: which one is best shows only then
constexpr int stages = 5, fewestGoOn = 2;
constexpr double shareBeforeStages = 0.1;                                    // of the time
constexpr double startHeat = 1, endHeat = 0.01;                              // inches
constexpr std::int64_t mostUntangling = 40'000'000, untanglingOfPair = 500;  // nodes reached, for each pair of pads
constexpr double quickNodes = 50'000;              // of a board: on larger ones it takes longer to reach each of them
constexpr int gridsOfStage = 5, gridsToJudge = 4;  // else the units only find places that suit a certain grid
constexpr double leastUse = 20;                    // of a grid, for each of its nodes

// Others without much room: their first generations differ most, and their later ones hardly. In the end trial routes
// choose, unless the board is too large for that, too.
constexpr double mostNodesOnce = 2'000'000;
constexpr int tightArrangements = 3, tightGenerations = 12;
constexpr int lanesOfTrack = 2;     // that it may take on a route grid that does not fit it
constexpr double sharedWeight = 2;  // inches that a shared node costs there beside what it costs anyway

struct Outcome {
  std::vector<PlacedUnit> Units;
  PlacementSearch::Cost Cost{std::numeric_limits<double>::max(), 0};
};

bool IsCheaper(const Outcome& a, const Outcome& b) { return a.Cost < b.Cost; }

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

double HeatAfter(double stagesDone) {
  const double left = 1 - stagesDone / stages;
  return Mil(1000) * (endHeat + (startHeat - endHeat) * left * left);
}

double CostOfRoutes(std::span<PlacedUnit> units, const PlacementTask& task, int grids, FunctionRef<bool()> goesOn,
                    double moreForShared = 0) {
  double sum = 0;
  for (int grid = 0; grid < grids; ++grid) {
    TrialRoutes routes(task, units, grid);
    routes.RouteAll(goesOn);
    sum += PlacementSearch(task, units, 1).CostWith(routes) + moreForShared * Mil(1000) * routes.Shared();
  }
  return sum / grids;
}

// `parts` tells into how many runs the work of a search in this stage is split.
Outcome Untangle(Outcome outcome, const PlacementTask& task, int stage, int parts, unsigned seed,
                 FunctionRef<bool()> goesOn) {
  PlacementSearch search(task, outcome.Units, seed);
  std::int64_t pads = 0;
  for (const PlacedUnit& unit : outcome.Units) pads += std::int64_t(unit.Lands.size());
  const double nodes = TrialRoutes::CountNodes(task), share = std::min(quickNodes / nodes, 1.0) / (stages * parts);
  const double work = share * double(std::min(mostUntangling, untanglingOfPair * pads * pads));
  const int grids = int(std::clamp(work / (leastUse * nodes), 1.0, double(gridsOfStage)));
  for (int n = 0; n < grids; ++n) {
    TrialRoutes routes(task, outcome.Units, gridsToJudge + stage * gridsOfStage + n);
    if (!routes.RouteAll(goesOn)) return outcome;
    search.Untangle(routes, HeatAfter(stage + double(n) / grids), HeatAfter(stage + double(n + 1) / grids),
                    std::int64_t(work / grids), goesOn);
  }
  const int judges = stage + 1 < stages ? std::min(grids, gridsToJudge) : gridsToJudge;
  outcome.Cost = {0, CostOfRoutes(outcome.Units, task, judges, goesOn)};
  return outcome;
}

}  // namespace

void ImprovePlacement(std::span<PlacedUnit> units, const PlacementTask& task, FunctionRef<bool()> goesOn) {
  TieSupplyCapacitors(units);
  PlacementSearch(task, units, 1).Improve(goesOn);
  PlaceAbove(units, task);
}

void RefinePlacement(std::span<PlacedUnit> units, const PlacementTask& task, FunctionRef<bool(double)> goesOn) {
  std::atomic<bool> isStopped = false;
  double done = 0;
  const bool isUntangled = TrialRoutes::CountNodes(task) <= mostNodes;
  const bool isTight = MeasureFreeRoom(task, units) < tightRoom, isChosenOnce = isTight && !isUntangled;
  const int generations = std::clamp(unitsTimesGenerations / std::max(int(units.size()), 1), fewestGenerations,
                                     isChosenOnce ? tightGenerations : mostGenerations);
  TieSupplyCapacitors(units);
  std::vector<Outcome> outcomes(isUntangled    ? generationsBefore * searchesAtOnce
                                : isChosenOnce ? searchesAtOnce
                                               : 1,
                                {{units.begin(), units.end()}});  // the best ones
  Outcome& best = outcomes[0];
  PlacementTask judged = task;
  if (isChosenOnce) judged.Lane *= lanesOfTrack;
  const auto arrange = [&](PlacementSearch& all, std::span<PlacedUnit> own, unsigned seed,
                           FunctionRef<bool()> isWanted) {
    if (!isChosenOnce) return all.Arrange(isTight ? Arrangement::Thorough : Arrangement::Quick, isWanted);
    ArrangeLargeUnits(own, judged, seed, isWanted);
    all.Arrange(Arrangement::AroundOthers, isWanted);
  };
  const auto search = [&](int generation, int number) {
    const bool isArranged = generation < (isChosenOnce ? tightArrangements : arrangements),
               isAnew = isArranged || (best.Cost.AreaWaiting > 0 && number % 2 != 0);
    Outcome outcome{best.Units};
    const auto seed = unsigned(searchesAtOnce * generation + number + 1);
    PlacementSearch one(task, outcome.Units, seed);
    const auto isWanted = [&] { return !isStopped; };
    if (!one.HasWork()) return outcome;
    if (!isAnew && number < exploringSearches) {
      one.Explore(std::min(2 * int(units.size()), mostSteps), isWanted);
    } else {
      if (!isArranged)
        one.PlaceAnew(isAnew ? 1 : shareOfSearch * (number + 1), isWanted);
      else if (generation > 0 || number > 0)
        arrange(one, outcome.Units, seed, isWanted);
      one.Improve(isWanted);
    }
    PlacementSearch::Cost cost = one.Total();
    if (isStopped || cost >= outcomes.back().Cost) return outcome;  // whatever the cells say
    const std::optional<double> excess = MeasureCrowding(outcome.Units, judged, isWanted);
    if (!excess) return outcome;
    cost.Rest += excessWeight * Mil(1000) * *excess;
    outcome.Cost = cost;
    return outcome;
  };
  // All at once. Nothing when `goesOn` ended them.
  const auto runSearches = [&](auto&& one) {
    std::vector<std::future<Outcome>> running;  // its end waits for all of them
    std::vector<Outcome> found;
    try {
      // Those that get no thread of their own run when their outcome is asked for.
      for (int number = 0; number < searchesAtOnce; ++number)
        running.push_back(std::async(std::launch::async | std::launch::deferred, one, number));
      for (std::future<Outcome>& each : running) {
        while (each.wait_for(std::chrono::milliseconds(10)) == std::future_status::timeout)
          if (!isStopped && !goesOn(done)) isStopped = true;
        found.push_back(each.get());
      }
    } catch (...) {
      isStopped = true;
      throw;
    }
    if (isStopped) found.clear();
    return found;
  };
  for (int generation = 0, better = 0;
       generation < (isUntangled && best.Cost.AreaWaiting == 0 ? generationsBefore : generations) &&
       generation <= better + (best.Cost.AreaWaiting > 0 ? 2 : 1) * patience;
       ++generation) {
    done = isUntangled ? shareBeforeStages * std::min(double(generation) / generationsBefore, 1.0)
                       : double(generation) / generations;
    for (Outcome& outcome : runSearches([&, generation](int number) { return search(generation, number); })) {
      if (!(outcome.Cost < outcomes.back().Cost)) continue;
      if (outcome.Cost < best.Cost) better = generation;
      outcomes.back() = std::move(outcome);
      std::rotate(std::upper_bound(outcomes.begin(), outcomes.end() - 1, outcomes.back(), IsCheaper),
                  outcomes.end() - 1, outcomes.end());
    }
    if (isStopped) return;
    std::copy(best.Units.begin(), best.Units.end(), units.begin());
    if (!goesOn(done)) return;
  }
  std::erase_if(outcomes, [](const Outcome& outcome) { return outcome.Cost.AreaWaiting > 0; });
  if (isChosenOnce && !outcomes.empty() && TrialRoutes::CountNodes(task) <= mostNodesOnce) {
    const std::vector<Outcome> routed = runSearches([&](int number) {
      Outcome outcome = outcomes[number % int(outcomes.size())];
      const auto isWanted = [&] { return !isStopped; };
      outcome.Cost.Rest = CostOfRoutes(outcome.Units, task, 1, isWanted, sharedWeight);  // more grids take too long
      return outcome;
    });
    if (isStopped) return;
    const Outcome& chosen = *std::min_element(routed.begin(), routed.end(), IsCheaper);
    std::copy(chosen.Units.begin(), chosen.Units.end(), units.begin());
  }
  if (isUntangled && !outcomes.empty()) {
    const double before = CostOfRoutes(units, task, gridsToJudge, [] { return true; });
    for (int stage = 0; stage < stages && before > 0; ++stage) {
      done = shareBeforeStages + (1 - shareBeforeStages) * stage / stages;
      const int goOn = std::min(stage == 0 ? int(outcomes.size()) : std::max(searchesAtOnce >> stage, fewestGoOn),
                                int(outcomes.size()));
      const int rounds = (goOn + searchesAtOnce - 1) / searchesAtOnce;
      outcomes = runSearches([&](int number) {
        Outcome found;
        for (int n = number; n < rounds * searchesAtOnce; n += searchesAtOnce)
          found = std::min(found,
                           Untangle(outcomes[n % goOn], task, stage, rounds,
                                    unsigned(rounds * searchesAtOnce * stage + n + 1), [&] { return !isStopped; }),
                           IsCheaper);
        return found;
      });
      if (isStopped) return;
      std::sort(outcomes.begin(), outcomes.end(), IsCheaper);
    }
    if (outcomes[0].Cost.Rest < before) std::copy(outcomes[0].Units.begin(), outcomes[0].Units.end(), units.begin());
  }
  PlaceAbove(units, task);
}

}  // namespace kdx
