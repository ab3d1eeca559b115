// move_costs.cpp: the costs of each pass, and the tables made from them.
#include "router/move_costs.h"

#include <algorithm>
#include <cstdlib>

#include "boarddb/settings.h"
#include "router/grid_run.h"
#include "router/route_run.h"

namespace kdx {

namespace {

// Reads the state of the run, not the arguments of SetPassCosts, so Pass and PassRun must be set
// before the tables are built. Unlike LateSmoothing it holds from run 1 on.
bool IsLateSmoothingRun() { return routeRun.Pass == SmoothingPass && routeRun.PassRun > 0; }

// The turn between two directions in steps of 45 degrees, 0 to 4.
int TurnBetween(int a, int b) {
  static constexpr int compass[] = {0, 4, 0, 2, 6, 3, 5, 1, 7};  // counted from east, counter-clockwise
  const int turn = std::abs(compass[a] - compass[b]);
  // The shorter way round: east is 0 and south-east 7, which makes 1 step and not 7.
  return std::min(turn, 8 - turn);
}

// A new route is taken when it is shorter: in the end the search looks for just that.
void CountLength() {
  gridRun.Costs.CountsLength = true;
  gridRun.Costs.BendCost = 10;
  gridRun.Costs.AcrossLayerDirection = gridRun.Costs.AlongLayerDirection = 0;
  gridRun.Habits.OwnCopperTerm = 0;
}

}  // namespace

void SetPassCosts(int pass, int run) {
  const RouterSettings& settings = GetRouterSettings();
  const int runs = settings.SmoothingPasses;
  gridRun.Costs = {};
  gridRun.Habits = {};
  gridRun.Habits.OwnCopperTerm = -100;
  int viaCost = 40;
  if (pass == SmoothingPass && run == 0) gridRun.Costs.DiagonalCost = 3;
  if (pass == SmoothingPass && run > 0) {
    gridRun.Costs.DiagonalCost = 0;  // a slanting track is shorter than a corner
    gridRun.Costs.BendCost = 50;
    gridRun.Costs.AwayFromTarget = 9;
    gridRun.Costs.AcrossLayerDirection = 2;
    gridRun.Costs.AlongLayerDirection = 1;
    // 300 in run 1, rising to 1200 in run 10 and staying there.
    viaCost = std::min(run, 10) * 100 + 200;
    // With few runs the pull of own copper starts stronger: run 1 of 2 takes off 100 * min(1 + 3,
    // 5), which makes -500, while run 1 of 5 makes -200.
    gridRun.Habits.OwnCopperTerm -= 100 * std::min(run + std::max(0, 5 - runs), 5);
    // Whole division: with 5 smoothing passes this holds from run 3 on, and the next one from run
    // 2 on.
    gridRun.Habits.LateSmoothing = runs / 2 < run;
    gridRun.Habits.LastSmoothing = runs / 4 < run;
  }
  gridRun.Habits.HuggingMode =
      routeRun.RoutedConnections < routeRun.Connections ? settings.HuggingBefore : settings.HuggingAfter;
  if (gridRun.Habits.LateSmoothing && !gridRun.Habits.HuggingMode) {
    CountLength();
    // LengthCost(1, 0) is 50, the price of one straight grid step, so a via costs as much as
    // trackForVia laid straight: 5000 if that is 100 steps.
    viaCost = static_cast<int>(LengthCost(1, 0) * trackForVia / settings.RouteGrid);
  }
  gridRun.Costs.PassViaCost = viaCost;
  gridRun.Costs.SetViaCost(viaCost);
}

// Layers keep to their direction more than in the end: routes that run side by side leave each other more room.
void SetSharingCosts() {
  gridRun.Costs = {};
  gridRun.Habits = {};
  // Has to come before the lines below, which replace its BendCost and AcrossLayerDirection.
  CountLength();
  gridRun.Costs.DiagonalCost = 0;
  gridRun.Costs.BendCost = 20;
  gridRun.Costs.AcrossLayerDirection = 25;
  gridRun.Costs.SetViaCost(1000);
}

namespace {

void BuildBendCosts() {
  const int bend = gridRun.Costs.BendCost;
  const bool late = IsLateSmoothingRun();
  // Indexed by the turn. With a base of 10, 45 degrees cost 5, 90 cost 20, 135 cost 40 and a
  // reversal 20; in a late run a base of 50 gives 25, 800, 1600 and 800.
  const int turnCosts[] = {gridRun.Costs.CountsLength ? 0 : -2, bend / 2, late ? 16 * bend : 2 * bend,
                           late ? 32 * bend : 4 * bend, late ? 16 * bend : 2 * bend};
  for (int arrival = 0; arrival <= directionCount; ++arrival)
    for (int move = 1; move <= directionCount; ++move)
      gridRun.Tables.Bend[arrival][move] =
          (arrival ? turnCosts[TurnBetween(arrival, move)] : 0) + (IsDiagonal(move) ? gridRun.Costs.DiagonalCost : 0);
}

void BuildLayerDirectionCosts(bool viasAllowed) {
  const int along = gridRun.Costs.AlongLayerDirection, across = gridRun.Costs.AcrossLayerDirection;
  const int diagonal = IsLateSmoothingRun() ? across / 2 : across;
  gridRun.Tables.LayerDirection = {};
  for (int code = 1; code <= 3; ++code) {
    // Code 1 favours west and east, code 2 north and south, code 3 neither. The row of code 0
    // stays at zero.
    const bool isFree = code == 3 || !viasAllowed;
    for (int move = 1; move <= directionCount; ++move) {
      const bool isAlong = (move <= East) == (code == 1);
      gridRun.Tables.LayerDirection[code][move] = IsDiagonal(move)    ? (isFree ? 0 : diagonal)
                                                  : isFree || isAlong ? along
                                                                      : across;
    }
  }
}

void BuildTargetSideCosts() {
  // A step pays on each axis that it moves along. With the default costs and a target due east,
  // east costs -2, north-east -2 + 8 = 6 and west 8.
  const auto cost = [](int side, int step) {
    if (step == 0) return 0;
    return side == step + 1 ? gridRun.Costs.TowardTarget : gridRun.Costs.AwayFromTarget;
  };
  for (int x = 0; x < 3; ++x)
    for (int y = 0; y < 3; ++y)
      for (int move = 1; move <= directionCount; ++move)
        gridRun.Tables.TargetSide[x][y][move] = cost(x, directionX[move]) + cost(y, directionY[move]);
}

}  // namespace

// Must follow SetPassCosts or SetSharingCosts, whose costs it reads; a later change to them does
// not reach the tables by itself.
void BuildMoveCostTables(bool viasAllowed) {
  BuildBendCosts();
  BuildLayerDirectionCosts(viasAllowed);
  BuildTargetSideCosts();
}

}  // namespace kdx
