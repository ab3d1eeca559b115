// joined_copper.h: which copper of a net is joined, on the board as it is.
#pragma once

#include <array>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "boarddb/records.h"
#include "common/function_ref.h"

namespace kdx {

// Whether it can join others: tracks, vias, arcs, fills and real pads on the signal layers and 34.
bool IsJoiningCopper(const PrimitiveHeader* primitive);

// The copper that touches a piece. The piece may be a copy of one that was there before.
void ForEachTouching(const PrimitiveHeader* piece, FunctionRef<void(PrimitiveHeader*)> found);

// Copper of the net and what has no net joins; pads without a net stand for themselves. Planes join the pads that are
// tied to them, region by region. No piece is looked around twice, and none before a question needs it.
class JoinedCopper {
 public:
  using Pieces = std::unordered_set<const PrimitiveHeader*>;
  explicit JoinedCopper(Net* net, const Pieces* without = nullptr) : net_(net), without_(without) {}

  bool Joins(const PrimitiveHeader* piece) const;  // whether it is copper that may join others of the net

  // A part is known by a number until more is found to belong to it. Of two that are not joined one is whole.
  bool AreJoined(PrimitiveHeader* a, PrimitiveHeader* b);
  int PartOf(PrimitiveHeader* piece);
  bool IsWhole(int part) const { return parts_[part].Next == parts_[part].Open.size(); }
  int WholePartOf(PrimitiveHeader* piece);
  const std::vector<Pad*>& PadsOf(int part) const { return parts_[part].Pads; }
  Pad* AnyPadOf(PrimitiveHeader* piece);  // null when nothing leads to one

  // The polygon of a plane that the pad is tied to, or what stands for the plane itself; null for none.
  PrimitiveHeader* RegionOf(const Pad* pad);

 private:
  struct Part {
    int Parent, Size = 1;
    std::vector<PrimitiveHeader*> Open;  // to be looked around in turn, from `Next` on: what is near is found soon
    std::size_t Next = 0;
    std::vector<Pad*> Pads;
  };

  void LookAround(int part);
  void Join(PrimitiveHeader* a, PrimitiveHeader* b);
  void JoinRegion(PrimitiveHeader* region);

  Net* const net_;
  const Pieces* const without_;  // is not there
  std::unordered_map<const PrimitiveHeader*, int> places_;
  std::vector<Part> parts_;
  std::array<Polygon, LastPlaneLayer - FirstPlaneLayer + 1> planes_;    // stand for the planes outside all polygons
  std::unordered_map<const PrimitiveHeader*, std::vector<Pad*>> tied_;  // to each region
};

}  // namespace kdx
