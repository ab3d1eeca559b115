// placement_refinement.cpp: several searches at a time; each generation goes on from the best outcome of all before.
#include "placer/placement_refinement.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <future>
#include <limits>
#include <optional>
#include <vector>

#include "placer/close_routes.h"
#include "placer/companions.h"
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
constexpr int patience = 8;                  // generations without a better outcome that end it
constexpr double shareOfSearch = 0.05;  // of the units: the first search takes so many off, the second twice as many
constexpr double mostAnew = 400;        // of them, in one search
constexpr int exploringSearches = 3;    // of the other generations: they only try neighbours
constexpr int mostSteps = 80;           // of these, two for each unit
constexpr double excessWeight = 0.5;    // of what is too much in the cells, as so many inches of connections

// How the outcomes of the searches lead to the placement.
enum class Ending {
  Best,       // the one that costs least
  Routed,     // trial routes choose among the best ones
  Untangled,  // the best ones are untangled, in several stages
};

struct Plan {
  Arrangement How;
  int Arranged;      // the first generations arrange all units anew; the others, a part of them
  int Generations;   // at most
  int Enough;        // of them, as soon as all units have places
  std::size_t Kept;  // the best outcomes
  Ending End;
  bool IsShortened = false;  // each outcome, by changes at random
  int LanesOfTrack = 1;      // that it may take on a route grid that does not fit it
};

// Boards with less free room than this are arranged thoroughly: there it takes care to find an order in which all fits.
constexpr double tightRoom = 0.35;
// Boards whose trial routes are quick are untangled.
constexpr double mostNodes = 150'000;

Plan MakePlan(std::span<const PlacedUnit> units, const PlacementTask& task) {
  const int generations =
      std::clamp(unitsTimesGenerations / std::max(int(units.size()), 1), fewestGenerations, mostGenerations);
  const bool isTight = MeasureFreeRoom(task, units) < tightRoom;
  // Which outcome is best shows only after the untangling. With room to spare, short is not what is routed best.
  if (TrialRoutes::CountNodes(task) <= mostNodes)
    return isTight ? Plan{Arrangement::Thorough, 5, generations, 1, searchesAtOnce, Ending::Untangled, true}
                   : Plan{Arrangement::Quick, 5, generations, 3, 3 * searchesAtOnce, Ending::Untangled};
  // The first generations of a large board differ most, and the later ones hardly.
  if (const int fewer = std::min(generations, 12); isTight)
    return {Arrangement::AroundOthers, 3, fewer, fewer, searchesAtOnce, Ending::Routed, false, 2};
  return {Arrangement::Quick, 5, generations, generations, 1, Ending::Best};
}

constexpr int stages = 5, fewestGoOn = 2;        // of the untangling: after each one, only the best outcomes go on
constexpr double shareBeforeStages = 0.1;        // of the time
constexpr double startHeat = 1, endHeat = 0.01;  // inches
constexpr std::int64_t mostUntangling = 40'000'000, untanglingOfPair = 500;  // nodes reached, for each pair of pads
constexpr double quickNodes = 50'000;              // of a board: on larger ones it takes longer to reach each of them
constexpr int gridsOfStage = 5, gridsToJudge = 4;  // else the units only find places that suit a certain grid
constexpr double leastUse = 20;                    // of a grid, for each of its nodes

constexpr int closeGrids = 3;       // to choose the last outcome by
constexpr double inchesOfOpen = 3;  // what a connection costs there that finds no way
constexpr double closeShare = 0.2;  // of the work of the last stage

constexpr double mostNodesOnce = 2'000'000;  // of a board on which trial routes choose
constexpr double mostShared = 0.0012;        // of the nodes, where there is room to spare
constexpr double sharedWeight = 2;           // inches that a shared node costs there beside what it costs anyway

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

