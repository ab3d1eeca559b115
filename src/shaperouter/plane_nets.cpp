// plane_nets.cpp: a polygon gives its net a part of the plane, and no other.
#include "shaperouter/plane_nets.h"

#include <map>
#include <set>
#include <utility>

#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/via.h"
#include "boarddb/walks.h"
#include "netlist/joined_copper.h"

namespace kdx {

// Works out which net owns which part of each internal plane, and which holes must still be tied
// to it. The constructor finds, for each plane, the one net that uses it without a polygon there;
// a second such net sets the entry back to null for good. RegionAt checks a hole against these
// owners, and FindMissingTies builds on it to compare the parts of a net's copper.
PlaneNets::PlaneNets() {
  for (int plane = FirstPlaneLayer; plane <= LastPlaneLayer; ++plane) {
    std::set<const Net*> ofPolygons;
    ForEachPolygonOnLayer([&](Polygon* polygon) { ofPolygons.insert(GetNetOnBoard(polygon)); }, plane);
    int others = 0;
    ForEachNet([&](Net* net) {
      if (net->PlaneLayer == plane && !ofPolygons.contains(net))
        rest_[plane - FirstPlaneLayer] = ++others == 1 ? net : nullptr;
    });
  }
}

std::optional<PlaneRegion> PlaneNets::RegionAt(Length x, Length y, Length holeSize, const Net* net) const {
  if (!net || !IsPlaneLayer(net->PlaneLayer)) return std::nullopt;
  // A trial pad that is never put on the board: it carries the relief code of the net's plane, so
  // the region search treats the hole as tied.
  Pad tied;
  tied.X = x;
  tied.Y = y;
  tied.HoleSize = holeSize;
  tied.Layer = MultiLayer;
  tied.PlaneConnection = static_cast<std::uint8_t>(ReliefCodeOfPlane(net->PlaneLayer));
  const std::vector<PlaneRegion> regions = FindRegionsAtHole(tied);
  if (regions.size() != 1) return std::nullopt;
  const auto& [plane, polygon] = regions[0];
  if ((polygon ? GetNetOnBoard(polygon) : NetOfRest(plane)) != net) return std::nullopt;
  return regions[0];
}

std::vector<PrimitiveHeader*> PlaneNets::FindMissingTies(Net* net, const std::vector<Via*>& vias) const {
  std::vector<std::pair<PrimitiveHeader*, PlaneRegion>> holes;
  const auto add = [&](auto* hole) {
    if (const auto region = RegionAt(hole->X, hole->Y, hole->HoleSize, net)) holes.emplace_back(hole, *region);
  };
  // Pins go in before vias, and the last loop takes the first hole of each part, so a part with
  // both is tied at its pin.
  ForEachNodeInList(
      [&](NetNode* node) {
        Pad* const pad = GetNodeRealPad(node);
        if (pad && pad->Layer == MultiLayer && !PlaneLayerOfCode(pad->PlaneConnection)) add(pad);
      },
      net->Nodes);
  for (Via* via : vias)
    if (!IsBlindVia(via)) add(via);
  std::vector<PrimitiveHeader*> missing;
  if (holes.empty()) return missing;

  const auto pieceOf = [](const PlaneRegion& region) {
    return CopperPiece(const_cast<Polygon*>(region.second), region.first);
  };
  CopperPieces pieces;
  for (const auto& [hole, region] : holes) pieces.insert(pieces.end(), {hole, pieceOf(region)});
  JoinedCopper joined(net);
  joined.Separate(pieces);
  for (const CopperPiece& piece : pieces) joined.AnyPadOf(piece);  // from here on the numbers of the parts stay
  std::map<PlaneRegion, std::set<int>> parts;                      // that have pads and meet there
  for (const auto& [hole, region] : holes)
    for (const CopperPiece& piece : {CopperPiece(hole), pieceOf(region)})
      if (joined.AnyPadOf(piece)) parts[region].insert(joined.PartOf(piece));
  // Fewer than two parts with pads leave nothing to join. Otherwise the plane's own part is
  // dropped, as it needs no tie: from parts 1, 2 and 3 with the plane in 1, 2 and 3 remain.
  for (auto& [region, met] : parts) met.size() < 2 ? met.clear() : void(met.erase(joined.PartOf(pieceOf(region))));
  for (const auto& [hole, region] : holes)
    if (parts[region].erase(joined.PartOf(hole))) missing.push_back(hole);
  return missing;
}

}  // namespace kdx
