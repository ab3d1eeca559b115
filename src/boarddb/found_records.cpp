// found_records.cpp: records that a walk is still to visit.
#include "boarddb/found_records.h"

#include <algorithm>

#include "boarddb/places.h"

namespace kdx {

namespace {
FoundRecords* holding = nullptr;
}

bool IsOnBoard(const PrimitiveHeader* primitive) {
  if (primitive->Owner && !IsOnList(primitive->Owner)) return false;
  return IsOwnText(primitive) || IsOnList(primitive);
}

void FoundRecords::Add(PrimitiveHeader* record) {
  records_.push_back(record);
  KeepRecord(record);
  if (here_) return;
  outer_ = holding;
  here_ = &holding;
  if (outer_) outer_->here_ = &outer_;
  holding = this;
}

void FoundRecords::Sort(Key (*keyOf)(const PrimitiveHeader*)) {
  std::vector<std::pair<Key, PrimitiveHeader*>> keyed;
  keyed.reserve(records_.size());
  for (PrimitiveHeader* record : records_) keyed.emplace_back(keyOf(record), record);
  std::sort(keyed.begin(), keyed.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
  std::transform(keyed.begin(), keyed.end(), records_.begin(), [](const auto& entry) { return entry.second; });
}

PrimitiveHeader* FoundRecords::Take() {
  while (next_ < records_.size()) {
    PrimitiveHeader* record = records_[next_++];
    const bool isThere = IsOnBoard(record);
    ReleaseRecord(record);
    if (isThere) return record;
  }
  Clear();
  return nullptr;
}

void FoundRecords::Clear() {
  for (; next_ < records_.size(); ++next_) ReleaseRecord(records_[next_]);
  records_.clear();
  next_ = 0;
  if (!here_) return;
  *here_ = outer_;
  if (outer_) outer_->here_ = here_;
  here_ = nullptr;
}

void FoundRecords::Forget(const RecordPools& pools) {
  for (FoundRecords* found = holding; found; found = found->outer_) {
    const auto ahead = found->records_.begin() + static_cast<std::ptrdiff_t>(found->next_);
    found->records_.erase(
        std::remove_if(ahead, found->records_.end(), [&](const Record* record) { return &PoolsOf(record) == &pools; }),
        found->records_.end());
  }
}

}  // namespace kdx