// Of what would stay open: trial routes alone hardly tell the last outcomes of a tight board apart.
double CostOfOpen(std::span<const PlacedUnit> units, const PlacementTask& task, FunctionRef<bool()> goesOn) {
  int open = 0;
  for (int grid = 0; grid < closeGrids; ++grid) open += CloseRoutes(task, units, grid).CountOpen(goesOn);
  return Mil(1000) * inchesOfOpen * open / closeGrids;
}

// `parts` tells into how many runs the work of a search in this stage is split.
Outcome Untangle(Outcome outcome, const PlacementTask& task, int stage, int parts, bool countsOpen, unsigned seed,
                 FunctionRef<bool()> goesOn) {
  PlacementSearch search(task, outcome.Units, seed);
  std::int64_t pads = 0;
  for (const PlacedUnit& unit : outcome.Units) pads += std::int64_t(unit.Lands.size());
  const double nodes = TrialRoutes::CountNodes(task), share = std::min(quickNodes / nodes, 1.0) / (stages * parts);
  const double work =
      (countsOpen ? 1 - closeShare : 1) * share * double(std::min(mostUntangling, untanglingOfPair * pads * pads));
  const int grids = int(std::clamp(work / (leastUse * nodes), 1.0, double(gridsOfStage)));
  for (int n = 0; n < grids; ++n) {
    TrialRoutes routes(task, outcome.Units, gridsToJudge + stage * gridsOfStage + n);
    if (!routes.RouteAll(goesOn)) return outcome;
    search.Untangle(routes, HeatAfter(stage + double(n) / grids), HeatAfter(stage + double(n + 1) / grids),
                    std::int64_t(work / grids), goesOn);
  }
  const int judges = stage + 1 < stages ? std::min(grids, gridsToJudge) : gridsToJudge;
  outcome.Cost = {0, CostOfRoutes(outcome.Units, task, judges, goesOn)};
  if (countsOpen) outcome.Cost.Rest += CostOfOpen(outcome.Units, task, goesOn);
  return outcome;
}

// The boxes keep apart where there is room. What finds none so may still lie behind others.
void PlaceApart(std::span<PlacedUnit> units, PlacementTask task, FunctionRef<bool()> goesOn,
                FunctionRef<void(const PlacementTask&)> place) {
  TieCompanions(units);
  TieSupplyCapacitors(units);
  task.KeepsBoxesApart = MeasureFreeRoom(task, units) >= tightRoom;
  place(task);
  if (!task.KeepsBoxesApart || std::ranges::all_of(units, &PlacedUnit::HasPlace) || !goesOn()) return;
  task.KeepsBoxesApart = false;
  place(task);
}

}  // namespace

void ImprovePlacement(std::span<PlacedUnit> units, const PlacementTask& task, FunctionRef<bool()> goesOn) {
  PlaceApart(units, task, goesOn, [&](const PlacementTask& own) {
    PlacementSearch(own, units, 1).Improve(goesOn);
    PlaceAbove(units, own);
  });
}

namespace {

class Refinement {
 public:
  Refinement(std::span<PlacedUnit> units, const PlacementTask& task, FunctionRef<bool(double)> goesOn)
      : units_(units), task_(task), goesOn_(goesOn), plan_(MakePlan(units, task)) {}

  void Run() {
    outcomes_.assign(plan_.Kept, {{units_.begin(), units_.end()}});
    RunGenerations();
    std::erase_if(outcomes_, [](const Outcome& outcome) { return outcome.Cost.AreaWaiting > 0; });
    if (!isStopped_ && !outcomes_.empty() && plan_.End == Ending::Routed) ChooseByRoutes();
    if (!isStopped_ && !outcomes_.empty() && plan_.End == Ending::Untangled) UntangleAll();
    if (!isStopped_ && !outcomes_.empty() && plan_.End != Ending::Untangled) DrawIn(Drawn::Crystals);
    if (!isStopped_ && !outcomes_.empty() && plan_.End == Ending::Best && HasRoomToSpare()) DrawIn(Drawn::All);
    if (!isStopped_) PlaceAbove(units_, task_);
  }

