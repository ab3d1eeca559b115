// copper_parting.cpp: leaves to each net the copper between its pins, and finds what would join it with another.
#include "netlist/copper_parting.h"

#include <algorithm>
#include <map>

#include "boarddb/found_records.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/polygon.h"
#include "boarddb/walks.h"
#include "common/numbering.h"
#include "netlist/joined_copper.h"

namespace kdx {

namespace {

constexpr int nobody = -1;

// Pieces of copper and pins, joined where they touch. Each belongs to a side: a new net, or a pin that has left.
class Parting {
 public:
  Parting(const Net* former, std::span<Pad* const> pins, Net* heir,
          const std::unordered_set<const Component*>& exchanged)
      : former_(former), exchanged_(exchanged) {
    heir_ = SideOf(heir);
    for (Pad* pin : pins) {
      if (!pin->Owner) continue;  // a free pad is copper
      Net* const net = IsLinked(pin) ? GetNetOnBoard(pin) : nullptr;
      AddPin(pin, net ? SideOf(net) : NewSide(nullptr));
    }
    FindContacts();
  }

  PartedCopper Run() {
    SettlePours();
    std::vector<int> sides;
    for (int side = 0; side < int(nets_.size()); ++side)
      if (nets_[side]) sides.push_back(side);
    std::ranges::stable_sort(sides, std::greater(), [this](int side) { return pinsOf_[side].size(); });
    for (int side : sides) KeepWays(side);
    CutLinks();
    ShareOutTheRest();
    return Answer();
  }

 private:
  int NewSide(Net* net) {
    nets_.push_back(net);
    pinsOf_.emplace_back();
    return int(nets_.size()) - 1;
  }
  int SideOf(Net* net) {
    const auto [side, isNew] = sides_.try_emplace(net, 0);
    if (isNew) side->second = NewSide(net);
    return side->second;
  }
  int NumberOf(PrimitiveHeader* record) {
    const int number = pieces_.Of(record);
    if (number == int(near_.size())) {
      near_.emplace_back();
      side_.push_back(nobody);
      isPin_.push_back(false);
      isNeedless_.push_back(false);
    }
    return number;
  }
  void AddPin(Pad* pin, int side) {
    const int number = NumberOf(pin);
    side_[number] = side;
    isPin_[number] = true;
    pinsOf_[side].push_back(number);
  }

  bool IsPour(int number) const { return pieces_[number]->Kind == RecordKind::Polygon; }
  // What can't be cut by taking away a piece of it.
  bool Stays(int number) const {
    const PrimitiveHeader* const piece = pieces_[number];
    return isPin_[number] || IsPour(number) || piece->Kind == RecordKind::Fill || piece->Owner || IsLocked(piece);
  }

  // Copper that has no net joins, too.
  bool MayTouch(const PrimitiveHeader* near) const {
    if (!IsJoiningCopper(near)) return false;
    if (near->Kind != RecordKind::Pad || !near->Owner)
      return near->Net == former_ || (!near->Net && near->Kind != RecordKind::Pad);
    return pins_.contains(near) || (exchanged_.contains(near->Owner) && GetNetOnBoard(near));
  }

  void FindContacts() {
    for (int pin = 0; pin < pieces_.Count(); ++pin) pins_.insert(pieces_[pin]);
    ForEachPrimitiveOfNet(const_cast<Net*>(former_), [this](PrimitiveHeader* record) {
      if (MayTouch(record) && !IsOfPolygon(record)) NumberOf(record);
    });
    const auto mayTouch = [this](const PrimitiveHeader* near) { return MayTouch(near); };
    for (int next = 0; next < pieces_.Count(); ++next) {
      if (IsPour(next)) continue;
      ForEachTouching(pieces_[next], mayTouch, [&](CopperPiece near) {
        Polygon* const pour = PolygonOf(near.Record);
        PrimitiveHeader* const record = pour ? pour : near.Record;
        const int known = pieces_.Count(), other = NumberOf(record);
        if (other == known && record->Kind == RecordKind::Pad && record->Owner) {  // of an exchanged pattern
          AddPin(static_cast<Pad*>(record), SideOf(GetNetOnBoard(record)));
        }
        near_[next].push_back(other);
        near_[other].push_back(next);
      });
    }
  }

  // A pour, and what else is large, goes with most of the pins that it touches.
  void SettlePours() {
    for (int piece = 0; piece < pieces_.Count(); ++piece) {
      if (isPin_[piece] || !Stays(piece) || (!IsPour(piece) && pieces_[piece]->Kind != RecordKind::Fill)) continue;
      std::map<int, int> votes;
      for (int near : near_[piece])
        if (isPin_[near] && nets_[side_[near]]) ++votes[side_[near]];
      side_[piece] = heir_;
      int most = votes[heir_];
      for (const auto& [side, count] : votes)
        if (count > most) side_[piece] = side, most = count;
      pinsOf_[side_[piece]].push_back(piece);
    }
  }

