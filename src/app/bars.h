// bars.h: the tool box and the status bar as the program uses them.
#pragma once

namespace kdx {

void SetupFrameBars();

void ToggleToolBoxCommand();
void ToggleStatusBarCommand();
void ToggleScrollBarsCommand();

}  // namespace kdx
