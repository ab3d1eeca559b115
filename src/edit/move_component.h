// move_component.h: moves a component with the mouse.
#pragma once

namespace kdx {

// The picked component follows the cursor until Enter (true) or Escape, which leaves it where it was.
bool MoveComponent();

}  // namespace kdx