 private:
  bool IsWanted() const { return !isStopped_; }
  bool GoesOn() {  // the same, and hears whoever wants to stop it
    if (!isStopped_ && !goesOn_(done_)) isStopped_ = true;
    return IsWanted();
  }
  void Take(const Outcome& outcome) { std::copy(outcome.Units.begin(), outcome.Units.end(), units_.begin()); }

  void RunGenerations() {
    int better = 0;  // the last generation that was
    const auto isLast = [&](int generation) {
      const bool isWaiting = outcomes_[0].Cost.AreaWaiting > 0;
      return generation >= (isWaiting ? plan_.Generations : plan_.Enough) ||
             generation > better + (isWaiting ? 2 : 1) * patience;
    };
    const double share = plan_.End == Ending::Untangled ? shareBeforeStages : 1;
    for (int generation = 0; !isLast(generation); ++generation) {
      done_ = share * std::min(double(generation) / plan_.Enough, 1.0);
      for (Outcome& outcome : RunSearches([&](int number) { return Search(generation, number); })) {
        if (outcome.Cost < outcomes_[0].Cost) better = generation;
        Keep(std::move(outcome));
      }
      if (isStopped_) return;
      Take(outcomes_[0]);
      GoesOn();
    }
  }

  void Keep(Outcome outcome) {
    if (!(outcome.Cost < outcomes_.back().Cost)) return;
    outcomes_.pop_back();
    outcomes_.insert(std::upper_bound(outcomes_.begin(), outcomes_.end(), outcome, IsCheaper), std::move(outcome));
  }

  // From the best outcome so far.
  Outcome Search(int generation, int number) {
    const auto isWanted = [this] { return IsWanted(); };
    Outcome outcome{outcomes_[0].Units};
    const auto seed = unsigned(searchesAtOnce * generation + number + 1);
    PlacementSearch search(task_, outcome.Units, seed);
    if (!search.HasWork()) return outcome;
    const bool isAnew = outcomes_[0].Cost.AreaWaiting > 0 && number % 2 != 0;
    if (generation < plan_.Arranged) {
      if (generation > 0 || number > 0) Arrange(search, outcome.Units, seed);  // the first one takes them as they lie
      search.Improve(isWanted);
    } else if (isAnew || number >= exploringSearches) {
      const double share = std::min(shareOfSearch * (number + 1), mostAnew / double(units_.size()));
      search.PlaceAnew(isAnew ? 1 : share, isWanted);
      search.Improve(isWanted);
    } else {
      search.Explore(std::min(2 * int(units_.size()), mostSteps), isWanted);
    }
    if (isStopped_) return outcome;
    PlacementSearch::Cost cost = search.Total();
    if (plan_.IsShortened && cost.AreaWaiting == 0) {
      search.Shorten(isWanted);
      cost = search.Total();
    }
    if (isStopped_ || cost >= outcomes_.back().Cost) return outcome;  // whatever the cells say
    const std::optional<double> excess = MeasureCrowding(outcome.Units, WithWideLanes(), isWanted);
    if (!excess) return outcome;
    cost.Rest += excessWeight * Mil(1000) * *excess;
    outcome.Cost = cost;
    return outcome;
  }

  void Arrange(PlacementSearch& search, std::span<PlacedUnit> own, unsigned seed) {
    const auto isWanted = [this] { return IsWanted(); };
    if (plan_.How == Arrangement::AroundOthers) ArrangeLargeUnits(own, WithWideLanes(), seed, isWanted);
    search.Arrange(plan_.How, isWanted);
  }

  PlacementTask WithWideLanes() const {
    PlacementTask task = task_;
    task.Lane *= plan_.LanesOfTrack;
    return task;
  }

