// follow_copper.cpp: what a step of the history has joined and parted.
#include "netlist/follow_copper.h"

#include <algorithm>
#include <map>
#include <set>
#include <utility>

#include "boarddb/board.h"
#include "boarddb/connection.h"
#include "boarddb/found_records.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/recorders.h"
#include "boarddb/slots.h"
#include "boarddb/step_changes.h"
#include "boarddb/walks.h"
#include "clearance/planes.h"
#include "netlist/joined_copper.h"
#include "netlist/net_parts.h"

namespace kdx {

namespace {

using Pieces = std::vector<PrimitiveHeader*>;

// Leaves one piece at most whose part is not whole, and answers the others, one or more for each part.
Pieces Separate(JoinedCopper& copper, const Pieces& pieces) {
  Pieces whole;
  PrimitiveHeader* rest = nullptr;
  for (PrimitiveHeader* piece : pieces) {
    if (!rest) {
      rest = piece;
    } else if (!copper.AreJoined(rest, piece)) {
      if (copper.IsWhole(copper.PartOf(rest))) std::swap(rest, piece);
      whole.push_back(piece);
    }
  }
  return whole;
}

class NetLook {
 public:
  explicit NetLook(Net* net) : net_(net), copper_(net) {}

  void AtAll();
  // What the net was known to say holds but for what these pieces have joined or parted.
  void AtChanges(const std::vector<const ChangedCopper*>& changes);
  void At(Connection* connection);

 private:
  struct Link {
    Pad *A, *B;
  };

  void AtPadsOf(JoinedCopper& copper, const Pieces& parts);
  void AtPad(Pad* pad);
  void RestoreLooseEnd(Connection* connection, bool endA);
  void MoveNeedlessLines(const Pieces& pads);
  void MoveTo(Connection* connection, const Link& link);

