// move_costs.cpp: the costs of each pass, and the tables made from them.
#include "router/move_costs.h"

#include <algorithm>
#include <cstdlib>

#include "boarddb/settings.h"
#include "router/route_run.h"

namespace kdx {

RouteCostBlock routeCosts;
RouteHabits routeHabits;
std::array<std::array<int, directionCount + 1>, directionCount + 1> BendCostTable;
std::array<std::array<int, directionCount + 1>, 4> LayerDirectionCostTable;
std::array<std::array<std::array<int, directionCount + 1>, 3>, 3> TargetSideCostTable;

namespace {

bool IsLateSmoothingRun() { return routeRun.Pass == SmoothingPass && routeRun.PassRun > 0; }

// The turn between two directions in steps of 45 degrees, 0 to 4.
int TurnBetween(int a, int b) {
  static constexpr int compass[] = {0, 4, 0, 2, 6, 3, 5, 1, 7};  // counted from east, counter-clockwise
  const int turn = std::abs(compass[a] - compass[b]);
  return std::min(turn, 8 - turn);
}

// A new route is taken when it is shorter: in the end the search looks for just that.
constexpr int lengthViaCost = 2000;  // 40 grid steps

void CountLength() {
  routeCosts.CountsLength = true;
  routeCosts.BendCost = 10;
  routeCosts.AcrossLayerDirection = routeCosts.AlongLayerDirection = 0;
  routeHabits.OwnCopperTerm = 0;
}

}  // namespace

void SetPassCosts(int pass, int run) {
  const RouterSettings& settings = GetRouterSettings();
  const int runs = settings.SmoothingPasses;
  routeCosts = {};
  routeHabits = {};
  routeHabits.OwnCopperTerm = -100;
  int viaCost = 40;
  if (pass == SmoothingPass && run == 0) routeCosts.DiagonalCost = 3;
  if (pass == SmoothingPass && run > 0) {
    routeCosts.DiagonalCost = 0;  // a slanting track is shorter than a corner
    routeCosts.BendCost = 50;
    routeCosts.AwayFromTarget = 9;
    routeCosts.AcrossLayerDirection = 2;
    routeCosts.AlongLayerDirection = 1;
    viaCost = std::min(run, 10) * 100 + 200;
    routeHabits.OwnCopperTerm -= 100 * std::min(run + std::max(0, 5 - runs), 5);
    routeHabits.LateSmoothing = runs / 2 < run;
    routeHabits.LastSmoothing = runs / 4 < run;
  }
  routeHabits.HuggingMode =
      routeRun.RoutedConnections < routeRun.Connections ? settings.HuggingBefore : settings.HuggingAfter;
  if (routeHabits.LateSmoothing && !routeHabits.HuggingMode) {
    CountLength();
    viaCost = lengthViaCost;
  }
  routeCosts.PassViaCost = viaCost;
  routeCosts.SetViaCost(viaCost);
}

namespace {

void BuildBendCosts() {
  const int bend = routeCosts.BendCost;
  const bool late = IsLateSmoothingRun();
  const int turnCosts[] = {routeCosts.CountsLength ? 0 : -2, bend / 2, late ? 16 * bend : 2 * bend,
                           late ? 32 * bend : 4 * bend, late ? 16 * bend : 2 * bend};
  for (int arrival = 0; arrival <= directionCount; ++arrival)
    for (int move = 1; move <= directionCount; ++move)
      BendCostTable[arrival][move] =
          (arrival ? turnCosts[TurnBetween(arrival, move)] : 0) + (IsDiagonal(move) ? routeCosts.DiagonalCost : 0);
}

void BuildLayerDirectionCosts(bool viasAllowed) {
  const int along = routeCosts.AlongLayerDirection, across = routeCosts.AcrossLayerDirection;
  const int diagonal = IsLateSmoothingRun() ? across / 2 : across;
  LayerDirectionCostTable = {};
  for (int code = 1; code <= 3; ++code) {
    const bool isFree = code == 3 || !viasAllowed;
    for (int move = 1; move <= directionCount; ++move) {
      const bool isAlong = (move <= East) == (code == 1);
      LayerDirectionCostTable[code][move] = IsDiagonal(move)    ? (isFree ? 0 : diagonal)
                                            : isFree || isAlong ? along
                                                                : across;
    }
  }
}

void BuildTargetSideCosts() {
  const auto cost = [](int side, int step) {
    if (step == 0) return 0;
    return side == step + 1 ? routeCosts.TowardTarget : routeCosts.AwayFromTarget;
  };
  for (int x = 0; x < 3; ++x)
    for (int y = 0; y < 3; ++y)
      for (int move = 1; move <= directionCount; ++move)
        TargetSideCostTable[x][y][move] = cost(x, directionX[move]) + cost(y, directionY[move]);
}

}  // namespace

void BuildMoveCostTables(bool viasAllowed) {
  BuildBendCosts();
  BuildLayerDirectionCosts(viasAllowed);
  BuildTargetSideCosts();
}

}  // namespace kdx
