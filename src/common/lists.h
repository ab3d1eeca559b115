// lists.h: sorting of lists whose records are linked by Next and Prev.
#pragma once

#include <algorithm>
#include <vector>

namespace kdx {

// Links the records again in the order of `less`, equal ones as they stood, and returns the new head.
template <class Record, class Less>
Record* SortList(Record* head, Less less) {
  std::vector<Record*> nodes;
  for (Record* node = head; node; node = static_cast<Record*>(node->Next)) nodes.push_back(node);
  std::stable_sort(nodes.begin(), nodes.end(), less);
  Record* previous = nullptr;
  for (Record* node : nodes) {
    node->Prev = previous;
    if (previous) previous->Next = node;
    previous = node;
  }
  if (!previous) return nullptr;
  previous->Next = nullptr;
  return nodes.front();
}

}  // namespace kdx
