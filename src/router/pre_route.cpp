// pre_route.cpp: finds what existing copper joins, and leaves the rest to the other passes.
#include "router/pre_route.h"

#include <cstdint>
#include <limits>
#include <new>
#include <unordered_map>
#include <utility>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/connection.h"
#include "boarddb/constructors.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/polygon.h"
#include "boarddb/recorders.h"
#include "boarddb/slots.h"
#include "boarddb/walks.h"
#include "clearance/sweeps.h"
#include "common/progress.h"
#include "geometry/distances.h"
#include "netlist/joined_copper.h"
#include "netlist/unrouting.h"
#include "router/route_run.h"

namespace kdx {

namespace {

using Island = std::vector<NetNode*>;

struct Piece {
  PrimitiveHeader* Copper;
  kdx::Net* Net;
  kdx::Connection* Connection;
};

RoutedPrimitive* AsRouted(PrimitiveHeader* copper) {
  const bool isRouted =
      copper->Kind == RecordKind::Track || copper->Kind == RecordKind::Arc || copper->Kind == RecordKind::Via;
  return isRouted ? static_cast<RoutedPrimitive*>(copper) : nullptr;
}

// The copper as it was before the pass, whose end records what has become of it.
class CopperBefore {
 public:
  CopperBefore() {
    ForEachPrimitive([this](PrimitiveHeader* copper) {
      if (!IsJoiningCopper(copper)) return;
      const RoutedPrimitive* const routed = AsRouted(copper);
      pieces_.push_back({copper, copper->Net, routed ? routed->Connection : nullptr});
    });
  }
  ~CopperBefore() {
    if (!UndoRecordingOn) return;
    try {
      for (const auto& [copper, net, connection] : pieces_) {
        RecordNetChange(copper->Kind, copper, copper->Net, net);
        if (RoutedPrimitive* const routed = AsRouted(copper))
          RecordCopperConnectionChange(routed, routed->Connection, connection);
      }
    } catch (const std::bad_alloc&) {
      ReportOutOfMemory();
    }
  }
  const std::vector<Piece>& Pieces() const { return pieces_; }

 private:
  std::vector<Piece> pieces_;
};

// What has no net, and what no pad of its net is joined to. Copper that is joined to one stays with its net, also where
// a short joins it to others. Islands of a polygon stay with theirs, too.
std::vector<PrimitiveHeader*> FindLooseCopper(const std::vector<Piece>& pieces) {
  std::unordered_map<Net*, JoinedCopper> joined;
  std::vector<PrimitiveHeader*> loose;
  for (const Piece& piece : pieces) {
    Net* const net = GetNetOnBoard(piece.Copper);
    const bool mayBeLoose = !net || (piece.Copper->Kind != RecordKind::Pad && !IsOfPolygon(piece.Copper));
    if (mayBeLoose && (!net || !joined.try_emplace(net, net).first->second.AnyPadOf(piece.Copper)))
      loose.push_back(piece.Copper);
  }
  return loose;
}

// Loose copper takes the net of what it touches, piece after piece. What touches nothing stays with its own: it may lie
// near to copper of that.
void GiveNets(const std::vector<PrimitiveHeader*>& loose) {
  const JoinedCopper::Records isLoose(loose.begin(), loose.end());
  JoinedCopper::Records found;
  std::vector<std::pair<PrimitiveHeader*, Net*>> given;
  for (PrimitiveHeader* first : loose) {
    if (!found.insert(first).second) continue;
    std::vector<PrimitiveHeader*> joined{first};
    Net* net = nullptr;
    for (std::size_t i = 0; i < joined.size(); ++i)
      ForEachTouching(joined[i], IsJoiningCopper, [&](CopperPiece near) {
        if (!isLoose.contains(near.Record)) {
          if (Net* const other = GetNetOnBoard(near.Record); !net && NetPassesRouteFilter(other)) net = other;
        } else if (found.insert(near.Record).second) {
          joined.push_back(near.Record);
        }
      });
    if (!net) continue;
    for (PrimitiveHeader* copper : joined) given.emplace_back(copper, net);
  }
  for (const auto& [copper, net] : given) {
    if (copper->Net == net) continue;
    SetNet(copper, net);
    if (RoutedPrimitive* const routed = AsRouted(copper)) SetCopperConnection(routed, nullptr);
  }
}

// The nodes whose pads are joined, group by group.
std::vector<Island> FindIslands(Net* net) {
  CopperPieces pads;
  for (NetNode* node = net->Nodes; node; AdvanceNode(node))
    if (node->Pad && !IsProxyPad(node->Pad)) pads.emplace_back(node->Pad);
  JoinedCopper copper(net);
  copper.Separate(pads);
  std::vector<Island> islands;
  std::unordered_map<int, std::size_t> numbers;  // by part
  for (NetNode* node = net->Nodes; node; AdvanceNode(node)) {
    if (!node->Pad || IsProxyPad(node->Pad)) continue;
    const std::size_t number = numbers.try_emplace(copper.PartOf(node->Pad), islands.size()).first->second;
    if (number == islands.size()) islands.emplace_back();
    islands[number].push_back(node);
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
        if (const std::int64_t distance = ManhattanDistance(a->Pad->X, a->Pad->Y, b->Pad->X, b->Pad->Y);
            distance < least) {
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
  RebuildConnections(net, FindIslands(net));
}

}  // namespace

void RunPreRoutePass() {
  {
    const CopperBefore copper;
    GiveNets(FindLooseCopper(copper.Pieces()));
    for (Net* net = FirstNet(); net && !OperationAborted; AdvanceNet(net))
      if (NetPassesRouteFilter(net)) PreRouteNet(net);
  }
  CountConnections();
  routeRun.RoutedInPass = routeRun.RoutedConnections;
  RefreshRouteStatus();
}

}  // namespace kdx
