// net_parts.h: which pads of a net its connections join, and what is still apart.
#pragma once

#include <unordered_map>
#include <vector>

#include "boarddb/records.h"

namespace kdx {

class PadGroups {
 public:
  int Of(const Pad* pad);                 // a number, the same for all pads that are joined, until more are
  bool Join(const Pad* a, const Pad* b);  // false when they were joined already

 private:
  std::unordered_map<const Pad*, int> places_;
  std::vector<int> parents_;
};

// The real pads of a net, joined by its connections.
struct NetParts : PadGroups {
  explicit NetParts(const Net* net);
};

// Joins what is apart from the first node, each part to the node that is nearest to its own first one. Recorded and
// drawn. Whether there was anything to join.
bool JoinNetParts(Net* net);

}  // namespace kdx
