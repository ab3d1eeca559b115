// board_windows.h: the windows of the open boards, and which board is the current one.
#pragma once

#include <string_view>

#include "platform/windows.h"

namespace kdx {

struct Board;

// Opens a window with an empty board, which becomes the current one. Nil when memory is exhausted.
BoardWindow* OpenBoardWindow(std::string_view title, const WindowPlace& place = {});

// Puts a board in the place of the current one: in its window, under its name. The old one is freed.
void GiveWindowTo(Board* board);

// Makes the board of the active window the current one, with the menus that go with it.
// While a command runs its board stays the current one; the frame calls this again afterwards.
void FollowActiveWindow();

// The menu bar and the tool box work only when this is on and a board window is open.
void EnableFrameMenus(bool enable);

// Tools and keys work on a board that is seen, not behind a placer.
bool IsPlacerInFront();

}  // namespace kdx