  Net* const net_;
  JoinedCopper copper_;
  Pieces joinedPads_;  // that may lack connections of their own now
};

void NetLook::At(Connection* connection) {
  Pad *const a = GetConnectionRealPadA(connection), *const b = GetConnectionRealPadB(connection);
  if (!a || !b) return;
  const bool wasRouted = IsConnectionRouted(connection);
  if (copper_.AreJoined(a, b)) {
    if (wasRouted) return RestoreConnectionEnds(connection);
    UndrawRecord(connection);
    return SetConnectionRouted(connection, 0);
  }
  for (const bool endA : {true, false}) RestoreLooseEnd(connection, endA);
  if (!wasRouted) return;
  ClearConnectionRouted(connection);
  SetConnectionShown(connection, true);
  RedrawRecord(connection);
  joinedPads_.insert(joinedPads_.end(), {a, b});
}

// An open end stays only where copper leads to it from a pad of the connection, and not on such a pad.
void NetLook::RestoreLooseEnd(Connection* connection, bool endA) {
  NetNode* const node = endA ? connection->NodeA : connection->NodeB;
  Pad* const end = GetNodePad(node);
  if (!IsProxyPad(end)) return;
  PrimitiveHeader *const a = GetConnectionRealPadA(connection), *const b = GetConnectionRealPadB(connection);
  bool isHeld = false, isOnPad = false;
  ForEachTouching(end, [&](PrimitiveHeader* near) {
    isOnPad |= near == a || near == b;
    isHeld = isHeld || (copper_.Joins(near) && (copper_.AreJoined(near, a) || copper_.AreJoined(near, b)));
  });
  if (isHeld && !isOnPad) return;
  UndrawRecord(connection);
  NetNode* const real = GetProxyPadNode(end);
  RecordConnectionEndRestored(connection, node, end, endA);
  (endA ? SetConnectionNodeA : SetConnectionNodeB)(connection, real);
  RedrawRecord(connection);
}

void NetLook::AtAll() {
  for (Connection* connection = net_->Connections; connection; AdvanceConnection(connection)) At(connection);
  Pieces pads;
  for (NetNode* node = net_->Nodes; node; AdvanceNode(node))
    if (node->Pad && !IsProxyPad(node->Pad)) pads.push_back(node->Pad);
  MoveNeedlessLines(pads);
  net_->RoutesKnown = true;
}

void NetLook::AtPad(Pad* pad) {
  ForEachConnectionOfPad(pad, [this](Connection* connection) { At(connection); });
}

void NetLook::AtPadsOf(JoinedCopper& copper, const Pieces& parts) {
  std::set<int> done;
  for (PrimitiveHeader* piece : parts) {
    const int part = copper.PartOf(piece);
    if (!done.insert(part).second) continue;
    const std::vector<Pad*> pads = copper.PadsOf(part);
    for (Pad* pad : pads) AtPad(pad);
  }
}

void NetLook::AtChanges(const std::vector<const ChangedCopper*>& changes) {
  Pieces now, touched;
  JoinedCopper::Pieces changed;
  const auto addNeighbours = [&](JoinedCopper& copper, const PrimitiveHeader* piece) {
    ForEachTouching(piece, [&](PrimitiveHeader* near) {
      if (copper.Joins(near)) touched.push_back(near);
    });
    if (piece->Kind != RecordKind::Pad) return;
    if (PrimitiveHeader* const region = copper.RegionOf(static_cast<const Pad*>(piece))) touched.push_back(region);
  };
  for (const ChangedCopper* change : changes) {
    if (const PrimitiveHeader* const before = change->Before(); before && IsJoiningCopper(before))
      addNeighbours(copper_, before);
    if (IsOnBoard(change->Primitive) && copper_.Joins(change->Primitive)) now.push_back(change->Primitive);
  }
  touched.insert(touched.end(), now.begin(), now.end());
  AtPadsOf(copper_, Separate(copper_, touched));

  // What the pieces join now is apart without them.
  changed.insert(now.begin(), now.end());
  JoinedCopper others(net_, &changed);
  touched.clear();
  for (const PrimitiveHeader* piece : now) addNeighbours(others, piece);
  AtPadsOf(others, Separate(others, touched));
  for (PrimitiveHeader* piece : now) {
    if (piece->Kind != RecordKind::Pad) continue;
    AtPad(static_cast<Pad*>(piece));
    joinedPads_.push_back(piece);
  }
  for (PrimitiveHeader* piece : touched)
    if (Pad* const pad = others.AnyPadOf(piece)) joinedPads_.push_back(pad);
  for (Connection* connection = net_->Connections; connection; AdvanceConnection(connection))
    if (!IsConnectionRouted(connection) &&
        (IsProxyPad(GetConnectionPadA(connection)) || IsProxyPad(GetConnectionPadB(connection))))
      At(connection);
  Separate(copper_, joinedPads_);
  MoveNeedlessLines(joinedPads_);
}

// Where copper joins pads that no routed connections join, there is an open line too many: it goes there.
void NetLook::MoveNeedlessLines(const Pieces& pads) {
  std::vector<Link> links;
  std::unordered_map<int, Pad*> firstOf;
  for (PrimitiveHeader* piece : pads) {
    auto* const pad = static_cast<Pad*>(piece);
    Pad* const first = firstOf.try_emplace(copper_.PartOf(pad), pad).first->second;
    if (first != pad && FindNodeOfPad(first) && FindNodeOfPad(pad)) links.push_back({first, pad});
  }
  if (links.empty()) return;
  PadGroups joined;
  std::vector<Connection*> open;
  for (Connection* connection = net_->Connections; connection; AdvanceConnection(connection)) {
    Pad *const a = GetConnectionRealPadA(connection), *const b = GetConnectionRealPadB(connection);
    if (!a || !b) continue;
    if (IsConnectionRouted(connection))
      joined.Join(a, b);
    else
      open.push_back(connection);
  }
  std::erase_if(links, [&](const Link& link) { return !joined.Join(link.A, link.B); });
  if (links.empty()) return;
  std::ranges::stable_sort(open, {}, GetConnectionManhattanLength);
  std::erase_if(open, [&](const Connection* connection) {
    return joined.Join(GetConnectionRealPadA(connection), GetConnectionRealPadB(connection));
  });
  for (; !links.empty() && !open.empty(); links.pop_back(), open.pop_back()) MoveTo(open.back(), links.back());
}

void NetLook::MoveTo(Connection* connection, const Link& link) {
  UndrawRecord(connection);
  RestoreConnectionEnds(connection);
  NetNode *const a = FindNodeOfPad(link.A), *const b = FindNodeOfPad(link.B);
  RecordConnectionNodeChange(RecordKind::Connection, connection, a, connection->NodeA, true);
  SetConnectionNodeA(connection, a);
  RecordConnectionNodeChange(RecordKind::Connection, connection, b, connection->NodeB, false);
  SetConnectionNodeB(connection, b);
  SetConnectionRouted(connection, 0);
}

// The nets that a piece without a net joins, through others of its kind.
void AddNetsAround(const PrimitiveHeader* piece, std::set<Net*>& nets) {
  JoinedCopper::Pieces known;
  std::vector<const PrimitiveHeader*> open{piece};
  while (!open.empty()) {
    const PrimitiveHeader* const next = open.back();
    open.pop_back();
    ForEachTouching(next, [&](PrimitiveHeader* near) {
      if (Net* const net = GetNetOnBoard(near))
        nets.insert(net);
      else if (near->Kind != RecordKind::Pad && known.insert(near).second)
        open.push_back(near);
    });
  }
}

void AddNetsOf(const PrimitiveHeader* piece, std::set<Net*>& nets) {
  if (!piece || !IsJoiningCopper(piece)) return;
  if (Net* const net = GetNetOnBoard(piece))
    nets.insert(net);
  else if (piece->Kind != RecordKind::Pad)
    AddNetsAround(piece, nets);
}

void AddNetsOnPlanes(const std::set<int>& planes, std::set<Net*>& nets) {
  const auto add = [&](Pad* pad) {
    if (Net* const net = GetNetOnBoard(pad); net && planes.contains(PlaneLayerOfCode(pad->PlaneConnection)))
      nets.insert(net);
  };
  ForEachPad(add);
  ForEachOwnedPad(add);
}

bool IsToBeFollowed(const Net* net) { return IsLinked(net) && net->Connections; }

}  // namespace

void FollowAllCopper() {
  const UndoRecordingScope recording;
  for (Net* net = FirstNet(); net; AdvanceNet(net))
    if (IsToBeFollowed(net)) NetLook(net).AtAll();
}

void FollowStep(const StepChanges& step) {
  if (!BoardHasNets()) return;
  const UndoRecordingScope recording;
  std::set<Net*> changedNets(step.Nets);
  if (std::ranges::any_of(step.Planes, IsPlaneLayer)) AddNetsOnPlanes(step.Planes, changedNets);
  std::map<Net*, std::vector<const ChangedCopper*>> changes;
  for (const ChangedCopper& changed : step.Copper) {
    std::set<Net*> nets;
    AddNetsOf(changed.Before(), nets);
    if (IsOnBoard(changed.Primitive)) AddNetsOf(changed.Primitive, nets);
    for (Net* net : nets) changes[net].push_back(&changed);
  }
  std::map<Net*, std::vector<Connection*>> connections;
  for (Connection* connection : step.Connections) connections[GetConnectionNet(connection)].push_back(connection);

  constexpr std::size_t many = 500;  // from here on it takes less to look at the whole net
  for (const auto& [net, pieces] : changes)
    if (!net->RoutesKnown || pieces.size() > many) changedNets.insert(net);
  for (const auto& [net, changed] : connections)
    if (net && !net->RoutesKnown) changedNets.insert(net);
  for (Net* net : changedNets)
    if (IsToBeFollowed(net)) NetLook(net).AtAll();
  for (const auto& [net, pieces] : changes)
    if (IsToBeFollowed(net) && !changedNets.contains(net)) NetLook(net).AtChanges(pieces);
  for (const auto& [net, changed] : connections) {
    if (!IsToBeFollowed(net) || changedNets.contains(net)) continue;
    NetLook look(net);
    for (Connection* connection : changed)
      if (IsLinked(connection)) look.At(connection);
  }
}

}  // namespace kdx
