// follow_copper.cpp: what a step of the history has joined and parted.
#include "netlist/follow_copper.h"

#include <algorithm>
#include <map>
#include <memory>
#include <set>
#include <unordered_map>
#include <utility>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/connection.h"
#include "boarddb/fetch.h"
#include "boarddb/found_records.h"
#include "boarddb/lists.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/recorders.h"
#include "boarddb/slots.h"
#include "boarddb/step_changes.h"
#include "boarddb/walks.h"
#include "common/function_ref.h"
#include "common/numbering.h"
#include "common/progress.h"
#include "netlist/joined_copper.h"
#include "netlist/net_parts.h"
#include "netlist/plane_connections.h"

namespace kdx {

namespace {

constexpr std::size_t many = 500;  // changes or pads of a net, from which on it takes less to look at all of it

// What a step has changed of a net.
struct NetChanges {
  std::vector<const ChangedCopper*> Copper;
  std::map<Connection*, bool> Connections;  // whether they were routed
  bool Everything = false;
};

// Finds out which pads copper joins, in one of two ways, and makes the connections say it.
class NetLook {
 public:
  explicit NetLook(Net* net) : net_(net), copper_(net) {}

  void AtAll();
  // Before them, routed connections joined what copper joined: only what has come apart has to be traced.
  void AtChanges(const NetChanges& changes);

 private:
  struct Link {
    Pad *A, *B;
  };

  void JoinAsBefore(const NetChanges& changes);
  void PartWhatHasComeApart(CopperPieces& touched, const std::vector<PrimitiveHeader*>& now);
  void JoinWhatMeets(const std::vector<PrimitiveHeader*>& now);
  void FollowPads();
  void At(Connection* connection);
  void RestoreLooseEnd(Connection* connection, bool endA);
  bool MoveNeedlessLines();
  void MoveTo(Connection* connection, const Link& link);

