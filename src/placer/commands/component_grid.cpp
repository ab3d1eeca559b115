// component_grid.cpp: puts the components onto the component grid.
#include "placer/commands/component_grid.h"

#include <algorithm>
#include <vector>

#include "boarddb/component.h"
#include "boarddb/recorders.h"
#include "boarddb/transform.h"
#include "boarddb/walks.h"
#include "common/cursor.h"
#include "common/slots.h"
#include "netlist/clearance_check.h"

namespace kdx {

void MoveComponentsToGridCommand() {
  const BusyCursor busy;
  const double grid = std::clamp<double>(GetComponentGrid(), Mil(5), Mil(1000));
  SetComponentGrid(grid);

  BeginUndoGroup("Move Comps to Grid");
  std::vector<Component*> moved;
  ForEachComponent([&](Component* component) {
    const Length x = NearestOnGrid(component->X, GetOriginX(), grid);
    const Length y = NearestOnGrid(component->Y, GetOriginY(), grid);
    if (IsLocked(component) || (x == component->X && y == component->Y)) return;
    const Placement before = CopyPlacement(RecordKind::Component, component);
    MoveComponentTo(component, x, y);
    RecordPlacement(RecordKind::Component, component, before);
    moved.push_back(component);
  });
  if (moved.empty()) return;
  MarkBoardModified();
  for (Component* component : moved) CheckComponentClearance(component);
  RecheckMarkedPrimitives();
  CallRedrawViewHook();
}

}  // namespace kdx
