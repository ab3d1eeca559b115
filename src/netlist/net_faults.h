// net_faults.h: faults of whole nets, which no gap between two pieces of copper shows.
#pragma once

#include <algorithm>
#include <map>
#include <optional>

#include "clearance/planes.h"
#include "netlist/net_parts.h"

namespace kdx {

// By the size of each. Nothing when several are equally large.
template <class Group>
std::optional<Group> FindLargest(const std::map<Group, int>& sizes) {
  const auto bySize = [](const auto& a, const auto& b) { return a.second < b.second; };
  const auto largest = std::ranges::max_element(sizes, bySize);
  const auto isAsLarge = [&](const auto& group) { return group.second == largest->second; };
  if (std::ranges::count_if(sizes, isAsLarge) != 1) return std::nullopt;
  return largest->first;
}

// On the board as it is; it must not change meanwhile. Where what belongs together is apart, or what does not meets,
// the largest part is right and the others are at fault; of several that are equally large all are.
class NetFaults {
 public:
  // Whether the pad or via is joined to a plane, or a region of one, that is there for another net: tied to it, or
  // drilled through it without room around the hole.
  bool IsOnForeignPlane(const PrimitiveHeader* drilled);
  // Whether no connections lead from the pad to its net. An open one between two pads that are tied to the same plane
  // is none: a region keeps them apart.
  bool IsCutOff(const Pad* pad);

 private:
  struct Parts : PadGroups {
    explicit Parts(const Net* net);
    std::optional<int> Largest;
    bool AreOne = false;  // then nobody has to look up a pad
  };

  using Owners = std::map<PlaneRegion, std::optional<const Net*>>;
  static Owners FindOwners();

  std::optional<Owners> ownersOfPlanes_;  // found when one is first asked for
  std::map<const Net*, Parts> parts_;
};

}  // namespace kdx
