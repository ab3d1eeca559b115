// fills.h: turns horizontal and vertical tracks into rectangles, as few as possible.
#pragma once

#include <span>
#include <vector>

#include "pour/obstacles.h"

namespace kdx {

// For the hatch of a polygon: what its fills must keep clear of, and how far its lines lie apart. Fills also close the
// gaps between neighbouring lines then.
struct HatchRules {
  const PourObstacles* Obstacles = nullptr;
  Length Grid = 0;
};

// Images of fills with the layers, nets and polygons of the tracks. The other tracks are passed over.
std::vector<Fill> ConvertHorizontalTracks(std::span<const Track> tracks, const HatchRules& rules = {});
std::vector<Fill> ConvertVerticalTracks(std::span<const Track> tracks, const HatchRules& rules = {});

}  // namespace kdx
