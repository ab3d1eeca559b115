// route_contacts.cpp: finds what a change has parted or joined, and opens and closes connections accordingly.
#include "netlist/route_contacts.h"

#include <algorithm>
#include <map>
#include <set>
#include <unordered_map>
#include <utility>

#include "boarddb/component.h"
#include "boarddb/connection.h"
#include "boarddb/found_records.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/recorders.h"
#include "boarddb/slots.h"
#include "boarddb/walks.h"
#include "clearance/planes.h"
#include "clearance/record_shapes.h"
#include "clearance/spatial_index.h"

namespace kdx {

namespace {

// Keeps the routed state of connections in step with the copper that touches. Add notes what
// touched a piece before it changes; Follow looks again afterwards and decides for each net
// whether something came off or came on. Nets where either happened are traced by JoinedCopper,
// which grows parts of joined copper until a question is settled. OpenParted and CloseJoined turn
// its answers into open or routed connections. Add must run before the change and Follow after it,
// as both read the spatial index as it stands.
bool IsCopper(const PrimitiveHeader* primitive) {
  switch (primitive->Kind) {
    case RecordKind::Via: return true;
    case RecordKind::Pad:
      if (IsProxyPad(static_cast<const Pad*>(primitive))) return false;
      [[fallthrough]];
    case RecordKind::Track:
    case RecordKind::Arc:
    case RecordKind::Fill: return IsSignalLayer(primitive->Layer) || primitive->Layer == MultiLayer;
    default: return false;
  }
}

// What touches a piece, of one net or of none; without a net everything. A pad without a net stands for itself.
HitList FindTouching(const PrimitiveHeader* piece, const Net* net) {
  HitList found;
  const LayerSpan layers = GetShapeLayers(piece);
  for (int layer = layers.First; layer <= layers.Last; ++layer) {
    const ClearanceShape shape = BuildShape(piece, layer);
    for (PrimitiveHeader* near : QueryIndexWithShape(shape, false, false)) {
      if (near == piece || !IsCopper(near)) continue;
      const Net* const other = GetNetOnBoard(near);
      // A piece with a net is passed over if another net was asked for. One without a net is
      // passed over if it is a pad.
      if (other ? net && other != net : near->Kind == RecordKind::Pad) continue;
      if (PrimitiveTouchesShape(near, shape)) found.push_back(near);
    }
  }
  // The order matters beyond the doubles: Follow uses binary_search on this list.
  std::ranges::sort(found);
  found.erase(std::unique(found.begin(), found.end()), found.end());
  return found;
}

// Which copper of a net is joined, as far as the questions have led. No piece is looked around twice.
class JoinedCopper {
 public:
  explicit JoinedCopper(const Net* net) : net_(net) {}

  bool AreJoined(PrimitiveHeader* a, PrimitiveHeader* b) {
    // Each turn looks around one piece of the smaller part, so a short stub is used up long before
    // the large rest of the net. A part with nothing left to look around can't grow, so two
    // different parts are apart once one of them is whole.
    for (;;) {
      const int partA = PartOf(a), partB = PartOf(b);
      if (partA == partB) return true;
      if (IsWhole(partA) || IsWhole(partB)) return false;
      LookAround(parts_[partA].Size <= parts_[partB].Size ? partA : partB);
    }
  }

  // Whether all that is joined to it is known. Of two that are not joined one is whole.
  bool IsWhole(PrimitiveHeader* piece) { return IsWhole(PartOf(piece)); }

  bool AreKnownApart(PrimitiveHeader* a, PrimitiveHeader* b) {
    const int partA = PartOf(a), partB = PartOf(b);
    // Traces nothing further. False may also mean that both parts are still open, which is no
    // proof that they are joined.
    return partA != partB && (IsWhole(partA) || IsWhole(partB));
  }

 private:
  // Parts form a forest: Parent is the index of another part, or a part's own index at the root.
  // Size and Open hold for roots, which is why callers go through PartOf first.
  struct Part {
    int Parent, Size = 1;
    HitList Open;  // still to be looked around
  };

  int PartOf(PrimitiveHeader* piece) {
    // A piece met for the first time becomes a part of its own, with itself still to be looked
    // around.
    const auto [found, isNew] = places_.try_emplace(piece, static_cast<int>(parts_.size()));
    if (isNew) parts_.push_back({found->second, 1, {piece}});
    // On the way up each part visited is hung on its grandparent, which shortens later walks: 5
    // under 3 under 1 becomes 5 directly under 1.
    int part = found->second;
    while (parts_[part].Parent != part) part = parts_[part].Parent = parts_[parts_[part].Parent].Parent;
    return part;
  }

  bool IsWhole(int part) const { return parts_[part].Open.empty(); }

