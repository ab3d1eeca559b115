// rip_up_tree.h: the cells of removable copper that a search has met, to choose from them what to rip up.
#pragma once

#include <cstddef>
#include <map>
#include <optional>
#include <set>
#include <utility>

namespace kdx {

struct RipUpCell {
  int X = 0, Y = 0, Layer = 0;
  auto operator<=>(const RipUpCell&) const = default;
};

class RipUpTree {
 public:
  static constexpr std::size_t capacity = 2500;

  void Reset();
  // A cell that is met again keeps the lower cost. When the tree is full, a cell that is dearer than all others takes
  // the place of the dearest one; any other is not kept.
  void CollectCandidate(int x, int y, int layer, int cost);
  // Whether the cell was collected. Notes the least cost at which it is reached from the other side.
  bool AcceptCandidate(int x, int y, int layer, int cost);
  // The accepted cell with the least sum of both costs, of equal ones the first; it leaves the tree.
  std::optional<RipUpCell> TakeBestAccepted();
  // The cell nearest to a point, of equal ones the first; it stays.
  std::optional<RipUpCell> NearestCandidate(int x, int y) const;

 private:
  struct Candidate {
    int number, collectCost;
    std::optional<int> reachCost;
  };
  void Forget(std::map<RipUpCell, Candidate>::iterator candidate);

  std::map<RipUpCell, Candidate> places_;
  std::set<std::pair<int, RipUpCell>> costs_;
  int collected_ = 0;
};

}  // namespace kdx
