// move_costs.h: what every move of the grid router's search costs.
#pragma once

#include <array>

#include "common/units.h"

namespace kdx {

// The directions of moves, as they mark the cells that they reach.
enum Direction { West = 1, East, North, South, NorthWest, SouthWest, NorthEast, SouthEast };
inline constexpr int directionCount = 8;
inline constexpr std::array<int, directionCount + 1> directionX = {0, -1, 1, 0, 0, -1, -1, 1, 1};
inline constexpr std::array<int, directionCount + 1> directionY = {0, 0, 0, 1, -1, 1, -1, 1, -1};
inline constexpr std::array<int, directionCount + 1> oppositeOf = {0,         East,      West,      South,    North,
                                                                   SouthEast, NorthEast, SouthWest, NorthWest};
constexpr bool IsDiagonal(int direction) { return direction >= NorthWest; }

struct RouteCostBlock {
  int DiagonalCost = 10;  // of a diagonal move, beside all else
  int BendCost = 10;      // the base of the turn costs
  int TowardTarget = -2, AwayFromTarget = 8;
  int AcrossLayerDirection = 10, AlongLayerDirection = 0;
  int ViaCostBase = 40, PairViaCostBase = 30;  // of the connection; the second one to the paired layer
  int PassViaCost = 40;                        // that the connections' costs are made from
  int PassMaxVias = 60;
  bool CountsLength = false;  // the length of the whole way guides the search, not the side of the target

  void SetViaCost(int cost) {
    ViaCostBase = cost;
    PairViaCostBase = cost - cost / 4;
  }
};

// How the search treats copper of the own net and the neighbourhood of other copper.
struct RouteHabits {
  int OwnCopperTerm = -50;  // on entering copper of the net; taken back on leaving it
  int HuggingMode = 0;      // 0 none, 1 along obstacles, 2 away from them
  int HugWeight = 7, HugOffset = 2;
  bool LateSmoothing = false;  // past half of the smoothing runs
  bool LastSmoothing = false;  // past a quarter of them
};

// What a track costs over so many grid steps along each axis, where its length counts.
constexpr int LengthCost(int dx, int dy) {
  constexpr int straight = 50, diagonal = 71;
  const int x = dx < 0 ? -dx : dx, y = dy < 0 ? -dy : dy;
  return (x > y ? x : y) * (2 * straight - diagonal) + (x + y) * (diagonal - straight);
}

// The track that may be added to save a via, in the search as in the choice between two routes.
inline constexpr Length trackForVia = Mil(1000);

// For pass 5 or 6 and its run.
void SetPassCosts(int pass, int run);

// For routes that all are laid at once, and share what room there is.
void SetSharingCosts();

// From the block. `viasAllowed`: layers have preferred directions only while a track can change them.
void BuildMoveCostTables(bool viasAllowed);

using MoveCosts = std::array<int, directionCount + 1>;  // by the direction of the move

struct MoveCostTables {
  // By how a node was reached (0: as a start or through a via) and the direction of the move.
  std::array<MoveCosts, directionCount + 1> Bend;
  // By the direction code of the layer.
  std::array<MoveCosts, 4> LayerDirection;
  // By where the target lies on each axis: 0 below, 1 level with the node, 2 above.
  std::array<std::array<MoveCosts, 3>, 3> TargetSide;
};

}  // namespace kdx