  void LookAround(int part) {
    // Taken off the list before joining, as Join moves the open lists from part to part.
    PrimitiveHeader* const piece = parts_[part].Open.back();
    parts_[part].Open.pop_back();
    for (PrimitiveHeader* other : FindTouching(piece, net_)) Join(piece, other);
    if (piece->Kind == RecordKind::Pad) JoinPlane(static_cast<Pad*>(piece));
  }

  void Join(PrimitiveHeader* a, PrimitiveHeader* b) {
    // Both calls may append to parts_ and so move its elements. The references below must be taken
    // after them.
    int larger = PartOf(a), smaller = PartOf(b);
    if (larger == smaller) return;
    if (parts_[larger].Size < parts_[smaller].Size) std::swap(larger, smaller);
    Part &to = parts_[larger], &from = parts_[smaller];
    from.Parent = larger;
    to.Size += from.Size;
    // The longer list stays and the shorter is copied. With 40 and 3 open pieces three are copied,
    // whichever part is the larger.
    if (to.Open.size() < from.Open.size()) to.Open.swap(from.Open);
    to.Open.insert(to.Open.end(), from.Open.begin(), from.Open.end());
    from.Open = {};
  }

  void JoinPlane(Pad* pad) {
    const int plane = PlaneLayerOfCode(pad->PlaneConnection);
    if (!plane) return;
    // Filled at the first pad on a plane and not again, since the access below leaves an entry in
    // the map even when its list is empty.
    if (planes_.empty())
      for (NetNode* node = FirstNetNode(net_); node; AdvanceNode(node))
        if (const int other = node->Pad ? PlaneLayerOfCode(node->Pad->PlaneConnection) : 0)
          planes_[{other, FindPlaneRegion(node->Pad->X, node->Pad->Y, other)}].push_back(node->Pad);
    // The list is taken out, so the pads of a region are joined once, by the first of them that is
    // looked around.
    for (Pad* other : std::exchange(planes_[{plane, FindPlaneRegion(pad->X, pad->Y, plane)}], {})) Join(pad, other);
  }

