// hand.h: a hand that moves the mouse and presses keys for a command that waits for a point.
#pragma once

#include <vector>

#include "common/function_ref.h"
#include "platform/windows.h"

namespace kdx {

// Milliseconds of processor time for each of these events, without the sleep between two. An Escape follows them.
double MillisecondsOfSteps(BoardWindow& window, std::vector<InputEvent> events, FunctionRef<void()> command);

InputEvent MouseMove(int x, int y);
InputEvent MouseClick(int x, int y);
InputEvent KeyStroke(int key);

}  // namespace kdx
