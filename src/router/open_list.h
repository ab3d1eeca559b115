// open_list.h: the nodes that a search has reached and not yet expanded, the cheapest first.
#pragma once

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
  void Insert(const SearchNode& node);
  bool PopBest(SearchNode& node);  // false when the list is empty
  int Size() const { return size_; }

 private:
  // A queue for every cost. Costs beyond this range count as its ends.
  static constexpr int lowestCost = -16'384, queueCount = 65'536;
  struct Link {
    std::int16_t next, previous;
  };
  struct Queue {
    std::int16_t first, last;
  };

  void Take(int queue, int at);
  void DropLast();

  std::vector<SearchNode> nodes_;
  std::vector<Link> links_;
  std::vector<std::int16_t> free_;
  std::vector<Queue> queues_;  // of those that are marked as in use
  std::array<std::uint64_t, queueCount / 64> used_{};
  std::array<std::uint64_t, queueCount / 64 / 64> usedWords_{};
  int size_ = 0;
};

}  // namespace kdx
