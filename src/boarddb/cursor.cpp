// cursor.cpp: a position in a list that bears the removal of any record.
#include "boarddb/cursor.h"

namespace kdx {

namespace {
// Chains the cursors that stand at a record, so that Leave and LeaveRange can move or end them
// when records go.
ListCursor* standing = nullptr;
}

void ListCursor::Set(void* at) {
  // Only a change between null and a record enters or leaves the chain; moving from one record to
  // another just replaces the position.
  if (at && !at_) {
    next_ = standing;
    here_ = &standing;
    if (next_) next_->here_ = &next_;
    standing = this;
  } else if (!at && at_) {
    *here_ = next_;
    if (next_) next_->here_ = here_;
  }
  at_ = at;
}

void ListCursor::Leave(void* from, void* to) {
  for (ListCursor* cursor = standing; cursor;) {
    ListCursor* next = cursor->next_;
    if (cursor->at_ == from) cursor->Set(to);
    cursor = next;
  }
}

void ListCursor::LeaveRange(const void* begin, const void* end) {
  for (ListCursor* cursor = standing; cursor;) {
    ListCursor* next = cursor->next_;
    if (cursor->at_ >= begin && cursor->at_ < end) cursor->Set(nullptr);
    cursor = next;
  }
}

}  // namespace kdx
