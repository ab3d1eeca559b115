// create_component.cpp: the way of a new component from its pattern to its place.
#include "edit/create_component.h"

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/constructors.h"
#include "boarddb/slots.h"
#include "boarddb/transform.h"
#include "boarddb/walks.h"
#include "common/value_scope.h"
#include "edit/changed_objects.h"
#include "edit/move_component.h"
#include "netlist/eco_log.h"
#include "view/location.h"

namespace kdx {

namespace {

// Placed on another component, the new one would hide it.
void RedrawComponentAtLocation(Component* component) {
  if (WorldPoint{component->X, component->Y} == GetLocationXY()) RedrawRecord(component);
}

}  // namespace

// The component is put on the board before the user moves it, so giving up the move has to take it
// off again. False means that it could not be made or was not placed; in both cases none is left
// behind.
bool CreateComponent(std::string_view pattern, std::string_view designator, std::string_view comment,
                     PatternLists&& primitives) {
  Component* component = MakeComponent(pattern, designator, comment, std::move(primitives));
  if (!component) return false;
  SetLocationFromMouse();
  MoveComponentTo(component, GetLocationX(), GetLocationY());
  AddComponent(component);
  RedrawRecord(component);
  // Without this the copper at the starting point, which has nothing to do with the new part,
  // would be dragged along.
  const ValueScope<int> alone(Options->DragTracksMode, DragNothing);
  if (!MoveComponent(component)) {
    // Erased and unlinked before it is freed, as both steps still need the record.
    UndrawRecord(component);
    UnlinkComponent(component);
    FreeComponent(component);
    return false;
  }
  // Logged after the move has succeeded, so an abandoned component leaves no entry.
  EcoLogAddPart(GetComponentDesignatorText(component), component->Pattern);
  FinishPlacing(component);
  ForEachComponent(RedrawComponentAtLocation);
  return true;
}

}  // namespace kdx
