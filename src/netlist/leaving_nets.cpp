// leaving_nets.cpp: takes pads out of the netlist and keeps what remains of their nets in one piece.
#include "netlist/leaving_nets.h"

#include <algorithm>
#include <numeric>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "boarddb/component.h"
#include "boarddb/connection.h"
#include "boarddb/constructors.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/recorders.h"
#include "boarddb/walks.h"
#include "clearance/sweeps.h"
#include "common/progress.h"
#include "geometry/distances.h"
#include "netlist/nearest_points.h"
#include "netlist/plane_connections.h"
#include "netlist/unrouting.h"

namespace kdx {

namespace {

bool IsOnPlane(const Pad* pad) { return GetPadPlaneConnection(pad) % 3 != 0; }

void TakeOff(Connection* connection, RoutedCopper copper) {
  const bool hasCopper = IsConnectionRouted(connection) || IsProxyPad(GetConnectionPadA(connection)) ||
                         IsProxyPad(GetConnectionPadB(connection));
  const bool onPlane = IsOnPlane(GetConnectionRealPadA(connection)) || IsOnPlane(GetConnectionRealPadB(connection));
  if (copper == RoutedCopper::Goes && hasCopper && !onPlane) UnrouteConnection(connection);
  RestoreConnectionEnds(connection);
  RemoveConnection(connection);
  RecordDeleted(RecordKind::Connection, connection);
}

void TakeOff(NetNode* node) {
  RemoveNode(node);
  RecordDeleted(RecordKind::Node, node);
}

void TakeOff(Net* net) {
  RemoveNet(net);
  RecordDeleted(RecordKind::Net, net);
}

// The pads of a net, and which of them its connections join.
class NetParts {
 public:
  explicit NetParts(Net* net) {
    ForEachNodeInList(
        [&](NetNode* node) {
          if (!node->Pad || IsProxyPad(node->Pad)) return;
          placeOf_.emplace(node->Pad, int(nodes_.size()));
          nodes_.push_back(node);
        },
        net->Nodes);
    partOf_.resize(nodes_.size());
    std::iota(partOf_.begin(), partOf_.end(), 0);
    ForEachConnectionInList(
        [&](Connection* connection) {
          const auto a = placeOf_.find(GetConnectionRealPadA(connection));
          const auto b = placeOf_.find(GetConnectionRealPadB(connection));
          if (a != placeOf_.end() && b != placeOf_.end()) partOf_[Part(a->second)] = Part(b->second);
        },
        net->Connections);
  }

  // From the first pad that can't be reached from the first one to the nearest that can, until all can.
  template <class Connect>
  void Join(Connect connect) {
    const int count = int(nodes_.size());
    std::vector<std::vector<int>> members(nodes_.size());
    std::vector<WorldPoint> places;
    for (int i = 0; i < count; ++i) {
      members[Part(i)].push_back(i);
      places.push_back({nodes_[i]->Pad->X, nodes_[i]->Pad->Y});
    }
    if (count == 0 || int(members[Part(0)].size()) == count) return;
    NearestPoints reached(places);
    for (int i = 0; i < count; ++i) {
      std::vector<int>& part = members[Part(i)];
      if (part.empty()) continue;  // reached before
      if (i > 0 && !connect(nodes_[i],
                            nodes_[reached.Find(places[i], [](std::int64_t dx, std::int64_t dy) { return dx + dy; })]))
        return;
      for (const int member : part) reached.Add(member, member);
      part.clear();
    }
  }

 private:
  int Part(int node) {
    while (partOf_[node] != node) node = partOf_[node] = partOf_[partOf_[node]];
    return node;
  }

  std::vector<NetNode*> nodes_;
  std::unordered_map<const Pad*, int> placeOf_;
  std::vector<int> partOf_;  // another node of the same part, in the end the one that stands for it
};

}  // namespace

int JoinNetParts(Net* net) {
  if (!net) return 0;
  const AbortAside whole;
  const bool hidden = net->Connections && !AreNetConnectionsShown(net);
  ChangedArea changed;
  int added = 0;
  NetParts(net).Join([&](NetNode* from, NetNode* to) {
    Connection* connection = NewConnection();
    if (!connection) return false;
    SetConnectionNodeA(connection, from);
    SetConnectionNodeB(connection, to);
    AddConnection(connection);
    RecordCreated(RecordKind::Connection, connection);
    SettleUnroutedConnection(connection);
    if (hidden) HideConnection(connection);
    changed.Add(connection);
    ++added;
    return true;
  });
  return added;
}

void RemovePadsFromNets(std::span<Pad* const> pads, RoutedCopper copper) {
  const AbortAside whole;
  const std::unordered_set<const Pad*> leaving(pads.begin(), pads.end());
  std::vector<Net*> nets;
  std::unordered_set<const Net*> known;
  for (Pad* pad : pads)
    if (Net* net = GetNetOnBoard(pad); net && FindNodeOfPad(pad) && known.insert(net).second) nets.push_back(net);

  ChangedArea changed;
  for (Net* net : nets) {
    ForEachConnectionInList(
        [&](Connection* connection) {
          if (!leaving.contains(GetConnectionRealPadA(connection)) &&
              !leaving.contains(GetConnectionRealPadB(connection)))
            return;
          changed.Add(connection);
          TakeOff(connection, copper);
        },
        net->Connections);
    ForEachNodeInList(
        [&](NetNode* node) {
          if (leaving.contains(GetNodeRealPad(node))) TakeOff(node);
        },
        net->Nodes);
    if (CountList(net->Nodes) < 2)
      TakeOff(net);
    else
      JoinNetParts(net);
  }
}

void RemoveComponentFromNets(Component* component, RoutedCopper copper) {
  std::vector<Pad*> pads;
  for (Pad* pad = FirstComponentPad(component); pad; AdvancePad(pad)) pads.push_back(pad);
  RemovePadsFromNets(pads, copper);
}

}  // namespace kdx