  Net* const net_;
  JoinedCopper copper_;
  PadGroups joined_;              // by copper
  std::vector<Pad*> joinedPads_;  // that may lack connections of their own now
  std::set<int> whole_;           // parts of the copper around what has changed
  // Of what is around it: the changed piece that joined it with others before.
  std::unordered_map<CopperPiece, PrimitiveHeader*, CopperPiece::Hash> joints_;
};

void NetLook::AtAll() {
  for (NetNode* node = net_->Nodes; node; AdvanceNode(node))
    if (node->Pad && !IsProxyPad(node->Pad)) joinedPads_.push_back(node->Pad);
  if (joinedPads_.size() > many) copper_.LookAroundAll(/*forPads=*/true);
  copper_.Separate({joinedPads_.begin(), joinedPads_.end()});
  for (Pad* pad : joinedPads_) joined_.Join(copper_.AnyPadOf(pad), pad);
  FollowPads();
}

void NetLook::JoinAsBefore(const NetChanges& changes) {
  for (Connection* connection = net_->Connections; connection; AdvanceConnection(connection)) {
    Pad *const a = GetConnectionRealPadA(connection), *const b = GetConnectionRealPadB(connection);
    const auto changed = changes.Connections.find(connection);
    const bool wasRouted = changed == changes.Connections.end() ? IsConnectionRouted(connection) : changed->second;
    if (wasRouted && a && b) joined_.Join(a, b);
  }
}

void NetLook::AtChanges(const NetChanges& changes) {
  JoinAsBefore(changes);
  std::vector<PrimitiveHeader*> now;
  CopperPieces touched;
  for (const ChangedCopper* change : changes.Copper) {
    if (const PrimitiveHeader* const before = change->Before(); before && IsJoiningCopper(before)) {
      const bool joined = copper_.Joins(before) && IsInOnePiece(before);
      copper_.ForEachNeighbour(before, [&](CopperPiece piece) {
        touched.push_back(piece);
        if (joined) joints_.try_emplace(piece, change->Primitive);
      });
    }
    if (!IsOnBoard(change->Primitive)) continue;
    if (copper_.Joins(change->Primitive)) {
      now.push_back(change->Primitive);
    } else if (change->Primitive->Kind == RecordKind::Pad) {  // on a layer without copper
      Pad* const pad[] = {static_cast<Pad*>(change->Primitive)};
      joined_.SetApart(pad);
    }
  }
  PartWhatHasComeApart(touched, now);
  JoinWhatMeets(now);
  for (const auto& [connection, wasRouted] : changes.Connections)
    for (Pad* pad : {GetConnectionRealPadA(connection), GetConnectionRealPadB(connection)})
      if (pad) joinedPads_.push_back(pad);
  FollowPads();
}

// Whatever is joined otherwise now is in whole parts, but for one part at most, which has the rest of the pads.
void NetLook::PartWhatHasComeApart(CopperPieces& touched, const std::vector<PrimitiveHeader*>& now) {
  CopperPieces present;
  for (PrimitiveHeader* record : now) AddPieces(record, present);
  for (const CopperPiece& piece : present) copper_.LookAroundFirst(piece);
  touched.insert(touched.end(), present.begin(), present.end());
  copper_.Separate(touched);
  for (const CopperPiece& piece : touched) {
    const int part = copper_.PartOf(piece);
    if (!copper_.IsWhole(part) || !whole_.insert(part).second) continue;
    const std::vector<Pad*> pads = copper_.PadsOf(part);
    joined_.SetApart(pads);
    joinedPads_.insert(joinedPads_.end(), pads.begin(), pads.end());
  }
}

// Whether the first ones of these bundles are joined. The lines of a pour are, by others that cross them.
bool AreJoined(JoinedCopper& copper, const std::vector<CopperPieces>& bundles, const JoinedCopper::Records& without) {
  CopperPieces firsts;
  for (const CopperPieces& bundle : bundles) {
    if (without.contains(bundle.front().Record)) return false;
    firsts.push_back(bundle.front());
  }
  copper.Separate(firsts);
  return std::ranges::all_of(firsts,
                             [&](CopperPiece piece) { return copper.PartOf(piece) == copper.PartOf(firsts[0]); });
}

// What changed copper touches now in the rest may have been apart. A pad tells where each piece was; a single one is
// enough for all that the same piece joined before.
void NetLook::JoinWhatMeets(const std::vector<PrimitiveHeader*>& now) {
  Numbering<CopperPiece, CopperPiece::Hash> joints;
  std::vector<CopperPieces> joinedBefore;
  const auto add = [&](CopperPiece joint, CopperPiece piece) {
    if (whole_.contains(copper_.PartOf(piece))) return;
    const auto number = std::size_t(joints.Of(joint));
    if (number == joinedBefore.size()) joinedBefore.emplace_back();
    joinedBefore[number].push_back(piece);
  };
  const JoinedCopper::Records changed(now.begin(), now.end());
  JoinedCopper others(net_, &changed);
  for (PrimitiveHeader* record : now) {
    if (record->Kind == RecordKind::Pad && FindNodeOfPad(static_cast<Pad*>(record))) add(record, record);
    others.ForEachNeighbour(record, [&](CopperPiece piece) {
      const auto joint = joints_.find(piece);
      add(joint == joints_.end() ? piece : joint->second, piece);
    });
  }
  if (joinedBefore.size() < 2) return;
  if (AreJoined(others, joinedBefore, changed)) return;
  Pad* last = nullptr;
  for (const CopperPieces& pieces : joinedBefore)
    for (const CopperPiece& piece : pieces) {
      Pad* const pad = changed.contains(piece.Record) ? static_cast<Pad*>(piece.Record) : others.AnyPadOf(piece);
      if (!pad) continue;
      if (last) joined_.Join(last, pad);
      joinedPads_.push_back(last = pad);
      break;
    }
}

void NetLook::FollowPads() {
  for (Connection* connection = net_->Connections; connection; AdvanceConnection(connection)) {
    PumpFollowUp();
    At(connection);
  }
  const bool isKnown = MoveNeedlessLines();
  RecordFieldChange<&Net::RoutesKnown>(RecordKind::Net, net_, isKnown, net_->RoutesKnown);
  net_->RoutesKnown = isKnown;
}

void NetLook::At(Connection* connection) {
  Pad *const a = GetConnectionRealPadA(connection), *const b = GetConnectionRealPadB(connection);
  if (!a || !b) return;
  const bool wasRouted = IsConnectionRouted(connection);
  if (joined_.Of(a) == joined_.Of(b)) {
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
  Pad *const a = GetConnectionRealPadA(connection), *const b = GetConnectionRealPadB(connection);
  bool isHeld = false, isOnPad = false;
  copper_.ForEachNeighbour(end, [&](CopperPiece near) {
    isOnPad |= near.Record == a || near.Record == b;
    const Pad* const pad = copper_.AnyPadOf(near);
    isHeld |= pad && (joined_.Of(pad) == joined_.Of(a) || joined_.Of(pad) == joined_.Of(b));
  });
  if (isHeld && !isOnPad) return;
  UndrawRecord(connection);
  NetNode* const real = GetProxyPadNode(end);
  RecordConnectionEndRestored(connection, node, end, endA);
  (endA ? SetConnectionNodeA : SetConnectionNodeB)(connection, real);
  RedrawRecord(connection);
}

// Where copper joins pads that no routed connections join, there is an open line too many: it goes there. False when
// the connections don't lead to all pads of the net, and there are too few of them.
bool NetLook::MoveNeedlessLines() {
  std::vector<Link> links;
  std::unordered_map<int, Pad*> firstOf;
  for (Pad* pad : joinedPads_) {
    Pad* const first = firstOf.try_emplace(joined_.Of(pad), pad).first->second;
    if (first != pad) links.push_back({first, pad});
  }
  if (links.empty()) return true;
  PadGroups joined;
  std::vector<std::pair<std::int64_t, Connection*>> open;  // with their lengths, worked out once for each
  for (Connection* connection = net_->Connections; connection; AdvanceConnection(connection)) {
    Pad *const a = GetConnectionRealPadA(connection), *const b = GetConnectionRealPadB(connection);
    if (!a || !b) continue;
    if (IsConnectionRouted(connection))
      joined.Join(a, b);
    else
      open.emplace_back(0, connection);
  }
  std::erase_if(links, [&](const Link& link) { return !joined.Join(link.A, link.B); });
  if (links.empty()) return true;
  for (auto& [length, connection] : open) length = GetConnectionManhattanLength(connection);
  std::ranges::stable_sort(open, {}, [](const auto& line) { return line.first; });
  std::erase_if(open, [&](const auto& line) {
    return joined.Join(GetConnectionRealPadA(line.second), GetConnectionRealPadB(line.second));
  });
  for (; !links.empty() && !open.empty(); links.pop_back(), open.pop_back()) MoveTo(open.back().second, links.back());
  return links.empty();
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

// The nets that pieces without a net join, through others of their kind. A step may change thousands that hang
// together, as an imported film that lies on all nets: each is looked around only once, and when all nets of such a
// group have many changes, more of them say nothing new.
class NetsAround {
 public:
  // Each net once, for most changes.
  void ForEachNetOf(const ChangedCopper& changed, FunctionRef<void(Net*)> found) {
    if (const PrimitiveHeader* const before = changed.Before(); IsWithoutNet(before, found)) {
      std::set<Net*> nets;
      const std::vector<const PrimitiveHeader*> others = LookAround(before, nets);
      for (Net* net : nets) found(net);
      for (const PrimitiveHeader* near : others) ForEachJoinedBy(near, changed, found);
    }
    if (IsOnBoard(changed.Primitive) && IsWithoutNet(changed.Primitive, found))
      ForEachJoinedBy(changed.Primitive, changed, found);
  }

 private:
  struct Group {
    std::set<Net*> Nets;
    std::size_t Changes = 0;
    const ChangedCopper* Last = nullptr;
  };

  // Finds its net, if it has one. Without one the nets around it count.
  static bool IsWithoutNet(const PrimitiveHeader* piece, FunctionRef<void(Net*)> found) {
    if (!piece || !IsJoiningCopper(piece)) return false;
    Net* const net = GetNetOnBoard(piece);
    if (net) found(net);
    return !net && piece->Kind != RecordKind::Pad;
  }

  void ForEachJoinedBy(const PrimitiveHeader* piece, const ChangedCopper& changed, FunctionRef<void(Net*)> found) {
    Group& group = GroupOf(piece);
    if (std::exchange(group.Last, &changed) == &changed || group.Changes++ > many) return;
    for (Net* net : group.Nets) found(net);
  }

  // Adds the nets that it touches. What touches it without having one is the answer.
  static std::vector<const PrimitiveHeader*> LookAround(const PrimitiveHeader* piece, std::set<Net*>& nets) {
    std::vector<const PrimitiveHeader*> others;
    ForEachTouching(piece, IsJoiningCopper, [&](CopperPiece near) {
      if (Net* const net = GetNetOnBoard(near.Record))
        nets.insert(net);
      else if (near.Record->Kind != RecordKind::Pad)
        others.push_back(near.Record);
    });
    return others;
  }

  Group& GroupOf(const PrimitiveHeader* piece) {
    const auto [place, isNew] = groups_.emplace(piece, nullptr);
    if (!isNew) return *place->second;
    const auto group = place->second = std::make_shared<Group>();
    for (std::vector<const PrimitiveHeader*> open{piece}; !open.empty() && !OperationAborted;) {
      PumpMessages();
      const PrimitiveHeader* const next = open.back();
      open.pop_back();
      for (const PrimitiveHeader* near : LookAround(next, group->Nets))
        if (groups_.emplace(near, group).second) open.push_back(near);
    }
    return *group;
  }

  std::unordered_map<const PrimitiveHeader*, std::shared_ptr<Group>> groups_;
};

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
  const ProgressPhase phase("Following Copper", CountList(FirstNet()), /*noPump=*/true);
  for (Net* net = FirstNet(); net; AdvanceNet(net)) {
    StepProgress();
    if (net->Connections) NetLook(net).AtAll();
  }
}

std::set<Net*> FollowStep(const StepChanges& step) {
  if (!BoardHasNets()) return {};
  const UndoRecordingScope recording;
  std::set<Net*> changedNets(step.Nets);
  if (std::ranges::any_of(step.Planes, IsPlaneLayer)) AddNetsOnPlanes(step.Planes, changedNets);
  std::map<Net*, NetChanges> changes;
  for (Net* net : changedNets) changes[net].Everything = true;
  NetsAround around;
  const ProgressPhase phase("Following Copper", static_cast<int>(step.Copper.size()));
  for (std::size_t next = 0; next < step.Copper.size(); ++next) {
    StepProgress();
    if (OperationAborted) return changedNets;
    FetchAhead(step.Copper, next, &ChangedCopper::Primitive);
    const ChangedCopper& changed = step.Copper[next];
    around.ForEachNetOf(changed, [&](Net* net) {
      std::vector<const ChangedCopper*>& copper = changes[net].Copper;
      if (copper.empty() || copper.back() != &changed) copper.push_back(&changed);
    });
  }
  for (const auto& changed : step.Connections) changes[GetConnectionNet(changed.first)].Connections.insert(changed);

  for (const auto& [net, changed] : changes) {
    PumpMessages();
    if (OperationAborted) return changedNets;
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
