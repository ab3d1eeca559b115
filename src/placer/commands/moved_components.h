// moved_components.h: what the placement tools do with each component that they move.
#pragma once

#include <vector>

#include "boarddb/placement.h"
#include "files/component_place.h"

namespace kdx {

// One choice in a menu may move the whole board. Whether it shall, as the option ConfirmGlobalChange wants it asked.
bool AskMoveComponents(std::size_t count);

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
    PlaceAll({component}, [&] { change(component); });
  }
  template <class Change>
  void PlaceAll(const std::vector<Component*>& components, Change change) {
    std::vector<Placement> before;
    for (Component* component : components) before.push_back(CopyPlacement(RecordKind::Component, component));
    change();
    for (std::size_t n = 0; n < components.size(); ++n) {
      ShiftOntoBoard(components[n]);
      Finish(components[n], before[n]);
    }
  }

 private:
  void Finish(Component* component, const Placement& before);
  bool any_ = false;
};

}  // namespace kdx
