// net_rematch.cpp: matches old nets and connections with new ones by their pads.
#include "netlist/net_rematch.h"

#include <algorithm>
#include <utility>

#include "boarddb/board.h"
#include "boarddb/connection.h"
#include "boarddb/constructors.h"
#include "boarddb/lists.h"
#include "boarddb/lookups.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/polygon.h"
#include "boarddb/recorders.h"
#include "boarddb/walks.h"
#include "clearance/planes.h"
#include "common/options.h"
#include "common/progress.h"
#include "netlist/copper_parting.h"
#include "netlist/net_parts.h"
#include "netlist/net_topology.h"
#include "netlist/plane_connections.h"

namespace kdx {

namespace {

// Carries what the board knows about its nets over to a new netlist. The constructor takes the old
// nets apart and remembers their pads and connections; once the pads bear their new nets, Finish
// picks a successor for each old net by the pads they share and hands over settings, copper,
// connections and routes, in that order. OldNet holds the old records meanwhile, and changed_
// collects the nets whose pins are no longer those of their origin. ForgetNets instead drops all
// nets and leaves the copper without any.
std::vector<Net*> ListNets() {
  std::vector<Net*> nets;
  ForEachNet([&](Net* net) { nets.push_back(net); });
  return nets;
}

// Partly routed connections end at their pads again, and what stood for their open ends leaves the board.
void CloseOpenEnds() {
  ForEachConnection(RestoreConnectionEnds);
  ForEachPad([](Pad* pad) {
    if (IsProxyPad(pad)) RemovePad(pad);
  });
}

// "3 tracks, 1 via"
std::string CountKinds(const std::vector<PrimitiveHeader*>& copper) {
  constexpr std::pair<RecordKind, const char*> kinds[]{
      {RecordKind::Track, "track"}, {RecordKind::Arc, "arc"}, {RecordKind::Via, "via"}, {RecordKind::Pad, "free pad"}};
  std::string text;
  for (const auto& [kind, name] : kinds)
    if (const auto count = std::ranges::count(copper, kind, &PrimitiveHeader::Kind))
      text += (text.empty() ? "" : ", ") + std::to_string(count) + " " + name + (count > 1 ? "s" : "");
  return text;
}

Net* NetOnBoard(const Pad* pad) { return pad ? GetNetOnBoard(pad) : nullptr; }

// Goes by the nodes that the pads have now. Null when one of them has none, so the old connection
// stays without a successor.
Connection* Connect(Pad* a, Pad* b, const Connection& image) {
  NetNode *const nodeA = FindNodeOfPad(a), *const nodeB = FindNodeOfPad(b);
  Connection* const connection = nodeA && nodeB ? NewConnection() : nullptr;
  if (!connection) return nullptr;
  connection->Flags = image.Flags;
  connection->RoutedBy = image.RoutedBy;
  connection->OrderKey = image.OrderKey;
  connection->Density = image.Density;
  SetConnectionNodeA(connection, nodeA);
  SetConnectionNodeB(connection, nodeB);
  AddConnection(connection);
  return connection;
}

}  // namespace

NetRematch::NetRematch() {
  CloseOpenEnds();
  for (Net* net : ListNets()) {
    OldNet old;
    old.Record = net;
    old.Start = GetNodePad(GetNetStartNode(net));
    old.End = GetNodePad(GetNetEndNode(net));
    // Takes the first one until the list is empty, as each removal makes the next one first.
    while (Connection* connection = net->Connections) {
      Pad *const a = GetConnectionPadA(connection), *const b = GetConnectionPadB(connection);
      // Marked when no copper belongs to it and a plane joins its pads. TakeConnections compares
      // this with the new state.
      old.Connections.push_back({connection, a, b, !connection->Copper.First && ArePadsJoinedByPlane(a, b)});
      RemoveConnection(connection);
      // The nodes are taken apart below, so the old connection must not point at them any longer.
      // Its copper stays with it.
      SetConnectionNodeA(connection, nullptr);
      SetConnectionNodeB(connection, nullptr);
    }
    while (NetNode* node = net->Nodes) {
      if (node->Pad) old.Pads.push_back(node->Pad);
      UnlinkNode(node);
      SetNodePad(node, nullptr);
      SetNodeComponent(node, nullptr);
    }
    nets_.push_back(std::move(old));
  }
  // The list is emptied but the old records live on in nets_, as the copper still names them.
  ClearNetList();
}

RematchedCopper NetRematch::Finish(const std::unordered_set<const Component*>& exchanged) {
  // Three rounds over the nets and one step for JoinNewNets: 10 nets make 31 steps.
  const ProgressPhase phase("Matching new netlist to old", 3 * int(nets_.size()) + 1);
  for (OldNet& old : nets_) FindSuccessor(old);
  // Waits until all old nets have chosen, since a later one may still become the origin of the
  // same new net.
  for (const auto& [net, origin] : origins_) TakeSettings(net, *origin.From);
  std::vector<PartedCopper> parted;  // of all nets, before any copper has lost its own and would join others
  for (const OldNet& old : nets_) {
    StepProgress();
    parted.push_back(Part(old, exchanged));
  }
  for (std::size_t n = 0; n < nets_.size(); ++n) HandOnPrimitives(nets_[n], parted[n]);
  // Before the connections, because it fills changed_, by which TakeConnections and JoinNewNets
  // decide what to keep.
  ChangePins();
  for (OldNet& old : nets_) {
    StepProgress();
    TakeConnections(old);
  }
  JoinNewNets();
  StepProgress();
  for (OldNet& old : nets_) {
    StepProgress();
    HandOnConnectedCopper(old);
  }
  copper_.Pieces = int(needless_.size());
  // Last of all, since HandOnConnectedCopper still walks over these pieces.
  for (PrimitiveHeader* piece : needless_) FreeRecord(piece);
  return std::move(copper_);
}

void NetRematch::FindSuccessor(OldNet& old) {
  std::unordered_map<Net*, int> weights;  // among equals the name decides
  for (const Pad* pad : old.Pads) {
    Net* const net = GetNetOnBoard(pad);
    // Two for each pad, and one more for the same name. With 3 pads each, a net of the same name
    // has 7 against 6 and wins; 4 pads elsewhere make 8 and beat it.
    if (net) weights.try_emplace(net, net->Name == old.Record->Name).first->second += 2;
  }
  // Goes through the pads and not the weights, so that among equals the net of the earliest pad
  // wins, whatever the order in the hash map.
  for (const Pad* pad : old.Pads) {
    Net* const net = GetNetOnBoard(pad);
    if (net && (!old.Successor || weights[net] > weights[old.Successor])) old.Successor = net;
  }
  if (!old.Successor) return;
  Origin& origin = origins_[old.Successor];
  // When several old nets end up in one, that with the greatest weight is its origin, and of equal
  // ones the first. The others give it copper but no settings.
  if (weights[old.Successor] > origin.Weight) origin = {&old, weights[old.Successor]};
}

void NetRematch::TakeSettings(Net* net, const OldNet& old) {
  const Net& from = *old.Record;
  Net& to = *net;
  // Most settings give way to what the new net brings and are filled in just where it has the
  // default.
  if (to.Topology == ShortestTopology) to.Topology = from.Topology;
  if (to.Priority == Net().Priority) to.Priority = from.Priority;
  const auto take = [&](NetNode*& node, const Pad* pad) {
    // A start or end pad counts just while it is on this net.
    if (NetOnBoard(pad) == &to) node = FindNodeOfPad(pad);
  };
  take(to.StartNode, old.Start);
  take(to.EndNode, old.End);
  if (to.Class == 0) to.Class = from.Class;
  if (to.TrackWidth == 0) to.TrackWidth = from.TrackWidth;
  if (to.ViaSize == 0) to.ViaSize = from.ViaSize;
  const bool isOnPlane = from.PlaneLayer != MultiLayer && from.PlaneStyle != 0;  // with its pads
  // An old plane with a style replaces that of the new net, as its pads are still tied to it.
  // Without one, the new net keeps any plane it has.
  if (isOnPlane || to.PlaneLayer == MultiLayer) {
    to.PlaneLayer = from.PlaneLayer;
    to.PlaneStyle = from.PlaneStyle;
  }
  to.Colour = from.Colour;
  to.Number = from.Number;  // by which the settings of pours know it
}

PartedCopper NetRematch::Part(const OldNet& old, const std::unordered_set<const Component*>& exchanged) {
  const auto staysWhole = [&](const Pad* pad) {
    return pad->Owner && IsLinked(pad) && old.Successor && NetOnBoard(pad) == old.Successor;
  };
  // Nothing to part when no component was exchanged and all pads went to the successor together.
  // The empty result lets all copper follow it.
  if (exchanged.empty() && std::ranges::all_of(old.Pads, staysWhole)) return {};
  return PartCopper(old.Record, old.Pads, old.Successor, exchanged);
}

void NetRematch::HandOnPrimitives(const OldNet& old, const PartedCopper& parted) {
  std::vector<PrimitiveHeader*> primitives;
  ForEachPrimitiveOfNet(old.Record, [&](PrimitiveHeader* primitive) { primitives.push_back(primitive); });
  for (PrimitiveHeader* primitive : primitives) {
    Polygon* const pour = PolygonOf(primitive);
    // Pieces of a pour are looked up by the pour, so that they get one net together.
    const auto own = parted.Nets.find(pour ? pour : primitive);
    const bool isPin = primitive->Kind == RecordKind::Pad && primitive->Owner;
    // A pin that still bears the old net was given no new one, so it ends without a net. Other
    // copper takes the net found for it, or else the successor, which may be none.
    SetNet(primitive, isPin ? nullptr : own == parted.Nets.end() ? old.Successor : own->second);
  }
  for (const Pad* pad : parted.Joined) copper_.Joined.push_back(FormatPinName(pad) + " (" + old.Record->Name + ")");
  // When the option is off, needless copper stays on the board and is not reported.
  if (!Options->NetlistLoadDeleteInvalidPrimitives || parted.Needless.empty()) return;
  needless_.insert(parted.Needless.begin(), parted.Needless.end());
  copper_.Deleted.push_back(old.Record->Name + ": " + CountKinds(parted.Needless));
}

// Pads that came from another net, or from none, leave its plane and join that of their net.
void NetRematch::ChangePins() {
  std::unordered_set<const Pad*> known;
  for (const OldNet& old : nets_)
    for (Pad* pad : old.Pads) {
      known.insert(pad);
      ChangePin(pad, &old);
    }
  ForEachNet([&](Net* net) {
    for (NetNode* node = net->Nodes; node; AdvanceNode(node))
      if (!known.count(node->Pad)) ChangePin(node->Pad, nullptr);
  });
}

void NetRematch::ChangePin(Pad* pad, const OldNet* old) {
  Net* const net = GetNetOnBoard(pad);
  const auto origin = origins_.find(net);
  // The net of the pad descends from the very net it was on, so its plane connection holds. In any
  // other case both the net it came to and the successor of the one it left count as changed.
  if (old && origin != origins_.end() && origin->second.From == old) return;
  changed_.insert(net);
  if (old) changed_.insert(old->Successor);
  FollowPlaneOfNet(pad, old ? old->Record : nullptr);
}

// All of a net that has its pins still, and of MANUAL nets, which were chosen by hand; else those with routes.
void NetRematch::TakeConnections(OldNet& old) {
  for (OldConnection& connection : old.Connections) {
    Net* const net = NetOnBoard(connection.A);
    // A connection whose pads are now on two nets, or on none, is not taken over.
    if (!net || net != NetOnBoard(connection.B)) continue;
    const Connection& known = *connection.Record;
    // Without copper it depends on the plane: if its pads were joined by one and no longer are, or
    // the reverse, it is left to JoinNewNets.
    if (!known.Copper.First && connection.ByPlane != ArePadsJoinedByPlane(connection.A, connection.B)) continue;
    const bool sameNet = !changed_.count(net) && net->Topology == old.Record->Topology;
    if (sameNet || net->Topology == ManualTopology || IsConnectionRouted(&known) || known.Copper.First)
      connection.Successor = Connect(connection.A, connection.B, known);
  }
}

void NetRematch::JoinNewNets() {
  for (Net* net : ListNets()) {
    const bool isManual = net->Topology == ManualTopology;
    // A MANUAL net with unchanged pins keeps even its gaps.
    if (isManual && !changed_.count(net)) continue;
    // Connections that were taken over stay, and just the parts still apart are joined. A net that
    // got none is ordered from scratch.
    if (isManual || net->Connections)
      JoinNetParts(net);
    else
      OrderNetConnections(net);
  }
}

void NetRematch::HandOnConnectedCopper(const OldNet& old) {
  for (const OldConnection& connection : old.Connections) {
    // Collected first, because SetCopperConnection moves pieces out of the list being walked.
    std::vector<RoutedPrimitive*> copper;
    ForEachPrimitiveOfConnection(connection.Record, [&](RoutedPrimitive* piece) { copper.push_back(piece); });
    for (RoutedPrimitive* piece : copper) {
      // Copper keeps to a connection of its own net. Pieces that were parted onto another net, or
      // whose connection has no successor, become free.
      const bool isSameNet = connection.Successor && GetConnectionNet(connection.Successor) == piece->Net;
      SetCopperConnection(piece, isSameNet ? connection.Successor : nullptr);
    }
  }
}

void ForgetNets() {
  CloseOpenEnds();
  for (Net* net : ListNets()) {
    std::vector<PrimitiveHeader*> primitives;
    ForEachPrimitiveOfNet(net, [&](PrimitiveHeader* primitive) { primitives.push_back(primitive); });
    // The copper lets go of its connections and then of its net before FreeNet, or it would point
    // at freed records.
    for (Connection* connection = net->Connections; connection; AdvanceConnection(connection))
      ForEachPrimitiveOfConnection(connection, [](RoutedPrimitive* copper) { SetCopperConnection(copper, nullptr); });
    for (PrimitiveHeader* primitive : primitives) {
      SetNet(primitive, nullptr);
      if (primitive->Kind == RecordKind::Pad) SetPadPlaneConnection(static_cast<Pad*>(primitive), 0);
    }
    FreeNet(net);
  }
}

}  // namespace kdx
