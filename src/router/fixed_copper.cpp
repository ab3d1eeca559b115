// fixed_copper.cpp: follows the copper that no routing run takes away.
#include "router/fixed_copper.h"

#include <algorithm>
#include <unordered_set>

#include "boarddb/connection.h"
#include "boarddb/pad.h"
#include "boarddb/polygon.h"
#include "boarddb/recorders.h"
#include "boarddb/walks.h"
#include "netlist/joined_copper.h"
#include "netlist/net_parts.h"
#include "router/grid_run.h"
#include "router/route_changes.h"
#include "router/route_run.h"

namespace kdx {

namespace {

// Finds the pads that are joined by copper which routing leaves in place, and completes open
// connections that need no track because of it. What may be ripped up is the test on which this
// rests: copper of a connection, unless it is fixed, but no pad and no fill. The groups are kept
// by pad, so that copper is followed once for each group. A scope at the end takes arcs of
// hand-laid connections off these for a while, which makes them fixed copper in the eyes of that
// test.
bool MayBeRippedUp(const PrimitiveHeader* copper) {
  if (copper->Kind == RecordKind::Pad || copper->Kind == RecordKind::Fill) return false;
  const RoutedPrimitive* const piece = static_cast<const RoutedPrimitive*>(copper);
  return piece->Connection && !IsFixedCopper(piece);
}

// Of an open end in the middle of a way, itself alone: the way goes on from there.
FixedCopper FollowFixedCopper(Pad* from) {
  Net* const net = GetNetOnBoard(from);
  if (IsProxyPad(from) || !net) return {{from}, {}};
  const JoinedCopper copper(net);
  const auto isFixed = [&](const PrimitiveHeader* near) {
    return copper.Joins(near) && !IsOfPolygon(near) && !MayBeRippedUp(near);
  };
  std::vector<CopperPiece> reached{from};
  std::unordered_set<const PrimitiveHeader*> known{from};
  FixedCopper found;
  for (std::size_t n = 0; n < reached.size(); ++n) {
    // A copy, because adding to the list below may move its elements.
    const CopperPiece piece = reached[n];
    if (piece.Record->Kind == RecordKind::Pad) found.Pads.push_back(static_cast<const Pad*>(piece.Record));
    if (piece.Record->Kind == RecordKind::Track && GetNetOnBoard(piece.Record))
      found.Tracks.push_back(static_cast<const Track*>(piece.Record));
    ForEachTouching(piece.Record, isFixed, [&](CopperPiece near) {
      if (known.insert(near.Record).second) reached.push_back(near);
    });
  }
  return found;
}

}  // namespace

const FixedCopper& FixedCopperOfBoard::Around(Pad* pad) {
  // All pads of a group lead to the same entry, so asking for another of them starts no new
  // search. References are handed out, hence groups_ must not move its entries as it grows.
  if (const auto known = numbers_.find(pad); known != numbers_.end()) return groups_[known->second];
  groups_.push_back(FollowFixedCopper(pad));
  for (const Pad* joined : groups_.back().Pads) numbers_.emplace(joined, groups_.size() - 1);
  return groups_.back();
}

// Compares the groups by address: a pad is the first member of the group followed from it, so the
// same pad twice gives true.
bool IsJoinedAnyway(Pad* a, Pad* b) { return &gridRun.Fixed.Around(a) == &gridRun.Fixed.Around(b); }

void CompleteNeedlessConnections() {
  std::unordered_map<const Net*, PadGroups> nets;
  const auto forEach = [&](bool isRouted, FunctionRef<void(Connection*, Pad*, Pad*)> visit) {
    for (const RouteMemory& memory : gridRun.Memory) {
      Connection* const connection = memory.Connection;
      if (!connection || IsConnectionRouted(connection) != isRouted) continue;
      Pad *const a = GetConnectionPadA(connection), *const b = GetConnectionPadB(connection);
      if (a && b) visit(connection, a, b);
    }
  };
  forEach(false, [&](Connection* connection, Pad* a, Pad* b) {
    for (Pad* end : {a, b})
      if (const std::vector<const Pad*>& joined = gridRun.Fixed.Around(end).Pads; joined.size() > 1)
        for (const Pad* pad : joined) nets[GetConnectionNet(connection)].Join(end, pad);
  });
  // True when the connection links two parts that were separate until now, and also for a net
  // without any fixed group of several pads, where nothing is completed.
  const auto joins = [&](Connection* connection, Pad* a, Pad* b) {
    const auto net = nets.find(GetConnectionNet(connection));
    return net == nets.end() || net->second.Join(a, b);
  };
  // Routed connections must be joined before open ones are judged. If fixed copper joins A to B,
  // and B to C is routed, then an open connection from A to C is needless.
  forEach(true, [&](Connection* connection, Pad* a, Pad* b) { joins(connection, a, b); });
  forEach(false, [&](Connection* connection, Pad* a, Pad* b) {
    // One that is not chosen is passed over before it is joined, so it does not make later ones
    // needless.
    if (!IsConnectionChosen(connection) || joins(connection, a, b)) return;
    RouteTrial trial;
    trial.MarkRouted(connection, routeRun.Pass);
    trial.Accept();
  });
}

namespace {

bool IsOfHand(Connection* connection) {
  return GetConnectionRoutedBy(connection) == NoRoutePass || HasFixedCopper(connection);
}

}  // namespace

HandLaidArcsScope::HandLaidArcsScope() {
  // All arcs are collected before the first is taken off, since losing an arc could change whether
  // its connection counts as laid by hand.
  ForEachArc([this](Arc* arc) {
    if (arc->Connection && IsOfHand(arc->Connection)) arcs_.emplace_back(arc, arc->Connection);
  });
  for (const auto& [arc, connection] : arcs_) SetCopperConnection(arc, nullptr);
}

// What belongs to a route of the router from now on would go with it the next time.
HandLaidArcsScope::~HandLaidArcsScope() {
  // Asked again, because the connection may have been routed meanwhile. Its arc then stays without
  // a connection, and only now is that change recorded for undo; taking it off in the constructor
  // was not.
  for (const auto& [arc, connection] : arcs_)
    if (IsOfHand(connection))
      SetCopperConnection(arc, connection);
    else if (UndoRecordingOn)
      RecordCopperConnectionChange(arc, nullptr, connection);
}

}  // namespace kdx
