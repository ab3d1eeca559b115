// unrouting.cpp: takes routed copper off the board, and brings back the connections that it was routed for.
#include "netlist/unrouting.h"

#include <unordered_map>
#include <vector>

#include "boarddb/component.h"
#include "boarddb/connection.h"
#include "boarddb/pad.h"
#include "boarddb/polygon.h"
#include "boarddb/recorders.h"
#include "boarddb/walks.h"
#include "clearance/sweeps.h"
#include "common/progress.h"
#include "netlist/joined_copper.h"
#include "netlist/net_editing.h"
#include "netlist/net_utilities.h"

namespace kdx {

namespace {

// Free pads count as routing, unless they are part of the netlist or stand for the open end of a connection.
bool IsRouting(const PrimitiveHeader* primitive) {
  // Copper that belongs to an owner or to a pour isn't routing, whatever its kind.
  if (primitive->Owner || IsPoured(primitive)) return false;
  if (primitive->Kind != RecordKind::Pad)
    return primitive->Kind <= RecordKind::Via || primitive->Kind == RecordKind::Arc;
  const auto* pad = static_cast<const Pad*>(primitive);
  return !IsProxyPad(pad) && !FindNodeOfPad(pad);
}

bool MayUnroute(const PrimitiveHeader* primitive) { return IsRouting(primitive) && !IsLocked(primitive); }

void Delete(PrimitiveHeader* primitive, ChangedArea& changed) {
  // Noted while the primitive is still on the board, since the next call takes it off.
  changed.Add(primitive);
  RemoveRecorded(primitive);
}

void HandOver(RoutedPrimitive* copper, Connection* to) {
  // Recorded first, as the former connection is read from the copper itself.
  RecordCopperConnectionChange(copper, to, copper->Connection);
  SetCopperConnection(copper, to);
}

void DeleteCopperOf(Connection* connection, ChangedArea& changed) {
  ForEachPrimitiveOfConnection(connection, [&](RoutedPrimitive* copper) {
    const bool isVia = copper->Kind == RecordKind::Via;
    // A via that serves another connection as well is handed to that one, not deleted.
    if (Connection* const other = isVia ? FindOtherViaUser(static_cast<Via*>(copper)) : nullptr)
      HandOver(copper, other);
    else if (IsRoutedCopper(copper) && !IsLocked(copper))
      Delete(copper, changed);
  });
}

bool ServesConnection(const PrimitiveHeader* copper) {
  return copper->Kind != RecordKind::Pad && IsLinked(static_cast<const RoutedPrimitive*>(copper)->Connection);
}

// What of a way leads from pad to pad where no other connection does.
std::vector<PrimitiveHeader*> FindOwnStretches(const CopperPieces& way, const Connection* connection) {
  // The stretch holds copper since the last pad with a node. On a way A, t1, B, t2, C, where
  // another connection joins A and B but none joins B and C, t1 is dropped and t2 is kept as own.
  std::vector<PrimitiveHeader*> own, stretch;
  const Pad* from = nullptr;
  for (const CopperPiece& piece : way) {
    if (IsPlaneLayer(piece.Layer)) continue;
    const Pad* const pad = piece.Record->Kind == RecordKind::Pad ? static_cast<Pad*>(piece.Record) : nullptr;
    if (!FindNodeOfPad(pad)) {
      // Locked copper and copper of a connection don't enter the stretch, but the pieces around
      // them still do.
      if (MayUnroute(piece.Record) && !ServesConnection(piece.Record)) stretch.push_back(piece.Record);
      continue;
    }
    const Connection* const other = FindParallelConnection(pad->Net->Connections, from, pad);
    if (!other || other == connection) own.insert(own.end(), stretch.begin(), stretch.end());
    stretch.clear();
    from = pad;
  }
  return own;
}

// Whether there is copper that could lead from pad to pad for no connection, and may go. A large pour has none, and to
// look for ways through it takes long.
class LooseCopper {
 public:
  bool IsOn(Net* net) {
    // Starts from the answer for copper without a net, which may lead between pads of whichever
    // net is asked for. The answer isn't renewed after deletions: a stale true costs one more
    // search, which then finds nothing.
    const auto [known, isNew] = nets_.try_emplace(net, withoutNet_);
    if (isNew) ForEachPrimitiveOfNet(net, [&](const PrimitiveHeader* piece) { known->second |= IsLoose(piece); });
    return known->second;
  }

 private:
  static bool IsLoose(const PrimitiveHeader* piece) {
    return IsJoiningCopper(piece) && MayUnroute(piece) && !ServesConnection(piece);
  }
  static bool HasAnyWithoutNet() {
    bool isAny = false;
    // Walked once, when the object is made, and shared by the nets asked for later.
    ForEachPrimitiveWithoutNet([&](const PrimitiveHeader* piece) { isAny |= IsLoose(piece); });
    return isAny;
  }

