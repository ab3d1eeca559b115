// plot_order.cpp: from each place on to the nearest one that is left.
#include "output/plot_order.h"

#include <vector>

#include "boarddb/board.h"
#include "boarddb/lists.h"
#include "netlist/nearest_points.h"

namespace kdx {

void OrderComponents() {
  std::vector<Component*> components;
  std::vector<WorldPoint> places;
  for (Component* component = FirstComponent(); component; AdvanceComponent(component)) {
    components.push_back(component);
    places.push_back({component->X, component->Y});
  }
  NearestPoints left(places);
  for (int i = 0; i < static_cast<int>(places.size()); ++i) left.Add(i, i);
  const auto distance = [](std::int64_t dx, std::int64_t dy) { return dx + dy; };
  Component* head = nullptr;  // the chosen ones, the last first
  WorldPoint at{0, 0};
  for (int next; (next = left.Find(at, distance)) >= 0; at = places[next]) {
    left.Remove(next);
    SetNextRecord(components[next], head);
    if (head) SetPrevRecord(head, components[next]);
    head = components[next];
  }
  if (head) SetPrevRecord(head, nullptr);
  SetFirstComponent(head);
}

}  // namespace kdx
