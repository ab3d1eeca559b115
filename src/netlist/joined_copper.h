// joined_copper.h: which copper of a net is joined, on the board as it is.
#pragma once

#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "boarddb/records.h"
#include "common/function_ref.h"

namespace kdx {

// Whether it can join others: tracks, vias, arcs, fills and real pads on the signal layers and 34.
bool IsJoiningCopper(const PrimitiveHeader* primitive);

// Copper that is in one piece: a record, or, of a track, arc or fill for all layers, that on one of them. On a plane it
// is the region inside a polygon, or outside all of them, which has no record.
struct CopperPiece {
  PrimitiveHeader* Record;
  int Layer = 0;

  CopperPiece(PrimitiveHeader* record, int layer = 0) : Record(record), Layer(layer) {}
  bool operator==(const CopperPiece&) const = default;
};
using CopperPieces = std::vector<CopperPiece>;
void AddPieces(PrimitiveHeader* record, CopperPieces& pieces);

// The copper that touches a record, on one layer or on all that it has. It may be a copy of one that was there before.
void ForEachTouching(const PrimitiveHeader* record, int layer, FunctionRef<void(CopperPiece)> found);
void ForEachTouching(const PrimitiveHeader* record, FunctionRef<void(CopperPiece)> found);

// Copper of the net and what has no net joins; pads without a net stand for themselves. Planes join the pads that are
// tied to them, region by region. No piece is looked around twice, and none before a question needs it.
class JoinedCopper {
 public:
  using Records = std::unordered_set<const PrimitiveHeader*>;
  explicit JoinedCopper(Net* net, const Records* without = nullptr) : net_(net), without_(without) {}

  bool Joins(const PrimitiveHeader* record) const;  // whether it is copper that may join others of the net
  // What touches it, and the region that it is tied to.
  void ForEachNeighbour(const PrimitiveHeader* record, FunctionRef<void(CopperPiece)> found) const;
  CopperPieces FindWay(CopperPiece from, CopperPiece to);  // over the fewest pieces, with both; empty when there is none

  // A part is known by a number until more is found to belong to it. Of two that are not joined one is whole.
  bool AreJoined(CopperPiece a, CopperPiece b);
  int PartOf(CopperPiece piece);
  bool IsWhole(int part) const { return parts_[part].Next == parts_[part].Open.size(); }
  // Those that are part of the netlist.
  const std::vector<Pad*>& PadsOf(int part) const { return parts_[part].Pads; }
  Pad* AnyPadOf(CopperPiece piece);  // null when nothing leads to one

 private:
  struct Hash {
    std::size_t operator()(const CopperPiece& piece) const {
      return std::hash<const void*>()(piece.Record) + std::size_t(piece.Layer);
    }
  };
  struct Part {
    int Parent, Size = 1;
    CopperPieces Open;  // to be looked around in turn, from `Next` on: what is near is found soon
    std::size_t Next = 0;
    std::vector<Pad*> Pads;
  };

  void ForEachJoined(CopperPiece piece, FunctionRef<void(CopperPiece)> found);
  void LookAround(int part);
  void Join(CopperPiece a, CopperPiece b);
  const std::vector<Pad*>& PadsOnRegion(CopperPiece region);

  Net* const net_;
  const Records* const without_;  // is not there
  std::unordered_map<CopperPiece, int, Hash> places_;
  std::vector<Part> parts_;
  std::unordered_map<CopperPiece, std::vector<Pad*>, Hash> tied_;  // to each region
};

}  // namespace kdx
