// rectangle_picker.h: lets the user drag a rectangle open.
#pragma once

#include <optional>
#include <string_view>

#include "geometry/types.h"

namespace kdx {

// Asks for two corners; nothing after Escape. The rectangle is normalised and never empty.
std::optional<WorldBox> PickRectangle(std::string_view firstPrompt, std::string_view secondPrompt);

// Rectangles with the proportions of the window: by two corners, and by centre and corner.
std::optional<WorldBox> PickZoomWindowByCorners(std::string_view firstPrompt, std::string_view secondPrompt);
std::optional<WorldBox> PickZoomWindowByCentre(std::string_view firstPrompt, std::string_view secondPrompt);

}  // namespace kdx
