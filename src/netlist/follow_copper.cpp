// follow_copper.cpp: what a step of the history has joined and parted.
#include "netlist/follow_copper.h"

#include <algorithm>
#include <map>
#include <optional>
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
#include "netlist/plane_connections.h"

namespace kdx {

namespace {

// Leaves one piece at most whose part is not whole, and answers the others, one or more for each part.
CopperPieces Separate(JoinedCopper& copper, const CopperPieces& pieces) {
  CopperPieces whole;
  std::optional<CopperPiece> rest;
  for (CopperPiece piece : pieces) {
    if (!rest) {
      rest = piece;
    } else if (!copper.AreJoined(*rest, piece)) {
      if (copper.IsWhole(copper.PartOf(*rest))) std::swap(*rest, piece);
      whole.push_back(piece);
    }
  }
  return whole;
}

// What a step has changed of a net.
struct NetChanges {
  std::vector<const ChangedCopper*> Copper;
  std::vector<Connection*> Connections;
  bool Everything = false;
};

class NetLook {
 public:
  explicit NetLook(Net* net) : net_(net), copper_(net) {}

  void AtAll();
  // What the net was known to say holds but for what these have joined or parted.
  void AtChanges(const NetChanges& changes);

 private:
  struct Link {
    Pad *A, *B;
  };

  void At(Connection* connection);
  void AtPadsOf(JoinedCopper& copper, const CopperPieces& parts);
  void AtPad(Pad* pad);
  void RestoreLooseEnd(Connection* connection, bool endA);
  void MoveNeedlessLines(const CopperPieces& pads);
  void MoveTo(Connection* connection, const Link& link);

  Net* const net_;
  JoinedCopper copper_;
  CopperPieces joinedPads_;  // that may lack connections of their own now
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
  copper_.ForEachNeighbour(end, [&](CopperPiece near) {
    isOnPad |= near == a || near == b;
    isHeld = isHeld || copper_.AreJoined(near, a) || copper_.AreJoined(near, b);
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
  CopperPieces pads;
  for (NetNode* node = net_->Nodes; node; AdvanceNode(node))
    if (node->Pad && !IsProxyPad(node->Pad)) pads.push_back(node->Pad);
  MoveNeedlessLines(pads);
  net_->RoutesKnown = true;
}

void NetLook::AtPad(Pad* pad) {
  ForEachConnectionOfPad(pad, [this](Connection* connection) { At(connection); });
}

void NetLook::AtPadsOf(JoinedCopper& copper, const CopperPieces& parts) {
  std::set<int> done;
  for (const CopperPiece& piece : parts) {
    const int part = copper.PartOf(piece);
    if (!done.insert(part).second) continue;
    const std::vector<Pad*> pads = copper.PadsOf(part);
    for (Pad* pad : pads) AtPad(pad);
  }
}

void NetLook::AtChanges(const NetChanges& changes) {
  std::vector<PrimitiveHeader*> now;
  CopperPieces touched;
  const auto add = [&](CopperPiece piece) { touched.push_back(piece); };
  for (const ChangedCopper* change : changes.Copper) {
    if (const PrimitiveHeader* const before = change->Before(); before && IsJoiningCopper(before))
      copper_.ForEachNeighbour(before, add);
    if (IsOnBoard(change->Primitive) && copper_.Joins(change->Primitive)) now.push_back(change->Primitive);
  }
  for (PrimitiveHeader* record : now) AddPieces(record, touched);
  AtPadsOf(copper_, Separate(copper_, touched));

  // What the pieces join now is apart without them.
  const JoinedCopper::Records changed(now.begin(), now.end());
  JoinedCopper others(net_, &changed);
  touched.clear();
  for (const PrimitiveHeader* record : now) others.ForEachNeighbour(record, add);
  AtPadsOf(others, Separate(others, touched));
  for (PrimitiveHeader* record : now) {
    auto* const pad = static_cast<Pad*>(record);
    if (record->Kind != RecordKind::Pad || !FindNodeOfPad(pad)) continue;
    AtPad(pad);
    joinedPads_.emplace_back(pad);
  }
  for (const CopperPiece& piece : touched)
    if (Pad* const pad = others.AnyPadOf(piece)) joinedPads_.emplace_back(pad);

  for (Connection* connection : changes.Connections) {
    if (!IsLinked(connection)) continue;
    At(connection);
    for (Pad* pad : {GetConnectionRealPadA(connection), GetConnectionRealPadB(connection)})
      if (pad) joinedPads_.emplace_back(pad);
  }
  for (Connection* connection = net_->Connections; connection; AdvanceConnection(connection))
    if (!IsConnectionRouted(connection) &&
        (IsProxyPad(GetConnectionPadA(connection)) || IsProxyPad(GetConnectionPadB(connection))))
      At(connection);
  MoveNeedlessLines(joinedPads_);
}

// Where copper joins pads that no routed connections join, there is an open line too many: it goes there.
void NetLook::MoveNeedlessLines(const CopperPieces& pads) {
  Separate(copper_, pads);
  std::vector<Link> links;
  std::unordered_map<int, Pad*> firstOf;
  for (const CopperPiece& piece : pads) {
    auto* const pad = static_cast<Pad*>(piece.Record);
    Pad* const first = firstOf.try_emplace(copper_.PartOf(pad), pad).first->second;
    if (first != pad) links.push_back({first, pad});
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
  JoinedCopper::Records known;
  std::vector<const PrimitiveHeader*> open{piece};
  while (!open.empty()) {
    const PrimitiveHeader* const next = open.back();
    open.pop_back();
    ForEachTouching(next, [&](CopperPiece near) {
      if (Net* const net = GetNetOnBoard(near.Record))
        nets.insert(net);
      else if (near.Record->Kind != RecordKind::Pad && known.insert(near.Record).second)
        open.push_back(near.Record);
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

}  // namespace

void FollowAllCopper() {
  const UndoRecordingScope recording;
  for (Net* net = FirstNet(); net; AdvanceNet(net))
    if (net->Connections) NetLook(net).AtAll();
}

std::set<Net*> FollowStep(const StepChanges& step) {
  if (!BoardHasNets()) return {};
  const UndoRecordingScope recording;
  std::set<Net*> changedNets(step.Nets);
  if (std::ranges::any_of(step.Planes, IsPlaneLayer)) AddNetsOnPlanes(step.Planes, changedNets);
  std::map<Net*, NetChanges> changes;
  for (Net* net : changedNets) changes[net].Everything = true;
  for (const ChangedCopper& changed : step.Copper) {
    std::set<Net*> nets;
    AddNetsOf(changed.Before(), nets);
    if (IsOnBoard(changed.Primitive)) AddNetsOf(changed.Primitive, nets);
    for (Net* net : nets) changes[net].Copper.push_back(&changed);
  }
  for (Connection* connection : step.Connections)
    changes[GetConnectionNet(connection)].Connections.push_back(connection);

  constexpr std::size_t many = 500;  // from here on it takes less to look at the whole net
  for (const auto& [net, changed] : changes) {
    changedNets.insert(net);
    if (!IsLinked(net) || !net->Connections) continue;
    if (changed.Everything || !net->RoutesKnown || changed.Copper.size() > many)
      NetLook(net).AtAll();
    else
      NetLook(net).AtChanges(changed);
  }
  NoteNetsOnOnePlane(step);
  return changedNets;
}

}  // namespace kdx
