// moved_components.h: what the placement tools do with each component that they move.
#pragma once

#include "boarddb/placement.h"
#include "files/component_place.h"

namespace kdx {

// Moves are recorded in the open step of the history. When this ends, they are drawn.
class MovedComponents {
 public:
  MovedComponents() = default;
  MovedComponents(const MovedComponents&) = delete;
  MovedComponents& operator=(const MovedComponents&) = delete;
  ~MovedComponents();

  void MoveTo(Component* component, Length x, Length y);  // its reference point

  // Any other change of place.
  template <class Change>
  void Place(Component* component, Change change) {
    const Placement before = CopyPlacement(RecordKind::Component, component);
    change(component);
    ShiftOntoBoard(component);
    Finish(component, before);
  }

 private:
  void Finish(Component* component, const Placement& before);
  bool any_ = false;
};

}  // namespace kdx