  const bool withoutNet_ = HasAnyWithoutNet();
  std::unordered_map<const Net*, bool> nets_;
};

void DeleteOtherWays(const Connection* connection, LooseCopper& loose, ChangedArea& changed) {
  Pad *const a = GetConnectionRealPadA(connection), *const b = GetConnectionRealPadB(connection);
  // Another way may run beside the one just deleted, so the search is repeated until a way has no
  // stretch of its own, or there is no way left.
  while (a && b && loose.IsOn(a->Net)) {
    PumpMessages();
    if (OperationAborted) return;
    // The tracer is built anew in each round, because the deletions of the last one changed what
    // is joined.
    const auto copper = FindOwnStretches(JoinedCopper(a->Net).FindWay(a, b), connection);
    if (copper.empty()) return;
    for (PrimitiveHeader* piece : copper)
      if (IsLinked(piece)) Delete(piece, changed);  // one on all layers may be met twice
  }
}

// Without its fan-out a pad on one side only no longer reaches its plane.
void LeavePlane(Pad* pad, ChangedArea& changed) {
  const int code = NormalizePadPlaneCode(pad->PlaneConnection, pad->Layer);
  // Free pads, pads on all layers and pads whose code is unchanged by normalizing stay as they
  // are.
  if (!pad->Owner || pad->Layer == MultiLayer || code == pad->PlaneConnection) return;
  RecordPlaneConnectionChange(RecordKind::Pad, pad, code, pad->PlaneConnection);
  SetPadPlaneConnection(pad, code);
  changed.Add(pad);
}

}  // namespace

bool IsRoutedCopper(const PrimitiveHeader* primitive) {
  // A via counts whatever its layer says; other kinds must lie on a signal layer.
  const bool isSignal = primitive->Kind == RecordKind::Via || IsSignalLayer(primitive->Layer);
  return isSignal && primitive->Kind != RecordKind::Pad && IsRouting(primitive);
}

void UnrouteConnection(Connection* connection) {
  if (!connection) return;
  ChangedArea changed;
  // Added both before and after, since restoring the ends may move the connection: the place it
  // leaves and the one it takes both belong to the area.
  changed.Add(connection);
  DeleteCopperOf(connection, changed);
  RestoreConnectionEnds(connection);
  changed.Add(connection);
}

void UnrouteConnections(std::span<Connection* const> connections) {
  // The copper of all given connections goes first. Otherwise the search for other ways would
  // still run over copper that is about to go.
  for (Connection* connection : connections) UnrouteConnection(connection);
  ChangedArea changed;
  LooseCopper loose;
  for (const Connection* connection : connections) DeleteOtherWays(connection, loose, changed);
}

void UnrouteNet(Net* net) {
  if (!net) return;
  BeginUndoGroup("Unroute " + net->Name);
  ChangedArea changed;
  ForEachPrimitiveOfNet(net, [&](PrimitiveHeader* primitive) {
    // Pads that belong to a component fail this test, so they stay and may merely leave their
    // plane.
    if (MayUnroute(primitive))
      Delete(primitive, changed);
    else if (primitive->Kind == RecordKind::Pad)
      LeavePlane(static_cast<Pad*>(primitive), changed);
  });
}

void UnrouteComponentConnections(Component* component) {
  if (!component) return;
  BeginUndoGroup("Unroute Connections on " + GetComponentDesignatorText(component));
  UnrouteComponents({&component, 1});
}

void UnrouteComponents(std::span<Component* const> components) {
  // Gathered before the first is unrouted, so the walks over the components don't run while
  // connections change.
  std::vector<Connection*> connections;
  for (Component* component : components)
    ForEachConnectionOfComponent(component, [&](Connection* connection) { connections.push_back(connection); });
  UnrouteConnections(connections);
}

void UnrouteAllCopper() {
  ChangedArea changed;
  const auto unroute = [&](PrimitiveHeader* primitive) {
    // Copper without a net stays on the board.
    if (GetNetOnBoard(primitive) && MayUnroute(primitive)) Delete(primitive, changed);
  };
  ForEachTrack(unroute);
  ForEachArc(unroute);
  ForEachVia(unroute);
  ForEachPad(unroute);
  // Owned pads aren't routing and stay, but one that no longer reaches its plane gives up its
  // code.
  ForEachOwnedPad([&](Pad* pad) {
    if (GetNetOnBoard(pad)) LeavePlane(pad, changed);
  });
}

void DeleteCopper(PrimitiveHeader* copper) {
  ChangedArea changed;
  Delete(copper, changed);
}

void MoveConnectionCopper(Connection* from, Connection* to) {
  // Vias and locked copper are handed over as well, and nothing is deleted.
  ForEachPrimitiveOfConnection(from, [&](RoutedPrimitive* copper) { HandOver(copper, to); });
}

void ClearNetRouteLinks(Net* net) {
  ForEachPrimitiveOfNet(net, [](PrimitiveHeader* primitive) {
    // Pads fail IsRoutedCopper, so the cast meets routed kinds alone. Poured and owned copper
    // keeps its link.
    if (IsRoutedCopper(primitive)) SetCopperConnection(static_cast<RoutedPrimitive*>(primitive), nullptr);
  });
}

}  // namespace kdx
