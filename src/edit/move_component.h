// move_component.h: moves components with the mouse, with the copper that hangs on them.
#pragma once

#include "boarddb/records.h"

namespace kdx {

// The component follows the cursor until Enter (true) or Escape, which leaves it as it was. It can be turned, mirrored
// and turned over on the way. While `UndoRecordingOn` is set this is a step of the history.
bool MoveComponent(Component* component);

void MoveComponentsCommand();
void MoveComponentCommand();  // that under the last click

}  // namespace kdx
