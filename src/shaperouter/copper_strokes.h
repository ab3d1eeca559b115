// copper_strokes.h: arcs and fills as wires. Routers read copper areas, too, but lay tracks of other nets through them.
#pragma once

#include <vector>

#include "boarddb/records.h"

namespace kdx {

struct CopperStroke {
  Length Width;
  std::vector<WorldPoint> Points;  // two at least, and no two alike one after the other
};

// Cover the copper, and reach a tenth of a mil or two beyond it at most.
std::vector<CopperStroke> StrokesOf(const Arc& arc);
std::vector<CopperStroke> StrokesOf(const Fill& fill);

}  // namespace kdx
