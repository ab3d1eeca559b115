// open_loops.cpp: takes the longest way of all that lie on loops, again and again.
#include "router/open_loops.h"

#include <algorithm>
#include <cstdint>
#include <deque>
#include <queue>
#include <random>
#include <tuple>

#include "netlist/net_utilities.h"
#include "router/move_costs.h"

namespace kdx {

namespace {

class LoopSearch {
 public:
  LoopSearch(const std::vector<TrackPiece>& pieces, const std::vector<TrackSpot>& spots)
      : pieces_(pieces),
        spots_(spots),
        at_(spots.size()),
        isNeedless_(pieces.size()),
        isBridge_(pieces.size()),
        seen_(spots.size()) {
    for (int piece = 0; piece < int(pieces.size()); ++piece)
      for (const int spot : pieces[piece].Spots) at_[spot].push_back(piece);
  }

  std::vector<bool> Run() {
    for (int spot = 0; spot < int(spots_.size()); ++spot) changed_.push_back(spot);
    RemoveLooseEnds();
    changed_.clear();
    FindBridges();
    for (int spot = 0; spot < int(spots_.size()); ++spot)
      for (const int piece : at_[spot])
        if (Next(spot, piece) == none) AddWay(spot, piece);
    while (!ways_.empty()) {
      const Way way = ways_.top();
      ways_.pop();
      if (!IsThere(way)) continue;
      if (!IsOnLoop(way)) {
        isBridge_[way.First] = isBridge_[way.Last] = true;
        continue;
      }
      Remove(way);
      RemoveLooseEnds();
      for (const int spot : changed_)  // what is left there may go on as one way
        if (at_[spot].size() == 2) AddWayThrough(spot);
      changed_.clear();
    }
    return std::move(isNeedless_);
  }

 private:
  static constexpr int none = -1;

  // From a spot where several meet, or something stays, to the next.
  struct Way {
    double Cost = 0;
    int From, First;  // spot and piece
    int To, Last;
    int Pieces = 0;
    bool operator<(const Way& other) const {  // the last one of those that cost the same goes first
      return std::tie(Cost, From, First) < std::tie(other.Cost, other.From, other.First);
    }
  };

  int Next(int spot, int piece) const {
    const std::vector<int>& here = at_[spot];
    return spots_[spot].IsAnchored || here.size() != 2 || here[0] == here[1] ? none : here[here[0] == piece];
  }
  int FarSpot(int piece, int spot) const {
    const auto [a, b] = pieces_[piece].Spots;
    return a == spot ? b : a;
  }

  Way Follow(int spot, int first) const {
    Way way{0, spot, first, spot, first};
    for (int piece = first; piece != none;) {
      way.Last = piece;
      ++way.Pieces;
      way.Cost += pieces_[piece].Length;
      way.To = FarSpot(piece, way.To);
      piece = Next(way.To, piece);
      if (piece != none && spots_[way.To].HasVia) way.Cost += trackForVia;
    }
    return way;
  }

  // The pieces that nothing goes around. Each loop has a number that all of its pieces bear, one upon the other: a
  // piece without any is on no loop.
  void FindBridges() {
    std::mt19937_64 numbers;
    std::vector<std::uint64_t> borne(spots_.size());
    std::vector<int> way(spots_.size(), none);  // the piece by which each spot was reached
    std::vector<bool> isReached(spots_.size()), isUsed(pieces_.size());
    std::vector<int> order;
    for (int start = 0; start < int(spots_.size()); ++start) {
      if (isReached[start]) continue;
      isReached[start] = true;
      order.push_back(start);
      for (std::size_t n = order.size() - 1; n < order.size(); ++n)
        for (const int piece : at_[order[n]]) {
          if (isUsed[piece]) continue;
          isUsed[piece] = true;
          const int far = FarSpot(piece, order[n]);
          if (isReached[far]) {
            const std::uint64_t number = numbers();
            borne[order[n]] ^= number;
            borne[far] ^= number;
            continue;
          }
          isReached[far] = true;
          way[far] = piece;
          order.push_back(far);
        }
    }
    for (auto spot = order.rbegin(); spot != order.rend(); ++spot) {
      if (way[*spot] == none) continue;
      isBridge_[way[*spot]] = borne[*spot] == 0;
      borne[FarSpot(way[*spot], *spot)] ^= borne[*spot];
    }
  }

  // Each way is known from one end.
  void AddWay(int spot, int piece) {
    const Way way = Follow(spot, piece);
    if (isBridge_[way.First] || isBridge_[way.Last]) return;
    if (std::pair(way.From, way.First) <= std::pair(way.To, way.Last)) ways_.push(way);
  }
  void AddWayThrough(int spot) {
    int end = spot, last = none;
    for (int piece = at_[spot][0]; piece != none; piece = Next(end, piece)) {
      last = piece;
      end = FarSpot(piece, end);
      if (end == spot && Next(spot, piece) != none) return;  // a ring that nothing leads to
    }
    const Way way = Follow(end, last);
    AddWay(end, last);
    AddWay(way.To, way.Last);
  }

  bool IsThere(const Way& way) const {
    if (isNeedless_[way.First] || Next(way.From, way.First) != none) return false;
    const Way now = Follow(way.From, way.First);
    return now.To == way.To && now.Pieces == way.Pieces;
  }

  // Whether something else joins its ends: looks around both in turn, so that the shorter side ends the search.
  bool IsOnLoop(const Way& way) {
    if (way.From == way.To) return true;
    search_ += 2;
    std::deque<int> open[] = {{way.From}, {way.To}};
    seen_[way.From] = search_;
    seen_[way.To] = search_ + 1;
    for (int side = 0;; side = 1 - side) {
      if (open[side].empty()) return false;
      const int spot = open[side].front();
      open[side].pop_front();
      for (const int piece : at_[spot]) {
        if (piece == way.First || piece == way.Last) continue;
        const int far = FarSpot(piece, spot);
        if (seen_[far] == search_ + 1 - side) return true;
        if (seen_[far] == search_ + side) continue;
        seen_[far] = search_ + side;
        open[side].push_back(far);
      }
    }
  }

  void Remove(const Way& way) {
    for (int spot = way.From, piece = way.First; piece != none;) {
      const int far = FarSpot(piece, spot), next = far == way.To && piece == way.Last ? none : Next(far, piece);
      RemovePiece(piece);
      spot = far;
      piece = next;
    }
  }
  void RemovePiece(int piece) {
    isNeedless_[piece] = true;
    for (const int spot : pieces_[piece].Spots) {
      std::erase(at_[spot], piece);
      changed_.push_back(spot);
    }
  }

  // Of the spots that have changed, and of those that change with them.
  void RemoveLooseEnds() {
    for (std::size_t n = 0; n < changed_.size(); ++n)
      if (const int spot = changed_[n]; at_[spot].size() == 1 && !spots_[spot].IsAnchored) RemovePiece(at_[spot][0]);
  }

  const std::vector<TrackPiece>& pieces_;
  const std::vector<TrackSpot>& spots_;
  std::vector<std::vector<int>> at_;  // the pieces at each spot
  std::vector<bool> isNeedless_, isBridge_;
  std::priority_queue<Way> ways_;
  std::vector<int> changed_;  // spots
  std::vector<int> seen_;     // the last search that came to each spot, and from which side
  int search_ = 0;
};

}  // namespace

std::vector<bool> FindNeedlessPieces(const std::vector<TrackPiece>& pieces, const std::vector<TrackSpot>& spots) {
  return LoopSearch(pieces, spots).Run();
}

}  // namespace kdx
