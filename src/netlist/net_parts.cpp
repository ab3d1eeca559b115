// net_parts.cpp: which pads of a net its connections join.
#include "netlist/net_parts.h"

#include <algorithm>
#include <map>

#include "boarddb/connection.h"
#include "boarddb/lists.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/slots.h"
#include "netlist/nearest_points.h"
#include "netlist/net_topology.h"

namespace kdx {

// Sorts pads into groups by chains of parent numbers: a group that is its own parent stands for
// all below it, and joining hangs one such group under another. JoinNetParts uses this to find the
// separate parts of a net, then ties them one by one to the part that has grown from the largest.
int PadGroups::Of(const Pad* pad) {
  const int number = pads_.Of(pad);
  if (number == static_cast<int>(groups_.size())) groups_.push_back(NewGroup());
  // Each step also hangs the group under its grandparent, so later walks are shorter.
  int group = groups_[number];
  while (parents_[group] != group) group = parents_[group] = parents_[parents_[group]];
  return group;
}

bool PadGroups::Join(const Pad* a, const Pad* b) {
  const int groupA = Of(a), groupB = Of(b);
  // For pads that are joined already this sets a group as its own parent, which changes nothing.
  parents_[groupA] = groupB;
  return groupA != groupB;
}

void PadGroups::SetApart(std::span<Pad* const> pads) {
  const int group = NewGroup();
  for (const Pad* pad : pads) {
    // Makes sure that the pad has an entry before it is replaced. Pads that were joined with it
    // stay in the old group.
    Of(pad);
    groups_[pads_.Of(pad)] = group;
  }
}

int PadGroups::NewGroup() {
  parents_.push_back(static_cast<int>(parents_.size()));
  return parents_.back();
}

NetParts::NetParts(const Net* net) {
  for (const Connection* connection = FirstNetConnection(net); connection; connection = NextConnection(connection)) {
    const Pad *a = GetConnectionRealPadA(connection), *b = GetConnectionRealPadB(connection);
    if (a && b) Join(a, b);
  }
}

bool JoinNetParts(Net* net) {
  std::vector<NetNode*> nodes;
  std::vector<WorldPoint> places;
  std::map<int, std::vector<int>> members;
  NetParts parts(net);
  for (NetNode* node = FirstNetNode(net); node; AdvanceNode(node)) {
    if (!node->Pad || IsProxyPad(node->Pad)) continue;
    members[parts.Of(node->Pad)].push_back(static_cast<int>(nodes.size()));
    nodes.push_back(node);
    places.push_back({node->Pad->X, node->Pad->Y});
  }
  if (members.size() < 2) return false;
  NearestPoints joined(places);
  const auto join = [&](auto part) {
    // The rank is the place in the list of nodes, so of equally near nodes the earlier one is
    // chosen.
    for (int member : part->second) joined.Add(member, member);
    members.erase(part);
  };
  // A new pin looks for the others, not they for it.
  join(std::ranges::max_element(members, {}, [](const auto& part) { return part.second.size(); }));
  // A part is tied at its first node in the list, and its nodes are then targets for the parts
  // that follow. Find has an answer each time, as the largest part was added before.
  for (std::size_t i = 0; i < nodes.size(); ++i) {
    const auto part = members.find(parts.Of(nodes[i]->Pad));
    if (part == members.end()) continue;
    RedrawRecord(ConnectNodes(nodes[i], nodes[joined.Find(places[i], AlongBoth)]));
    join(part);
  }
  return true;
}

}  // namespace kdx
