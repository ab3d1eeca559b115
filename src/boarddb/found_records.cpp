// found_records.cpp: records that a walk is still to visit.
#include "boarddb/found_records.h"

#include <algorithm>

#include "boarddb/places.h"

namespace kdx {

namespace {
// Lets a walk collect records first and take them one by one later, while others may leave the
// board. Add keeps each record's memory, and Take or Clear releases it. All collections that hold
// something form a chain from here, so that Forget can reach them when pools go.
FoundRecords* holding = nullptr;
}

bool IsOnBoard(const PrimitiveHeader* primitive) {
  // A member of a component counts as on the board only while its component does.
  if (primitive->Owner && !IsOnList(primitive->Owner)) return false;
  return IsOwnText(primitive) || IsOnList(primitive);
}

void FoundRecords::Add(PrimitiveHeader* record, const Key& key) {
  records_.emplace_back(key, record);
  // One keep for each entry: a record added twice is also released twice.
  KeepRecord(record);
  if (here_) return;
  outer_ = holding;
  here_ = &holding;
  if (outer_) outer_->here_ = &outer_;
  holding = this;
}

void FoundRecords::Sort() {
  // Sorts the entries already taken as well, so it has to come before the first Take.
  std::ranges::sort(records_, {}, [](const auto& entry) -> const Key& { return entry.first; });
}

PrimitiveHeader* FoundRecords::Take() {
  while (next_ < records_.size()) {
    FetchAhead(records_, next_, &std::pair<Key, PrimitiveHeader*>::second);
    PrimitiveHeader* record = records_[next_++].second;
    // Asked before the release, after which the memory of a record off the board may be gone.
    const bool isThere = IsOnBoard(record);
    ReleaseRecord(record);
    if (isThere) return record;
  }
  Clear();
  return nullptr;
}

void FoundRecords::Clear() {
  for (; next_ < records_.size(); ++next_) ReleaseRecord(records_[next_].second);
  records_.clear();
  next_ = 0;
  if (!here_) return;
  *here_ = outer_;
  // `here_` is the address of the pointer that leads to this collection, so it leaves the chain
  // from any position without a search.
  if (outer_) outer_->here_ = here_;
  here_ = nullptr;
}

void FoundRecords::Forget(const RecordPools& pools) {
  for (FoundRecords* found = holding; found; found = found->outer_) {
    // Entries before `next_` are already released. The others are dropped without a release, since
    // their memory goes with the pools.
    const auto ahead = found->records_.begin() + static_cast<std::ptrdiff_t>(found->next_);
    found->records_.erase(std::remove_if(ahead, found->records_.end(),
                                         [&](const auto& entry) { return &PoolsOf(entry.second) == &pools; }),
                          found->records_.end());
  }
}

}  // namespace kdx
