// hidden_lines.cpp: which open lines of a net the user has hidden.
#include "netlist/hidden_lines.h"

#include <algorithm>
#include <functional>
#include <vector>

#include "boarddb/connection.h"
#include "boarddb/lists.h"
#include "boarddb/net.h"
#include "boarddb/slots.h"

namespace kdx {

namespace {

// Remembers which unrouted connections of a net are not shown, as a multiset of ordered pad pairs,
// so that connections made anew between the same pads can be hidden again. The constructor takes
// the snapshot before the net is joined anew, and Restore reads the list of connections afresh
// afterwards.
std::vector<Connection*> OpenLinesOf(Net* net) {
  std::vector<Connection*> open;
  for (Connection* connection = FirstNetConnection(net); connection; AdvanceConnection(connection))
    if (!IsConnectionRouted(connection)) open.push_back(connection);
  return open;
}

}  // namespace

HiddenLines::Pads HiddenLines::PadsOf(const Connection* connection) {
  const Pad *const a = GetConnectionRealPadA(connection), *const b = GetConnectionRealPadB(connection);
  return std::less<>()(a, b) ? Pads{a, b} : Pads{b, a};
}

HiddenLines::HiddenLines(Net* net) : net_(net) {
  for (const Connection* line : OpenLinesOf(net)) {
    ++open_;
    if (!IsConnectionShown(line)) hidden_.insert(PadsOf(line));
  }
}

void HiddenLines::Restore() const {
  const std::vector<Connection*> open = OpenLinesOf(net_);
  // With three open lines, all hidden, two or three open afterwards are hidden whatever pads they
  // join; of four, only those whose pads match.
  const bool hideAll = AreAll() && open.size() <= open_;
  for (Connection* line : open) {
    const bool hide = hideAll || hidden_.contains(PadsOf(line));
    if (hide != IsConnectionShown(line)) continue;
    UndrawRecord(line);
    SetConnectionFlag(line, ShownFlag, !hide);
    RedrawRecord(line);
  }
}

}  // namespace kdx
