// rip_up_tree.cpp: the candidates, in order of place and of cost.
#include "router/rip_up_tree.h"

#include <cstdint>
#include <cstdlib>
#include <iterator>
#include <limits>

namespace kdx {

// Keeps the candidates in two indexes that have to agree: a map by place, which holds both costs,
// and a set by cost, which finds the dearest one when the tree is full. Cells are collected first
// and accepted later; only accepted ones can be taken as the best. Resetting empties both indexes
// and starts the numbers again.
void RipUpTree::Reset() {
  places_.clear();
  costs_.clear();
  collected_ = 0;
}

void RipUpTree::Forget(std::map<RipUpCell, Candidate>::iterator candidate) {
  // Goes first, as its key is read from the candidate that the next line destroys.
  costs_.erase({candidate->second.collectCost, candidate->first});
  places_.erase(candidate);
}

void RipUpTree::CollectCandidate(int x, int y, int layer, int cost) {
  const RipUpCell cell{x, y, layer};
  if (const auto found = places_.find(cell); found != places_.end()) {
    if (cost >= found->second.collectCost) return;
    // The cost is part of the key, so the old pair has to go before the cost changes.
    costs_.erase({found->second.collectCost, cell});
    costs_.insert({cost, cell});
    found->second.collectCost = cost;
    return;
  }
  if (places_.size() == capacity) {
    const auto dearest = std::prev(costs_.end());
    if (dearest->first >= cost) return;
    Forget(places_.find(dearest->second));
  }
  places_[cell] = {collected_++, cost, std::nullopt};
  costs_.insert({cost, cell});
}

bool RipUpTree::AcceptCandidate(int x, int y, int layer, int cost) {
  const auto found = places_.find({x, y, layer});
  if (found == places_.end()) return false;
  std::optional<int>& reached = found->second.reachCost;
  reached = reached ? std::min(*reached, cost) : cost;
  return true;
}

std::optional<RipUpCell> RipUpTree::TakeBestAccepted() {
  auto best = places_.end();
  // Summed in 64 bits; the number settles equal sums for the cell collected first. Valid only for
  // accepted cells, hence the test of reachCost before each call.
  const auto key = [](const Candidate& c) { return std::pair(std::int64_t{c.collectCost} + *c.reachCost, c.number); };
  for (auto at = places_.begin(); at != places_.end(); ++at)
    if (at->second.reachCost && (best == places_.end() || key(at->second) < key(best->second))) best = at;
  if (best == places_.end()) return std::nullopt;
  const RipUpCell cell = best->first;
  Forget(best);
  return cell;
}

std::optional<RipUpCell> RipUpTree::NearestCandidate(int x, int y) const {
  std::optional<RipUpCell> nearest;
  std::pair<std::int64_t, int> least{std::numeric_limits<std::int64_t>::max(), 0};
  for (const auto& [cell, candidate] : places_) {
    // The layer doesn't count towards the distance.
    const std::pair<std::int64_t, int> key{std::abs(std::int64_t{cell.X} - x) + std::abs(std::int64_t{cell.Y} - y),
                                           candidate.number};
    if (key >= least) continue;
    least = key;
    nearest = cell;
  }
  return nearest;
}

}  // namespace kdx
