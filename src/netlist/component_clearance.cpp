// component_clearance.cpp: the boxes of components, and the room around them.
#include "netlist/component_clearance.h"

#include <algorithm>
#include <numeric>
#include <set>

#include "boarddb/component.h"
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

std::vector<std::pair<int, int>> FindTooNear(const std::vector<PlacedPart>& parts) {
  std::vector<int> fromLeft(parts.size());
  std::iota(fromLeft.begin(), fromLeft.end(), 0);
  std::ranges::sort(fromLeft, {}, [&](int n) { return parts[n].Space.X1; });
  std::vector<std::pair<int, int>> pairs;
  for (std::size_t i = 0; i < parts.size(); ++i)
    for (std::size_t k = i + 1; k < parts.size() && parts[fromLeft[k]].Space.X1 <= parts[fromLeft[i]].Space.X2; ++k)
      if (AreTooNear(parts[fromLeft[i]], parts[fromLeft[k]])) pairs.push_back(std::minmax({fromLeft[i], fromLeft[k]}));
  std::ranges::sort(pairs);
  return pairs;
}

std::vector<std::string> NameMovableTooNear() {
  const std::vector<PlacedPart> parts = ListPlacedParts();
  std::set<int> near;
  for (const auto& [a, b] : FindTooNear(parts)) near.insert({a, b});
  std::vector<std::string> names;
  for (const int n : near)
    if (!IsLocked(parts[n].Part)) names.push_back(GetComponentDesignatorText(parts[n].Part));
  return names;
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
