// placement_refinement.cpp: several searches at a time; each generation goes on from the best outcome of all before.
#include "placer/placement_refinement.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <future>
#include <limits>
#include <optional>
#include <vector>

#include "common/units.h"
#include "placer/crowded_cells.h"
#include "placer/placement_search.h"

namespace kdx {

namespace {

constexpr int searchesAtOnce = 8;
constexpr int leastGenerations = 5, mostGenerations = 20, wantedMoves = 4000;  // of all units in one search each
constexpr int anewGenerations = 2;      // that place all units anew; the others, a part of them
constexpr double shareOfSearch = 0.05;  // of the units: the first search takes so many off, the second twice as many
constexpr double crowdedCell = 3;       // weighs as so many inches of connections
constexpr int harmlessCells = 30;       // that are crowded: the routes find ways around so few

struct Outcome {
  std::vector<PlacedUnit> Units;
  double Cost = std::numeric_limits<double>::max();
};

}  // namespace

void ImprovePlacement(std::span<PlacedUnit> units, const PlacementTask& task, FunctionRef<bool()> goesOn) {
  PlacementSearch(task, units, 1).Improve(goesOn);
}

void RefinePlacement(std::span<PlacedUnit> units, const PlacementTask& task, FunctionRef<bool()> goesOn) {
  const int generations = std::clamp(wantedMoves / int(units.size() + 1), leastGenerations, mostGenerations);
  std::atomic<bool> isStopped = false;
  Outcome best{{units.begin(), units.end()}};
  const auto search = [&](int generation, int number) {
    const bool isAnew = generation < anewGenerations;
    Outcome outcome{best.Units};
    PlacementSearch one(task, outcome.Units, unsigned(searchesAtOnce * generation + number + 1));
    const bool keepsAll = generation == 0 && number == 0;
    const auto isWanted = [&] { return !isStopped; };
    if (!one.HasWork()) return outcome;
    if (!keepsAll && !one.PlaceAnew(isAnew ? 1 : shareOfSearch * (number + 1), isWanted)) return outcome;
    if (!one.Improve(isWanted)) return outcome;
    const std::optional<int> crowded = CountCrowdedCells(outcome.Units, task.Outline, isWanted);
    if (crowded) outcome.Cost = one.TotalCost() + crowdedCell * Mil(1000) * std::max(*crowded - harmlessCells, 0);
    return outcome;
  };
  for (int generation = 0; generation < generations && !isStopped; ++generation) {
    std::vector<std::future<Outcome>> running;  // its end waits for all of them
    std::vector<Outcome> outcomes;
    try {
      // Those that get no thread of their own run when their outcome is asked for.
      for (int number = 0; number < searchesAtOnce; ++number)
        running.push_back(std::async(std::launch::async | std::launch::deferred, search, generation, number));
      for (std::future<Outcome>& one : running) {
        while (one.wait_for(std::chrono::milliseconds(10)) == std::future_status::timeout)
          if (!isStopped && !goesOn()) isStopped = true;
        outcomes.push_back(one.get());
      }
    } catch (...) {
      isStopped = true;
      throw;
    }
    if (isStopped) return;
    for (Outcome& outcome : outcomes)
      if (outcome.Cost < best.Cost) best = std::move(outcome);
    std::copy(best.Units.begin(), best.Units.end(), units.begin());
    if (!goesOn()) return;
  }
}

}  // namespace kdx