  void ChooseByRoutes() {
    if (TrialRoutes::CountNodes(task_) > mostNodesOnce) return;
    const std::vector<Outcome> routed = RunSearches([&](int number) {
      Outcome outcome = outcomes_[number % int(outcomes_.size())];
      outcome.Cost.Rest = CostOfRoutes(  // more grids take too long
          outcome.Units, task_, 1, [this] { return IsWanted(); }, sharedWeight);
      return outcome;
    });
    if (!isStopped_) Take(*std::min_element(routed.begin(), routed.end(), IsCheaper));
  }

  // Supply capacitors near their pins take the ways of tracks: there must be others.
  bool HasRoomToSpare() {
    if (TrialRoutes::CountNodes(task_) > mostNodesOnce) return false;
    TrialRoutes routes(task_, units_);
    return routes.RouteAll([this] { return GoesOn(); }) &&
           routes.Shared() < mostShared * TrialRoutes::CountNodes(task_);
  }

  // Untangling sees to this by itself.
  void DrawIn(Drawn which) {
    int steps = 0;
    PlacementSearch(task_, units_, 1).DrawIn(which, [&] { return ++steps % 1000 == 0 ? GoesOn() : IsWanted(); });
  }

  void UntangleAll() {
    const auto goesOn = [this] { return GoesOn(); };
    double before = CostOfRoutes(units_, task_, gridsToJudge, goesOn);
    for (int stage = 0; stage < stages && before > 0; ++stage) {
      done_ = shareBeforeStages + (1 - shareBeforeStages) * stage / stages;
      const int goOn = std::min(stage == 0 ? int(outcomes_.size()) : std::max(searchesAtOnce >> stage, fewestGoOn),
                                int(outcomes_.size()));
      const int rounds = (goOn + searchesAtOnce - 1) / searchesAtOnce;
      const bool countsOpen = stage + 1 == stages && plan_.IsShortened && CloseRoutes::Suit(task_);
      if (countsOpen) before += CostOfOpen(units_, task_, goesOn);
      outcomes_ = RunSearches([&](int number) {
        Outcome found;
        for (int n = number; n < rounds * searchesAtOnce; n += searchesAtOnce)
          found = std::min(found,
                           Untangle(outcomes_[n % goOn], task_, stage, rounds, countsOpen,
                                    unsigned(rounds * searchesAtOnce * stage + n + 1), [this] { return IsWanted(); }),
                           IsCheaper);
        return found;
      });
      if (isStopped_) return;
      std::sort(outcomes_.begin(), outcomes_.end(), IsCheaper);
    }
    if (outcomes_[0].Cost.Rest < before) Take(outcomes_[0]);
  }

  // All at once. Nothing when they were stopped.
  std::vector<Outcome> RunSearches(FunctionRef<Outcome(int)> one) {
    std::vector<std::future<Outcome>> running;  // its end waits for all of them
    std::vector<Outcome> found;
    try {
      // Those that get no thread of their own run when their outcome is asked for.
      for (int number = 0; number < searchesAtOnce; ++number)
        running.push_back(std::async(std::launch::async | std::launch::deferred, one, number));
      for (std::future<Outcome>& each : running) {
        while (each.wait_for(std::chrono::milliseconds(10)) == std::future_status::timeout) GoesOn();
        found.push_back(each.get());
      }
    } catch (...) {
      isStopped_ = true;
      throw;
    }
    if (isStopped_) found.clear();
    return found;
  }

  const std::span<PlacedUnit> units_;
  const PlacementTask task_;
  const FunctionRef<bool(double)> goesOn_;
  const Plan plan_;
  std::vector<Outcome> outcomes_;  // the best ones, the very best first
  std::atomic<bool> isStopped_ = false;
  double done_ = 0;
};

}  // namespace

void RefinePlacement(std::span<PlacedUnit> units, const PlacementTask& task, FunctionRef<bool(double)> goesOn) {
  PlaceApart(
      units, task, [&] { return goesOn(0); }, [&](const PlacementTask& own) { Refinement(units, own, goesOn).Run(); });
}

}  // namespace kdx
