// design_file.h: the board as the outside shape-based router reads it.
#pragma once

#include <string>

namespace kdx {

// Brings the planes of nets in line with the polygons on plane layers. False when the board has too many kinds of pads,
// or after a failure; both are said, and an old file stays.
bool WriteDesignFile(const std::string& fileName);

}  // namespace kdx