  // Whether a side may have the piece without meeting another one.
  bool IsFreeFor(int piece, int side) const {
    return side_[piece] == side || (side_[piece] == nobody && std::ranges::all_of(near_[piece], [&](int near) {
                                      return side_[near] == nobody || side_[near] == side;
                                    }));
  }

  // From each pin over the fewest pieces to one that was reached before.
  void KeepWays(int side) {
    std::unordered_map<int, int> cameFrom;
    const std::vector<int> pins = pinsOf_[side];
    for (int start : pins) {
      if (!cameFrom.try_emplace(start, nobody).second) continue;
      std::vector<int> open{start};
      for (std::size_t next = 0; next < open.size(); ++next)
        for (int near : near_[open[next]])
          if (!cameFrom.contains(near) && IsFreeFor(near, side)) {
            cameFrom.emplace(near, open[next]);
            open.push_back(near);
          }
    }
    std::unordered_set<int> kept;
    for (int pin : pins)
      for (int piece = pin; piece != nobody && kept.insert(piece).second; piece = cameFrom[piece]) side_[piece] = side;
  }

  // What is left and leads from one side to another one.
  void CutLinks() {
    std::vector<int> from(near_.size(), nobody), cameFrom(near_.size(), nobody), open;
    for (int piece = 0; piece < int(near_.size()); ++piece) {
      if (side_[piece] != nobody) continue;
      for (int near : near_[piece]) {
        if (side_[near] == nobody) continue;
        if (from[piece] != nobody && from[piece] != side_[near]) isNeedless_[piece] = true;
        from[piece] = side_[near];
      }
      if (from[piece] != nobody) open.push_back(piece);
    }
    for (std::size_t next = 0; next < open.size(); ++next)
      for (int near : near_[open[next]])
        if (side_[near] == nobody && from[near] == nobody) {
          from[near] = from[open[next]];
          cameFrom[near] = open[next];
          open.push_back(near);
        }
    const auto cut = [&](int piece) {
      for (; piece != nobody && !isNeedless_[piece]; piece = cameFrom[piece]) isNeedless_[piece] = true;
    };
    for (int piece : open)
      for (int near : near_[piece])
        if (side_[near] == nobody && from[near] != from[piece]) {
          cut(piece);
          cut(near);
        }
  }

  // Each group of pieces that are left goes with what it hangs on.
  void ShareOutTheRest() {
    std::vector<bool> known(near_.size());
    for (int first = 0; first < int(near_.size()); ++first) {
      if (side_[first] != nobody || isNeedless_[first] || known[first]) continue;
      known[first] = true;
      std::vector<int> group{first};
      int side = nobody;
      bool hung = false;  // on what goes
      for (std::size_t next = 0; next < group.size(); ++next)
        for (int near : near_[group[next]]) {
          if (isNeedless_[near]) {
            hung = true;
          } else if (side_[near] != nobody) {
            side = side_[near];
          } else if (!known[near]) {
            known[near] = true;
            group.push_back(near);
          }
        }
      const bool goes = side == nobody ? hung : !nets_[side];
      for (int piece : group) goes ? void(isNeedless_[piece] = true) : void(rest_.emplace_back(piece, side));
    }
    for (const auto& [piece, side] : rest_) side_[piece] = side == nobody ? heir_ : side;
  }

  PartedCopper Answer() {
    PartedCopper answer;
    std::unordered_set<int> joined;
    for (int piece = 0; piece < int(near_.size()); ++piece) {
      if (isPin_[piece]) continue;
      if (isNeedless_[piece] && !Stays(piece)) {
        answer.Needless.push_back(pieces_[piece]);
        continue;
      }
      if (side_[piece] == nobody) side_[piece] = heir_;
      answer.Nets[pieces_[piece]] = nets_[side_[piece]];
      if (!Stays(piece)) continue;
      for (int near : near_[piece])
        if (isPin_[near] && side_[near] != side_[piece] && IsLinked(pieces_[near]) && joined.insert(near).second)
          answer.Joined.push_back(static_cast<Pad*>(pieces_[near]));
    }
    return answer;
  }

  const Net* const former_;
  const std::unordered_set<const Component*>& exchanged_;
  Numbering<PrimitiveHeader*> pieces_;  // a polygon stands for what it has poured
  std::unordered_set<const PrimitiveHeader*> pins_;
  std::vector<std::vector<int>> near_;
  std::vector<int> side_;
  std::vector<bool> isPin_, isNeedless_;
  std::vector<Net*> nets_;                // of the sides; null for a pin that has left
  std::vector<std::vector<int>> pinsOf_;  // of the sides
  std::unordered_map<const Net*, int> sides_;
  std::vector<std::pair<int, int>> rest_;
  int heir_ = nobody;
};

}  // namespace

PartedCopper PartCopper(const Net* former, std::span<Pad* const> pins, Net* heir,
                        const std::unordered_set<const Component*>& exchanged) {
  return Parting(former, pins, heir, exchanged).Run();
}

}  // namespace kdx
