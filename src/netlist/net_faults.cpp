// net_faults.cpp: which nets meet on the planes, and which pads of a net are apart from the others.
#include "netlist/net_faults.h"

#include "boarddb/connection.h"
#include "boarddb/net.h"
#include "boarddb/walks.h"

namespace kdx {

namespace {

// Judges pads and vias by the company they keep. IsOnForeignPlane compares the net of a drilled
// primitive with the owner of each region it meets, and IsCutOff compares the group of a pad with
// the largest group of its net. Owners and groups are worked out at the first question and kept,
// so one NetFaults serves for one state of the board.
bool AreOnOnePlane(const Pad* a, const Pad* b) {
  const auto ofA = FindRegionOfPad(*a), ofB = FindRegionOfPad(*b);
  return ofA && ofB && ofA->first == ofB->first;
}

}  // namespace

NetFaults::Owners NetFaults::FindOwners() {
  std::map<PlaneRegion, std::map<const Net*, int>> tied;
  const auto add = [&](Pad* each) {
    if (const auto of = FindRegionOfPad(*each)) ++tied[*of][GetNetOnBoard(each)];
  };
  ForEachPad(add);
  ForEachOwnedPad(add);
  Owners owners;
  for (const auto& [of, nets] : tied) {
    // A region that has a net belongs to it. Otherwise the pads vote: 5 against 2 gives the first
    // net, 3 against 3 gives no owner.
    const Net* const own = GetNetOnBoard(of.second);
    owners.emplace(of, own ? own : FindLargest(nets));
  }
  return owners;
}

bool NetFaults::IsOnForeignPlane(const PrimitiveHeader* drilled) {
  std::vector<PlaneRegion> regions = FindTouchedRegions(*drilled);
  if (drilled->Kind == RecordKind::Pad)
    std::ranges::copy(FindRegionsAtHole(*static_cast<const Pad*>(drilled)), std::back_inserter(regions));
  if (regions.empty()) return false;
  if (!ownersOfPlanes_) ownersOfPlanes_ = FindOwners();
  const Net* const net = GetNetOnBoard(drilled);
  return std::ranges::any_of(regions, [&](const PlaneRegion& region) {
    // A missing owner differs from any net, even from none, so all pads of a tied region are at
    // fault.
    if (const auto owner = ownersOfPlanes_->find(region); owner != ownersOfPlanes_->end()) return owner->second != net;
    const Net* const own = GetNetOnBoard(region.second);  // of a region that nothing is tied to
    return own && own != net;
  });
}

NetFaults::Parts::Parts(const Net* net) {
  for (Connection* connection = net->Connections; connection; AdvanceConnection(connection)) {
    const Pad *const a = GetConnectionRealPadA(connection), *const b = GetConnectionRealPadB(connection);
    if (a && b && (IsConnectionRouted(connection) || !AreOnOnePlane(a, b))) Join(a, b);
  }
  std::map<int, int> sizes;
  for (NetNode* node = net->Nodes; node; AdvanceNode(node))
    if (node->Pad && !IsProxyPad(node->Pad)) ++sizes[Of(node->Pad)];
  Largest = FindLargest(sizes);
  // Differs from having a largest part: groups of 4 and 2 pads have one but are not one.
  AreOne = sizes.size() == 1;
}

bool NetFaults::IsCutOff(const Pad* pad) {
  const Net* const net = GetNodeNet(FindNodeOfPad(pad));
  if (!IsLinked(net)) return false;
  // The groups are built just when the net is not in the map yet.
  Parts& parts = parts_.try_emplace(net, net).first->second;
  return !parts.AreOne && parts.Largest != parts.Of(pad);
}

}  // namespace kdx
