// chains.h: how records stand in the chains beside their lists.
#pragma once

#include "boarddb/cursor.h"
#include "boarddb/records.h"

namespace kdx {

// Records are threaded into chains through links inside them: `Here` holds the address of the
// pointer that leads to a record, so it can leave without a search and without the head.
template <typename T>
void JoinChain(T*& first, T* record, ChainLink<T> T::*link) {
  ChainLink<T>& place = record->*link;
  place.Next = first;
  place.Here = &first;
  if (first) (first->*link).Here = &place.Next;
  first = record;
}

template <typename T>
void LeaveChain(T* record, ChainLink<T> T::*link) {
  ChainLink<T>& place = record->*link;
  if (!place.Here) return;
  // Comes while `place.Next` still names the follower.
  ListCursor::Leave(&place, place.Next ? &(place.Next->*link) : nullptr);
  *place.Here = place.Next;
  if (place.Next) (place.Next->*link).Here = place.Here;
  place.Next = nullptr;
  place.Here = nullptr;
}

}  // namespace kdx
