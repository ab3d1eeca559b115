// component_grid.cpp: puts the components onto the component grid.
#include "placer/commands/component_grid.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "boarddb/component.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "common/cursor.h"
#include "placer/commands/moved_components.h"

namespace kdx {

// Works in two passes: it first collects the unlocked components whose reference point is off the
// grid, each with its target, then moves them in one undo step once the user agrees to their
// number. The clamped grid is stored before the question, so it stays even when the answer is no.
void MoveComponentsToGridCommand() {
  const double grid = std::clamp<double>(GetComponentGrid(), Mil(5), Mil(1000));
  SetComponentGrid(grid);

  std::vector<std::pair<Component*, WorldPoint>> offGrid;
  ForEachComponent([&](Component* component) {
    const WorldPoint to{NearestOnGrid(component->X, GetOriginX(), grid),
                        NearestOnGrid(component->Y, GetOriginY(), grid)};
    if (!IsLocked(component) && (to.X != component->X || to.Y != component->Y)) offGrid.emplace_back(component, to);
  });
  if (!AskMoveComponents(offGrid.size())) return;
  const BusyCursor busy;
  BeginUndoGroup("Move Comps to Grid");
  MovedComponents moved;
  for (const auto& [component, to] : offGrid) moved.MoveTo(component, to.X, to.Y);
}

}  // namespace kdx
