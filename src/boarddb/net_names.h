// net_names.h: the nets of a board by name, for netlists that look up thousands of them.
#pragma once

#include <cstddef>
#include <string_view>
#include <vector>

#include "boarddb/chains.h"

namespace kdx {

class NetNames {
 public:
  void Add(Net* net);
  void Remove(Net* net);
  void Clear();

  // Of several with the name, the first in the list.
  Net* Find(std::string_view name, const ListHead& list);

 private:
  std::vector<Net*> chains_;  // by the name's hash
  Net* unsorted_ = nullptr;   // while there is no memory for more chains
  std::size_t count_ = 0;

  Net*& ChainOf(std::string_view name);
  void Grow();
};

// While it lives, the name of a net may change.
class NetRenaming {
 public:
  explicit NetRenaming(Net* net);
  ~NetRenaming();
  NetRenaming(const NetRenaming&) = delete;
  NetRenaming& operator=(const NetRenaming&) = delete;

 private:
  Net* net_;  // null when it is on no board
};

}  // namespace kdx
