// gerber_import_macros.h: apertures that a film describes piece by piece.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "geometry/types.h"

namespace kdx {

using FilmOutline = std::vector<Point>;

// The areas that the macro exposes, about the point of the flash. What it leaves clear in them is passed over.
std::vector<FilmOutline> BuildMacro(std::string_view macro, std::vector<double> parameters);

// The pad that looks like these areas, if one does.
struct PadForm {
  int shape;
  double sizeX, sizeY;
  Real rotation;
  Point centre;
};
std::optional<PadForm> FindPadForm(const std::vector<FilmOutline>& areas);

}  // namespace kdx
