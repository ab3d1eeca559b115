// moved_components.cpp: records and draws moved components.
#include "placer/commands/moved_components.h"

#include "boarddb/board.h"
#include "boarddb/recorders.h"
#include "boarddb/transform.h"
#include "common/messages.h"
#include "common/options.h"
#include "common/slots.h"

namespace kdx {

// Wraps changes of place so that each is recorded against the placement copied before it. The
// redraw and the mark on the board wait for the destructor and happen once, however many
// components moved.
bool AskMoveComponents(std::size_t count) {
  if (count == 0 || !Options->ConfirmGlobalChange) return true;
  return AskYesNoBox(
      "Move " + std::to_string(count) + (count == 1 ? " component" : " components") + "? What is routed stays behind.",
      ButtonYes);
}

MovedComponents::~MovedComponents() {
  if (!any_) return;
  MarkBoardModified();
  CallRedrawViewHook();
}

void MovedComponents::MoveTo(Component* component, Length x, Length y) {
  // A component that is there already leaves no record and does not set any_.
  if (component->X == x && component->Y == y) return;
  Place(component, [=](Component* moved) { MoveComponentTo(moved, x, y); });
}

void MovedComponents::Finish(Component* component, const Placement& before) {
  RecordPlacement(RecordKind::Component, component, before);
  any_ = true;
}

}  // namespace kdx
