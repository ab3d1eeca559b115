// joined_copper.h: which copper of a net is joined, on the board as it is.
#pragma once

#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "boarddb/records.h"
#include "common/function_ref.h"
#include "common/numbering.h"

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

  struct Hash {
    std::size_t operator()(const CopperPiece& piece) const {
      return std::hash<const void*>()(piece.Record) + std::size_t(piece.Layer);
    }
  };
};
using CopperPieces = std::vector<CopperPiece>;
bool IsInOnePiece(const PrimitiveHeader* record);
void AddPieces(PrimitiveHeader* record, CopperPieces& pieces);

// What touches a record and may join it, on one layer or on all that it has. It may be a copy of one that was there
// before.
using JoiningTest = FunctionRef<bool(const PrimitiveHeader*)>;
void ForEachTouching(const PrimitiveHeader* record, int layer, JoiningTest mayJoin,
                     FunctionRef<void(CopperPiece)> found);
void ForEachTouching(const PrimitiveHeader* record, JoiningTest mayJoin, FunctionRef<void(CopperPiece)> found);

// Copper of the net and what has no net joins; pads without a net stand for themselves. Planes join the pads that are
// tied to them, region by region. No piece is looked around twice, and none before a question needs it; once that were
// many, all are looked at together, which takes a fraction of the time.
class JoinedCopper {
 public:
  using Records = std::unordered_set<const PrimitiveHeader*>;
  explicit JoinedCopper(Net* net, const Records* without = nullptr) : net_(net), without_(without) {}

  bool Joins(const PrimitiveHeader* record) const;  // whether it is copper that may join others of the net
  // What touches it, and the region that it is tied to.
  void ForEachNeighbour(const PrimitiveHeader* record, FunctionRef<void(CopperPiece)> found) const;
  // Over the fewest pieces, with both; empty when there is none.
  CopperPieces FindWay(CopperPiece from, CopperPiece to);

  // A part is known by a number until more is found to belong to it.
  int PartOf(CopperPiece piece);
  bool IsWhole(int part) const { return parts_[part].FirstOpen == none; }
  // What it touches belongs to its part at once. For pieces that hold many others together.
  void LookAroundFirst(CopperPiece piece);
  // At once, for questions about most of the net, or about its pads: what else is asked about then is looked around
  // anew.
  void LookAroundAll(bool forPads);
  // Looks around until all parts that these belong to are whole but one at most, and no further.
  void Separate(const CopperPieces& pieces);
  // Those that are part of the netlist.
  std::vector<Pad*> PadsOf(int part) const;
  Pad* AnyPadOf(CopperPiece piece);  // null when nothing leads to one

 private:
  // The pieces of a part are chained, so that two parts are joined at once.
  struct Part {
    int Parent, Size = 1;
    int FirstOpen, LastOpen;  // to be looked around in turn: what is near is found soon
    int NextOpen = none;      // this and the next are of the piece that began the part
    int NextPad;              // in a ring
    int AnyPad = none;
  };
  static constexpr int none = -1;

  // What it took to look around on either side. Whoever has had less is next: the smaller part decides how long a
  // question takes, and what one piece finds spares the others their looks.
  struct Efforts {
    int OnA = 0, OnB = 0;
  };
  bool AreJoined(CopperPiece a, CopperPiece b, Efforts& efforts);  // if not, one of their parts is whole
  void ForEachJoined(CopperPiece piece, FunctionRef<void(CopperPiece)> found);
  void LookAround(int part);
  int RootOf(int part);
  int Join(int a, int b);  // answers what both are now
  const std::vector<Pad*>& PadsOnRegion(CopperPiece region);

  Net* const net_;
  const Records* const without_;  // is not there
  Numbering<CopperPiece, CopperPiece::Hash> pieces_;
  int effort_ = 0;
  bool hasLookedAround_ = false;
  std::vector<Part> parts_;  // by the number of the piece that each begins with
  std::unordered_map<CopperPiece, std::vector<Pad*>, CopperPiece::Hash> tied_;  // to each region
};

}  // namespace kdx
