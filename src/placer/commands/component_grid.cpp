// component_grid.cpp: puts the components onto the component grid.
#include "placer/commands/component_grid.h"

#include <algorithm>

#include "boarddb/component.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "common/cursor.h"
#include "placer/commands/moved_components.h"

namespace kdx {

void MoveComponentsToGridCommand() {
  const BusyCursor busy;
  const double grid = std::clamp<double>(GetComponentGrid(), Mil(5), Mil(1000));
  SetComponentGrid(grid);

  BeginUndoGroup("Move Comps to Grid");
  MovedComponents moved;
  ForEachComponent([&](Component* component) {
    if (!IsLocked(component))
      moved.MoveTo(component, NearestOnGrid(component->X, GetOriginX(), grid),
                   NearestOnGrid(component->Y, GetOriginY(), grid));
  });
}

}  // namespace kdx
