// pad_outlines.cpp: octagons, and vias as pads.
#include "output/pad_outlines.h"

#include <algorithm>

#include "boarddb/pad.h"
#include "geometry/angles.h"

namespace kdx {

// Gives the drivers octagons as eight corners and vias as pads, so that a via can be drawn like a
// pad. The corners are cut by half of the shorter half side: halves of 40 and 20 cut 10, so the
// first corner lies at (-30, -20) before turning.
std::array<Point, 8> OctagonCorners(Real halfX, Real halfY, Real rotation) {
  const Real cut = std::min(halfX, halfY) / 2, cosine = CosDegrees(rotation), sine = SinDegrees(rotation);
  std::array<Point, 8> corners = {{{cut - halfX, -halfY},
                                   {halfX - cut, -halfY},
                                   {halfX, cut - halfY},
                                   {halfX, halfY - cut},
                                   {halfX - cut, halfY},
                                   {cut - halfX, halfY},
                                   {-halfX, halfY - cut},
                                   {-halfX, cut - halfY}}};
  // Both coordinates are worked out before the assignment, so Y still uses the unturned X.
  for (Point& corner : corners) corner = {corner.X * cosine - corner.Y * sine, corner.X * sine + corner.Y * cosine};
  return corners;
}

Pad MakeOutputPadOfVia(const Via& via) {
  Pad pad = MakePadOfVia(via);
  // Set after the pad is made, so that these three are the via's own values.
  pad.HoleSize = via.HoleSize;
  pad.SolderMaskExpansion = via.SolderMaskExpansion;
  pad.PlaneClearance = via.PlaneClearance;
  return pad;
}

}  // namespace kdx
