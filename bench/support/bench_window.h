// bench_window.h: the board of the measurements in a window of a large screen.
#pragma once

#include "platform/windows.h"

namespace kdx {

BoardWindow* OpenBenchWindow(int& argc, char** argv);

}  // namespace kdx
