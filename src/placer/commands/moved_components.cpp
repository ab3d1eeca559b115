// moved_components.cpp: records, checks and draws moved components.
#include "placer/commands/moved_components.h"

#include <new>

#include "boarddb/board.h"
#include "boarddb/recorders.h"
#include "boarddb/transform.h"
#include "common/progress.h"
#include "common/slots.h"
#include "netlist/clearance_check.h"

namespace kdx {

MovedComponents::~MovedComponents() {
  if (moved_.empty()) return;
  MarkBoardModified();
  try {
    for (Component* component : moved_) CheckComponentClearance(component);
    RecheckMarkedPrimitives();
  } catch (const std::bad_alloc&) {
    ReportOutOfMemory();
  }
  CallRedrawViewHook();
}

void MovedComponents::MoveTo(Component* component, Length x, Length y) {
  if (component->X == x && component->Y == y) return;
  Place(component, [=](Component* moved) { MoveComponentTo(moved, x, y); });
}

void MovedComponents::Finish(Component* component, const Placement& before) {
  RecordPlacement(RecordKind::Component, component, before);
  moved_.push_back(component);
}

}  // namespace kdx
