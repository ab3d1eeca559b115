// board_mouse.h: what the mouse does on a board while no command runs.
#pragma once

#include "platform/input.h"

namespace kdx {

void UseBoardMouse(const InputEvent& event);

}  // namespace kdx
