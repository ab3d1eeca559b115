// open_list.h: the nodes that a search has reached and not yet expanded, the cheapest first.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <vector>

namespace kdx {

struct SearchNode {
  int Cost = 0;
  std::int32_t X = 0, Y = 0;  // cell
  std::uint8_t Layer = 0;
  std::uint8_t Arrival = 0;  // the code that the cell gets
  std::uint8_t ViaCount = 0;
  bool OnOwnCopper = false;
};

// Of equal costs the first node in is the first one out. When it is full, the last one goes: a long search narrows and
// never ends for want of room. With a tenth of the room, dense boards get longer routes.
class OpenList {
 public:
  static constexpr int capacity = 32000;

  OpenList();
  void Reset();
  void Insert(const SearchNode& node) {
    if (size_ == capacity) DropLast();
    const int number = std::clamp(node.Cost - lowestCost, 0, queueCount - 1);
    const std::int16_t at = free_[capacity - ++size_];
    Slot& slot = slots_[at];
    slot.node = node;
    slot.next = -1;
    Queue& queue = queues_[number];
    std::uint64_t& word = used_[number / 64];
    const std::uint64_t bit = std::uint64_t{1} << number % 64;
    if (word & bit) {
      slot.previous = queue.last;
      slots_[queue.last].next = at;
    } else {
      slot.previous = -1;
      queue.first = at;
      word |= bit;
      usedWords_[number / 4096] |= std::uint64_t{1} << number / 64 % 64;
    }
    queue.last = at;
  }
  bool PopBest(SearchNode& node);  // false when the list is empty
  int Size() const { return size_; }
  // Most often the next one after the node that was taken last; null when that would have to be looked for.
  const SearchNode* PeekNext() const { return next_ < 0 ? nullptr : &slots_[next_].node; }

 private:
  // A queue for every cost. Costs beyond this range count as its ends.
  static constexpr int lowestCost = -16'384, queueCount = 65'536;
  struct Slot {
    SearchNode node;
    std::int16_t next, previous;
  };
  struct Queue {
    std::int16_t first, last;
  };

  void Take(int queue, int at);
  void DropLast();

  std::vector<Slot> slots_;
  std::vector<std::int16_t> free_;  // from its begin; the last `size_` places are not in use
  std::vector<Queue> queues_;       // of those that are marked as in use
  std::array<std::uint64_t, queueCount / 64> used_{};
  std::array<std::uint64_t, queueCount / 64 / 64> usedWords_{};
  int size_ = 0;
  int next_ = -1;
};

}  // namespace kdx
