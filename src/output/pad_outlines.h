// pad_outlines.h: what prints and pen plots need to know of the outlines of pads and vias.
#pragma once

#include <array>

#include "boarddb/records.h"

namespace kdx {

// The corners of an octagon about its centre, counter-clockwise.
std::array<Point, 8> OctagonCorners(Real halfX, Real halfY, Real rotation);

// A pad that has the size of the via on every output layer.
Pad MakeOutputPadOfVia(const Via& via);

}  // namespace kdx