  const Net* const net_;
  std::unordered_map<const PrimitiveHeader*, int> places_;
  std::vector<Part> parts_;
  std::map<std::pair<int, const Polygon*>, std::vector<Pad*>> planes_;  // the pads that each region joins
};

bool IsOnPlane(const PrimitiveHeader* piece) {
  return piece && piece->Kind == RecordKind::Pad && PlaneLayerOfCode(static_cast<const Pad*>(piece)->PlaneConnection);
}

bool HasRoutes(Net* net) {
  // Without connections there is no routed state to keep. Otherwise the cheap signs are tried
  // first, and the walk over the copper comes last.
  if (!net->Connections) return false;
  bool has = IsPlaneLayer(net->PlaneLayer);
  for (const Connection* connection = net->Connections; connection && !has; connection = NextConnection(connection))
    has = IsConnectionRouted(connection);
  if (has) return true;
  ForEachPrimitiveOfNet(net, [&](PrimitiveHeader* p) { has = has || (p->Kind != RecordKind::Pad && IsCopper(p)); });
  return has;
}

// What has become of a net.
struct NetChange {
  HitList Pieces;  // that were changed, and what touched them
  bool Lost = false, Gained = false;
};

template <class Change>
void ForEachConnectionOf(Net* net, bool routed, Change change) {
  for (Connection* connection = net->Connections; connection; AdvanceConnection(connection)) {
    Pad *const a = GetConnectionRealPadA(connection), *const b = GetConnectionRealPadB(connection);
    if (a && b && IsConnectionRouted(connection) == routed) change(connection, a, b);
  }
}

void Open(Connection* connection) {
  ClearConnectionRouted(connection);
  SetConnectionShown(connection, true);
  RedrawRecord(connection);
}

void OpenParted(Net* net, const HitList& pieces, JoinedCopper& copper) {
  PrimitiveHeader* rest = pieces.empty() ? nullptr : pieces[0];  // all parts but that of this one become whole
  // When two pieces are apart, one of their parts is whole. If that is the part of rest, the other
  // piece takes over, so that a single part may stay open at the end.
  for (PrimitiveHeader* piece : pieces)
    if (!copper.AreJoined(rest, piece) && copper.IsWhole(rest)) rest = piece;
  ForEachConnectionOf(net, true, [&](Connection* connection, Pad* a, Pad* b) {
    // Pads not known to be apart keep their routed connection without further tracing.
    if (copper.AreKnownApart(a, b)) Open(connection);
  });
}

void CloseJoined(Net* net, JoinedCopper& copper) {
  ForEachConnectionOf(net, false, [&](Connection* connection, Pad* a, Pad* b) {
    if (!copper.AreJoined(a, b)) return;
    // Undrawn before the state changes, while it still is the open connection that was on the
    // screen.
    UndrawRecord(connection);
    SetConnectionRouted(connection, 0);
  });
}

}  // namespace

RouteContacts::Piece RouteContacts::PieceOf(PrimitiveHeader* copper) {
  return {copper, copper->Kind == RecordKind::Pad ? FindNodeOfPad(static_cast<Pad*>(copper)) : nullptr};
}

// Where the piece is now; null when it left the board or the net.
PrimitiveHeader* RouteContacts::Find(const Piece& piece, const Net* net) {
  // For a pad with a node, the pad that the node has now counts, not the one that was noted.
  PrimitiveHeader* const copper = piece.Node ? piece.Node->Pad : piece.Copper;
  if (!copper || !IsOnBoard(copper) || !IsCopper(copper)) return nullptr;
  const Net* const now = GetNetOnBoard(copper);
  return !now || now == net ? copper : nullptr;
}

void RouteContacts::Add(PrimitiveHeader* changing) {
  if (changing->Kind == RecordKind::Component)
    return ForEachComponentPrimitive(static_cast<Component*>(changing), [this](PrimitiveHeader* own) { Add(own); });
  if (!IsCopper(changing) || !IsOnBoard(changing)) return;
  if (Net* const net = GetNetOnBoard(changing)) return Add(changing, net);
  if (changing->Kind == RecordKind::Pad) return;
  // A track without a net that touches GND and VCC is noted for both.
  std::set<Net*> nets;  // that it may join
  for (const PrimitiveHeader* touching : FindTouching(changing, nullptr))
    if (Net* const net = GetNetOnBoard(touching)) nets.insert(net);
  for (Net* net : nets) Add(changing, net);
}

void RouteContacts::Add(PrimitiveHeader* changing, Net* net) {
  // The answer is kept until Follow, so the net is searched once, however many of its pieces
  // change.
  const auto [known, isNew] = hasRoutes_.try_emplace(net);
  if (isNew) known->second = HasRoutes(net);
  if (!known->second) return;
  Contacts& contacts = before_.emplace_back(PieceOf(changing), net);
  for (PrimitiveHeader* touching : FindTouching(changing, net)) contacts.Touching.push_back(PieceOf(touching));
  if (!IsOnPlane(changing)) return;
  auto* const pad = static_cast<Pad*>(changing);
  // Pads joined by a plane needn't touch. Unless they do, Follow won't find the far pad among what
  // touches, takes it for lost and has the net traced.
  ForEachConnectionOfPad(pad, [&](Connection* connection) {
    Pad *const a = GetConnectionRealPadA(connection), *const b = GetConnectionRealPadB(connection);
    if (ArePadsJoinedByPlane(a, b)) contacts.Touching.push_back(PieceOf(a == pad ? b : a));
  });
}

void RouteContacts::Follow() {
  // The notes are taken out at the start, which leaves the object empty for the next change.
  const std::vector<Contacts> before = std::exchange(before_, {});
  hasRoutes_.clear();
  const ValueScope recording(UndoRecordingOn, true);
  std::map<Net*, NetChange> nets;
  for (const auto& [changed, net, touched] : before) {
    if (Net* const other = GetNetOnBoard(changed.Copper); other && other != net) nets[other].Gained = true;
    if (!IsLinked(net)) continue;
    NetChange& change = nets[net];
    PrimitiveHeader* const now = Find(changed, net);
    const HitList touching = now ? FindTouching(now, net) : HitList();
    if (now) change.Pieces.push_back(now);
    // With 3 pieces noted, 2 of them still touching and 4 touching now, kept is 2: below 3 means
    // something came off, below 4 that something came on.
    std::size_t kept = 0;
    for (const Piece& piece : touched) {
      PrimitiveHeader* const other = Find(piece, net);
      if (other) change.Pieces.push_back(other);
      kept += other && std::ranges::binary_search(touching, other);
    }
    change.Lost |= kept < touched.size();
    change.Gained |= !now || kept < touching.size() || IsOnPlane(now);  // others may have taken its place
  }
  for (auto& [net, change] : nets) {
    if (!change.Lost && !change.Gained) continue;
    // One tracer serves both steps, so what was found while opening isn't traced again for
    // closing.
    JoinedCopper copper(net);
    if (change.Lost) OpenParted(net, change.Pieces, copper);
    if (change.Gained) CloseJoined(net, copper);
  }
}

void OpenTornConnections(Net* net) {
  if (!net) return;
  const ValueScope recording(UndoRecordingOn, true);
  JoinedCopper copper(net);
  // No notes from before are needed, as each routed connection is asked anew. The parts found for
  // one serve the next.
  ForEachConnectionOf(net, true, [&](Connection* connection, Pad* a, Pad* b) {
    if (!copper.AreJoined(a, b)) Open(connection);
  });
}

}  // namespace kdx
