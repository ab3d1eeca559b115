// numbering.h: numbers things as they come up, from 0 on.
#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <vector>

namespace kdx {

// A table without gaps: many things are numbered in less time than a map takes to find room for them.
template <typename Key, typename Hash = std::hash<Key>>
class Numbering {
 public:
  int Count() const { return static_cast<int>(keys_.size()); }
  void Reserve(int count) {
    keys_.reserve(std::size_t(count));
    if (const std::size_t room = std::bit_ceil(2 * std::size_t(count) + 1); room > slots_.size()) Widen(room);
  }
  const Key& operator[](int number) const { return keys_[static_cast<std::size_t>(number)]; }

  // The number of a thing; one that is new gets the next.
  int Of(const Key& key) {
    if (2 * keys_.size() >= slots_.size()) Widen(slots_.empty() ? 64 : 2 * slots_.size());
    std::uint32_t& slot = SlotOf(key);
    if (!slot) {
      keys_.push_back(key);
      slot = static_cast<std::uint32_t>(keys_.size());
    }
    return static_cast<int>(slot) - 1;
  }

 private:
  std::uint32_t& SlotOf(const Key& key) {
    const std::size_t last = slots_.size() - 1;
    std::size_t at = (Hash()(key) * 0x9E3779B97F4A7C15u) >> 32 & last;  // addresses have much in common
    while (slots_[at] && !(keys_[slots_[at] - 1] == key)) at = (at + 1) & last;
    return slots_[at];
  }
  void Widen(std::size_t room) {
    slots_.assign(room, 0);
    for (std::size_t i = 0; i < keys_.size(); ++i) SlotOf(keys_[i]) = static_cast<std::uint32_t>(i + 1);
  }

  std::vector<Key> keys_;
  std::vector<std::uint32_t> slots_;  // a number and 1, or 0; a power of two of them
};

}  // namespace kdx
