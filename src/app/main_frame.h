// main_frame.h: the frame with everything that belongs to it.
#pragma once

#include <functional>

namespace kdx {

inline constexpr char programTitle[] = "Marlix Design System - PCB Design";

void OpenMainFrame();

// Opens the boards of the last run or of the command line; without any it asks for a file.
void OpenStartupBoards();

// The defaults file: read once the frame is there, written while the boards are still open.
extern std::function<void()> DefaultsReader;
extern std::function<void()> DefaultsWriter;

}  // namespace kdx
