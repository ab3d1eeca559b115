// fetch.h: records that lie all over the memory, brought near before their turn.
#pragma once

#include <cstddef>
#include <functional>

#include "boarddb/records.h"

namespace kdx {

// Has the memory of a record brought near, for the time when it is needed.
inline void FetchRecord(const Record* record) {
  constexpr std::size_t line = 64;
  for (std::size_t at = 0; at < sizeof(Track); at += line)
    __builtin_prefetch(reinterpret_cast<const char*>(record) + at, 1);
}

// Has it done for one that comes soon after the record whose turn it is. `recordOf` leads from an entry to its record.
template <typename Entries, typename RecordOf = std::identity>
void FetchAhead(const Entries& entries, std::size_t now, RecordOf recordOf = {}) {
  constexpr std::size_t ahead = 24;
  if (now + ahead < entries.size()) FetchRecord(std::invoke(recordOf, entries[now + ahead]));
}

}  // namespace kdx
