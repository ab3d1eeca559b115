// placement_refinement.h: shortens the connections of components that lie on the board without overlapping.
#pragma once

#include <span>
#include <vector>

#include "common/function_ref.h"
#include "geometry/types.h"

namespace kdx {

// Components that move together. What belongs to them is given about their reference point, as they lay at first.
struct PlacedUnit {
  struct Pin {
    int Net;  // counted from 0
    WorldPoint Place;
  };
  std::vector<Pin> Pins;
  std::vector<WorldBox> Boxes;  // with the room that each of them keeps
  WorldPoint At;                // the reference point
  int Turn = 0;                 // quarter turns since then
  int Side = 0;                 // of the board; 0 takes both
  bool Movable = true;
};

// Moves the units to better places on the grid inside the outline and, when wanted, turns them, with room for tracks
// around those with many pins. No two boxes overlap afterwards that did not before. `schedules`: how often worse places
// are taken, too, less and less, which leads out of dead ends; every second one begins by placing all units anew. The
// best outcome counts. `afterMove` answers whether to go on.
void RefinePlacement(std::span<PlacedUnit> units, std::span<const WorldBox> obstacles, const WorldBox& outline,
                     Length grid, bool mayTurn, int schedules, FunctionRef<bool()> afterMove);

}  // namespace kdx
