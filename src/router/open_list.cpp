// open_list.cpp: a queue of nodes for every cost, and bits that tell which queues hold any.
#include "router/open_list.h"

#include <algorithm>
#include <bit>

namespace kdx {

OpenList::OpenList() : nodes_(capacity), links_(capacity), queues_(queueCount) {
  free_.reserve(capacity);
  Reset();
}

void OpenList::Reset() {
  free_.clear();
  for (int i = capacity - 1; i >= 0; --i) free_.push_back(static_cast<std::int16_t>(i));
  used_ = {};
  usedWords_ = {};
  size_ = 0;
}

void OpenList::Insert(const SearchNode& node) {
  if (size_ == capacity) DropLast();
  const std::int16_t at = free_.back();
  free_.pop_back();
  ++size_;
  nodes_[at] = node;
  const int number = std::clamp(node.Cost - lowestCost, 0, queueCount - 1);
  Queue& queue = queues_[number];
  std::uint64_t& word = used_[number / 64];
  const std::uint64_t bit = std::uint64_t{1} << number % 64;
  if (word & bit) {
    links_[at] = {-1, queue.last};
    links_[queue.last].next = at;
    queue.last = at;
    return;
  }
  links_[at] = {-1, -1};
  queue = {at, at};
  word |= bit;
  usedWords_[number / 4096] |= std::uint64_t{1} << number / 64 % 64;
}

void OpenList::Take(int number, int at) {
  Queue& queue = queues_[number];
  const Link link = links_[at];
  (link.previous < 0 ? queue.first : links_[link.previous].next) = link.next;
  (link.next < 0 ? queue.last : links_[link.next].previous) = link.previous;
  if (queue.first < 0) {
    std::uint64_t& word = used_[number / 64];
    word &= ~(std::uint64_t{1} << number % 64);
    if (!word) usedWords_[number / 4096] &= ~(std::uint64_t{1} << number / 64 % 64);
  }
  free_.push_back(static_cast<std::int16_t>(at));
  --size_;
}

bool OpenList::PopBest(SearchNode& node) {
  for (std::size_t group = 0; group < usedWords_.size(); ++group) {
    if (!usedWords_[group]) continue;
    const std::size_t word = group * 64 + std::countr_zero(usedWords_[group]);
    const int number = static_cast<int>(word * 64 + std::countr_zero(used_[word]));
    const int at = queues_[number].first;
    node = nodes_[at];
    Take(number, at);
    return true;
  }
  return false;
}

void OpenList::DropLast() {
  for (std::size_t group = usedWords_.size(); group-- > 0;) {
    if (!usedWords_[group]) continue;
    const std::size_t word = group * 64 + 63 - std::countl_zero(usedWords_[group]);
    const int number = static_cast<int>(word * 64 + 63 - std::countl_zero(used_[word]));
    Take(number, queues_[number].last);
    return;
  }
}

}  // namespace kdx
