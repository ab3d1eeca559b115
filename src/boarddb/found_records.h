// found_records.h: records that a walk is still to visit, whatever happens to them until then.
#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "boarddb/pool.h"

namespace kdx {

// Keeps the memory of each record until its turn, and passes over those that have left the board.
class FoundRecords {
 public:
  FoundRecords() = default;
  ~FoundRecords() { Clear(); }
  FoundRecords(const FoundRecords&) = delete;
  FoundRecords& operator=(const FoundRecords&) = delete;

  // The key says where it comes when they are sorted: to look at many that lie all over the memory once more takes
  // longer than to paint them.
  using Key = std::pair<std::uint64_t, std::uint64_t>;
  void Add(PrimitiveHeader* record, const Key& key = {});
  void Sort();
  PrimitiveHeader* Take();  // the next one; null at the end
  void Clear();

  // Drops the records of these pools, whose memory goes.
  static void Forget(const RecordPools& pools);

 private:
  std::vector<std::pair<Key, PrimitiveHeader*>> records_;
  std::size_t next_ = 0;
  FoundRecords* outer_ = nullptr;  // of all that hold records
  FoundRecords** here_ = nullptr;
};

// Whether a primitive, or the component that holds it, is on the board.
bool IsOnBoard(const PrimitiveHeader* primitive);

}  // namespace kdx
