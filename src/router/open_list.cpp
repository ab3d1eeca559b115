// open_list.cpp: a queue of nodes for every cost, and bits that tell which queues hold any.
#include "router/open_list.h"

#include <bit>
#include <numeric>

namespace kdx {

// Holds the nodes in a fixed set of slots, chained into one queue for each clamped cost, with two
// levels of bits above them that find the lowest or highest queue in use. PopBest and DropLast
// both hand their slot back through Take, which keeps links, bits and free_ in step for the next
// Insert.
OpenList::OpenList() : slots_(capacity), free_(capacity), queues_(queueCount) { Reset(); }

void OpenList::Reset() {
  std::iota(free_.begin(), free_.end(), std::int16_t{0});
  used_ = {};
  usedWords_ = {};
  size_ = 0;
  next_ = -1;
}

void OpenList::Take(int number, int at) {
  Queue& queue = queues_[number];
  const Slot& slot = slots_[at];
  (slot.previous < 0 ? queue.first : slots_[slot.previous].next) = slot.next;
  (slot.next < 0 ? queue.last : slots_[slot.next].previous) = slot.previous;
  if (queue.first < 0) {
    std::uint64_t& word = used_[number / 64];
    word &= ~(std::uint64_t{1} << number % 64);
    // Queue 4100 has bit 4 of used_[64], and that word has bit 0 of usedWords_[1].
    if (!word) usedWords_[number / 4096] &= ~(std::uint64_t{1} << number / 64 % 64);
  }
  // With one node left this writes place 31999, where the next Insert looks first.
  free_[capacity - size_--] = static_cast<std::int16_t>(at);
}

bool OpenList::PopBest(SearchNode& node) {
  for (std::size_t group = 0; group < usedWords_.size(); ++group) {
    if (!usedWords_[group]) continue;
    const std::size_t word = group * 64 + std::countr_zero(usedWords_[group]);
    const int number = static_cast<int>(word * 64 + std::countr_zero(used_[word]));
    const int at = queues_[number].first;
    node = slots_[at].node;
    next_ = slots_[at].next;
    if (next_ >= 0 && slots_[next_].next >= 0) __builtin_prefetch(&slots_[slots_[next_].next]);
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
