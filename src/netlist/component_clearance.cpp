// component_clearance.cpp: the boxes of components, and the room around them.
#include "netlist/component_clearance.h"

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
    : Part(part), Box(GetOwnBox(part)), Space(GrowBox(Box, ClearanceOf(*part) / 2 - roundingLoss)) {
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

}  // namespace kdx
