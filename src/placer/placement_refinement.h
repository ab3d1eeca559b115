// placement_refinement.h: shortens the connections of components that lie on the board without overlapping.
#pragma once

#include <span>
#include <vector>

#include "boarddb/records.h"

namespace kdx {

// Components that move together, and the room that each of them keeps around its box.
struct PlacedUnit {
  struct Member {
    kdx::Component* Component;
    Length Margin;
  };
  std::vector<Member> Members;
  bool Movable = true;
};

// Moves the units to better places on the grid inside the outline and, when wanted, turns them, until nothing gets
// better or the operation is aborted. No two boxes overlap afterwards that did not before.
void RefinePlacement(std::span<const PlacedUnit> units, std::span<const WorldBox> obstacles, const WorldBox& outline,
                     Length grid, bool mayTurn);

}  // namespace kdx
