// library_drawing.h: draws the patterns that a text describes; resources/patterns.txt tells how.
#pragma once

#include <optional>
#include <string_view>

#include "files/library_image.h"

namespace kdx {

// A new library with these patterns; nothing when a line can't be understood.
std::optional<LibraryImage> DrawLibrary(std::string_view text);

}  // namespace kdx
