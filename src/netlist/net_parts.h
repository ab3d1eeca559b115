// net_parts.h: which pads of a net its connections join, and what is still apart.
#pragma once

#include <span>
#include <vector>

#include "boarddb/records.h"
#include "common/numbering.h"

namespace kdx {

class PadGroups {
 public:
  int Of(const Pad* pad);                     // a number, the same for all pads that are joined, until more are
  bool Join(const Pad* a, const Pad* b);      // false when they were joined already
  void SetApart(std::span<Pad* const> pads);  // from all others; they are a group of their own

 private:
  int NewGroup();

  Numbering<const Pad*> pads_;
  std::vector<int> groups_;   // by the number of the pad
  std::vector<int> parents_;  // of groups
};

// The real pads of a net, joined by its connections.
struct NetParts : PadGroups {
  explicit NetParts(const Net* net);
};

// Joins what is apart from the largest part, each to the node that is nearest to its own first one. Recorded and drawn.
// Whether there was anything to join.
bool JoinNetParts(Net* net);

}  // namespace kdx
