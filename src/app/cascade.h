// cascade.h: lays the board windows in steps, each with its title in sight.
#pragma once

#include <vector>

#include "platform/windows.h"

namespace kdx {

// From the lowest window to the one on top.
std::vector<WindowPlace> CascadePlaces(int windows, int width, int height, const FrameMetrics& metrics);

void CascadeBoardWindows();

}  // namespace kdx
