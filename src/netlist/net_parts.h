// net_parts.h: which pads of a net its connections join, and what is still apart.
#pragma once

#include <unordered_map>
#include <vector>

#include "boarddb/records.h"

namespace kdx {

class NetParts {
 public:
  explicit NetParts(const Net* net);
  int PartOf(const Pad* pad);  // a number, the same for all real pads that are joined, until more are

 private:
  std::unordered_map<const Pad*, int> places_;
  std::vector<int> parents_;
};

// Joins what is apart from the first node, each part to the node that is nearest to its own first one. Recorded and
// drawn. Whether there was anything to join.
bool JoinNetParts(Net* net);

}  // namespace kdx
