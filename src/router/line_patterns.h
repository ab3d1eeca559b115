// line_patterns.h: the patterns of the line-probe pass, for the connection whose ends are loaded and the layer pair
// being tried.
#pragma once

#include <span>

namespace kdx {

// Each is true when it has laid the whole connection; else it adds nothing.
using LinePattern = bool (*)();
std::span<const LinePattern> GetLinePatterns();  // in the order in which they are tried

}  // namespace kdx
