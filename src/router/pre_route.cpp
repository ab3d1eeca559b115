// pre_route.cpp: finds what existing copper joins, and leaves the rest to the other passes.
#include "router/pre_route.h"

#include <cstdint>
#include <exception>
#include <limits>
#include <new>
#include <set>
#include <utility>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/connection.h"
#include "boarddb/constructors.h"
#include "boarddb/flags.h"
#include "boarddb/net.h"
#include "boarddb/polygon.h"
#include "boarddb/recorders.h"
#include "boarddb/slots.h"
#include "boarddb/walks.h"
#include "clearance/current_net.h"
#include "clearance/sweeps.h"
#include "clearance/touch_search.h"
#include "common/progress.h"
#include "netlist/unrouting.h"
#include "router/route_run.h"

namespace kdx {

namespace {

using Island = std::vector<NetNode*>;

// Copper without a net during the pass, until a pad is found to be joined to it. What an abort leaves unfound gets its
// former net back, and so does an island of a polygon. Copper that a filter leaves out can be reached, too.
class LooseCopper {
 public:
  LooseCopper() {
    ForEachPrimitive([this](PrimitiveHeader* copper) {
      const bool isPad = copper->Kind == RecordKind::Pad, isRouted = IsRoutable(copper);
      if (!isPad && !isRouted && copper->Kind != RecordKind::Fill) return;
      pieces_.push_back({copper, copper->Net, isRouted ? static_cast<RoutedPrimitive*>(copper)->Connection : nullptr});
    });
    for (const auto& [copper, net, connection] : pieces_)
      if (copper->Kind != RecordKind::Pad && NetPassesRouteFilter(net)) SetNet(copper, nullptr);
  }
  ~LooseCopper() {
    const bool isCutShort = OperationAborted || std::uncaught_exceptions() > 0;
    for (const auto& [copper, net, connection] : pieces_)
      if ((isCutShort || IsOfPolygon(copper)) && !copper->Net) SetNet(copper, net);
    if (!UndoRecordingOn) return;
    try {
      for (const auto& [copper, net, connection] : pieces_) {
        RecordNetChange(copper->Kind, copper, copper->Net, net);
        if (!IsRoutable(copper)) continue;
        auto* const routed = static_cast<RoutedPrimitive*>(copper);
        RecordCopperConnectionChange(routed, routed->Connection, connection);
      }
    } catch (const std::bad_alloc&) {
      ReportOutOfMemory();
    }
  }

 private:
  struct Piece {
    PrimitiveHeader* copper;
    Net* net;
    kdx::Connection* connection;
  };
  static bool IsRoutable(const PrimitiveHeader* copper) {
    return copper->Kind == RecordKind::Track || copper->Kind == RecordKind::Arc || copper->Kind == RecordKind::Via;
  }
  std::vector<Piece> pieces_;
};

// The nodes whose pads are joined, group by group.
std::vector<Island> FindIslands(Net* net) {
  const TouchModes modes{.FollowContacts = true, .DrawTouched = false, .TouchNetAssign = net};
  const ValueScope<bool> recording(UndoRecordingOn, false);  // of the selection, which is taken back
  std::vector<Island> islands;
  std::set<const NetNode*> placed;
  for (NetNode* node = net->Nodes; node && !OperationAborted; AdvanceNode(node)) {
    if (!node->Pad || placed.contains(node)) continue;
    const HitList touched = TouchSearchFromPad(node->Pad, modes);
    Island island{node};
    for (const PrimitiveHeader* pad : touched) {
      if (pad->Kind != RecordKind::Pad || pad->Net != net) continue;
      ForEachNodeOfPad(const_cast<Pad*>(static_cast<const Pad*>(pad)), [&](NetNode* other) {
        if (other != node && GetNodeNet(other) == net && !placed.contains(other)) island.push_back(other);
      });
    }
    DeselectTouched(touched);
    placed.insert(island.begin(), island.end());
    islands.push_back(std::move(island));
  }
  return islands;
}

// Hands out the connections of a net in their order, and new ones when these are used up.
class ConnectionSource {
 public:
  explicit ConnectionSource(Net* net) : next_(net->Connections) {}

  void Join(NetNode* a, NetNode* b, bool isRouted) {
    Connection* connection = std::exchange(next_, NextConnection(next_));
    const bool isNew = !connection;
    if (isNew && !(connection = NewConnection())) return;
    if (!isNew && UndoRecordingOn) {
      RecordConnectionNodeChange(RecordKind::Connection, connection, a, connection->NodeA, true);
      RecordConnectionNodeChange(RecordKind::Connection, connection, b, connection->NodeB, false);
    }
    UndrawRecord(connection);
    SetConnectionNodeA(connection, a);
    SetConnectionNodeB(connection, b);
    if (isNew) {
      AddConnection(connection);
      if (UndoRecordingOn) RecordCreated(RecordKind::Connection, connection);
    }
    if (isRouted) {
      SetConnectionRouted(connection, 0);
    } else {
      ClearConnectionRouted(connection);
      SetConnectionShown(connection, true);
      RedrawRecord(connection);
    }
  }
  void DropRest() {
    while (Connection* const connection = std::exchange(next_, NextConnection(next_))) {
      UndrawRecord(connection);
      RemoveConnection(connection);
      if (UndoRecordingOn) RecordDeleted(RecordKind::Connection, connection);
    }
  }

 private:
  Connection* next_;
};

std::int64_t DistanceBetween(const NetNode* a, const NetNode* b) {
  return std::abs(std::int64_t{a->Pad->X} - b->Pad->X) + std::abs(std::int64_t{a->Pad->Y} - b->Pad->Y);
}

// Each island is a chain of routed connections, and an open one joins it to the nearest pad of those before it.
void RebuildConnections(Net* net, const std::vector<Island>& islands) {
  ConnectionSource connections(net);
  for (const Island& island : islands)
    for (std::size_t i = 1; i < island.size(); ++i) connections.Join(island[i - 1], island[i], true);
  Island joined = islands.empty() ? Island() : islands.front();
  for (std::size_t i = 1; i < islands.size(); ++i) {
    std::pair<NetNode*, NetNode*> nearest;
    std::int64_t least = std::numeric_limits<std::int64_t>::max();
    for (NetNode* a : joined)
      for (NetNode* b : islands[i])
        if (const std::int64_t distance = DistanceBetween(a, b); distance < least) {
          least = distance;
          nearest = {a, b};
        }
    if (nearest.first) connections.Join(nearest.first, nearest.second, false);
    joined.insert(joined.end(), islands[i].begin(), islands[i].end());
  }
  connections.DropRest();
  ClearNetRouteLinks(net);
}

void PreRouteNet(Net* net) {
  for (Connection* connection = net->Connections; connection; AdvanceConnection(connection))
    RestoreConnectionEnds(connection);
  const std::vector<Island> islands = FindIslands(net);
  if (!OperationAborted) RebuildConnections(net, islands);
}

}  // namespace

void RunPreRoutePass() {
  DeselectAllAndRedraw();
  {
    const LooseCopper copper;
    for (Net* net = FirstNet(); net && !OperationAborted; AdvanceNet(net))
      if (NetPassesRouteFilter(net)) PreRouteNet(net);
  }
  CountConnections();
  routeRun.RoutedInPass = routeRun.RoutedConnections;
  RefreshRouteStatus();
}

}  // namespace kdx
