// component_clearance.cpp: the boxes of components, and the room around them.
#include "netlist/component_clearance.h"

#include <algorithm>

#include "boarddb/extents.h"
#include "boarddb/lists.h"
#include "boarddb/settings.h"
#include "boarddb/walks.h"
#include "clearance/record_shapes.h"

namespace kdx {

namespace {

Length ClearanceOf(const Component& part) {
  const PlacementSettings& placement = GetPlacementSettings();
  return CountList(part.Pads) >= largePartFrom ? placement.LargeComponentClearance : placement.SmallComponentClearance;
}

}  // namespace

PlacedPart::PlacedPart(Component* part)
    : Part(part),
      Clearance(ClearanceOf(*part)),
      Box(GetOwnBox(part)),
      Space(GrowBox(Box, Clearance / 2 - roundingLoss)) {
  Component image = *part;
  ComputeComponentLayerFromMembers(&image);
  Side = image.Layer;
}

std::vector<PlacedPart> ListPlacedParts() {
  std::vector<PlacedPart> parts;
  ForEachComponent([&](Component* component) { parts.emplace_back(component); });
  return parts;
}

bool AreTooNear(const PlacedPart& a, const PlacedPart& b) {
  const bool sameSide = a.Side == b.Side || a.Side == MultiLayer || b.Side == MultiLayer;
  return sameSide && BoxesOverlap(a.Space, b.Space);
}

Length GapBetween(const PlacedPart& a, const PlacedPart& b) {
  const auto gap = [](std::int64_t lowA, std::int64_t highA, std::int64_t lowB, std::int64_t highB) {
    return std::max(lowB - highA, lowA - highB);
  };
  return ToLength(std::max(
      {std::int64_t{0}, gap(a.Box.X1, a.Box.X2, b.Box.X1, b.Box.X2), gap(a.Box.Y1, a.Box.Y2, b.Box.Y1, b.Box.Y2)}));
}

Length WantedBetween(const PlacedPart& a, const PlacedPart& b) { return a.Clearance / 2 + b.Clearance / 2; }

}  // namespace kdx
