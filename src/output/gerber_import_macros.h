// gerber_import_macros.h: apertures that a film describes piece by piece.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "geometry/types.h"

namespace kdx {

struct FilmArea {
  std::vector<Point> outline;
  bool isClear = false;  // takes away from those before it
};

// The areas of a macro, about the point of the flash.
std::vector<FilmArea> BuildMacro(std::string_view macro, std::vector<double> parameters);

// The pad that looks like these areas, if one does.
struct PadForm {
  int shape;
  double sizeX, sizeY;
  Real rotation;
  Point centre;
};
std::optional<PadForm> FindPadForm(const std::vector<FilmArea>& areas);

}  // namespace kdx
