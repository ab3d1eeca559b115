// hidden_lines.h: which open lines of a net the user has hidden, for when the net is joined anew.
#pragma once

#include <set>
#include <utility>

#include "boarddb/records.h"

namespace kdx {

// Routed connections have no line to be hidden, whatever their flag says: files store them either way.
class HiddenLines {
 public:
  explicit HiddenLines(Net* net);  // as they are now

  bool AreAll() const { return open_ > 0 && hidden_.size() == open_; }  // that are open
  // Hides them again, and new ones where all were hidden. What is open only now, because copper went, is seen.
  void Restore() const;

 private:
  using Pads = std::pair<const Pad*, const Pad*>;
  static Pads PadsOf(const Connection* connection);

  Net* const net_;
  std::size_t open_ = 0;
  std::multiset<Pads> hidden_;
};

}  // namespace kdx
