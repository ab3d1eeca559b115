// manual_routing.cpp: routes connections by hand, and tidies what the new way leaves behind.
#include "netlist/commands/manual_routing.h"

#include <cstdlib>
#include <utility>
#include <vector>

#include "boarddb/connection.h"
#include "boarddb/constructors.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/recorders.h"
#include "boarddb/slots.h"
#include "boarddb/track.h"
#include "boarddb/walks.h"
#include "clearance/current_net.h"
#include "clearance/sweeps.h"
#include "common/options.h"
#include "edit/changed_objects.h"
#include "edit/net_choice.h"
#include "edit/picking.h"
#include "edit/place_tracks.h"
#include "edit/track_corner.h"
#include "geometry/distances.h"
#include "netlist/net_editing.h"
#include "netlist/net_parts.h"
#include "netlist/net_topology.h"
#include "netlist/redundant_copper.h"
#include "netlist/split_track.h"
#include "netlist/unrouting.h"
#include "platform/input.h"
#include "view/location.h"
#include "view/point_input.h"

namespace kdx {

namespace {

constexpr bool endA = true, endB = false;

// Puts one end of a connection on a pad of its own at the point.
void MoveEnd(Connection* connection, bool end, const CopperPoint& to) {
  MoveConnectionEndRecorded(to.At.X, to.At.Y, to.Layer, connection, end);
}

// The layer itself, or the copper on its side of the board.
int SignalLayerAt(int layer) {
  // Any layer that is neither a signal layer nor one of these three gives the top layer, so the
  // result can be routed on.
  switch (layer) {
    case BottomOverlayLayer:
    case BottomPasteLayer:
    case BottomSolderLayer: return BottomLayer;
    default: return IsSignalLayer(layer) ? layer : int{TopLayer};
  }
}

// The sizes and the mode for placing along a net, until the way is laid.
struct RouteOptionsScope {
  // The members save the options before this body overwrites them, and put them back when the
  // scope ends. The net is current only while its sizes are read. A finished connection is routed
  // again without dynamic reconnecting.
  RouteOptionsScope(Net* net, bool wasRouted) : reconnect(Options->DynamicReconnect) {
    const CurrentNetScope netBefore;
    SetCurrentNet(net);
    Options->CurrentTrackWidth = NetTrackWidth();
    Options->CurrentViaSize = NetViaSize();
    Options->CurrentViaHole = NetViaHole();
    if (wasRouted) Options->DynamicReconnect = false;
  }
  ValueScope<Length> width{Options->CurrentTrackWidth}, viaSize{Options->CurrentViaSize}, hole{Options->CurrentViaHole};
  ValueScope<bool> reconnect;
};

// One connection, or without one the copper of a net, on its way from the start point to where the user ends.
class ManualRoute {
 public:
  ManualRoute(Net* net, Connection* connection);
  void BeginOn(Track* track);
  void BeginAtNearerEnd();
  void Run();

 private:
  bool PlaceWay();                                                                     // false when nothing was placed
  bool IsRoutedNow() const { return !wasRouted_ && IsConnectionRouted(connection_); }  // by the autorouter
  void TakeTarget(NetNode* reached);
  bool ReachesTarget();  // closes the gap to it
  void Place(RoutedPrimitive* copper);
  void TidyOldCopper();

  Net* const net_;
  Connection* const connection_;
  // Taken before anything is placed; IsRoutedNow needs it to tell a connection finished during
  // this route from one that was finished before.
  const bool wasRouted_;
  std::vector<RoutedPrimitive*> old_;
  CopperPoint start_, end_;
};

// Gathers the old copper before new pieces are placed, so that TidyOldCopper can tell them apart.
// Without a connection, this is the copper of the net that belongs to none.
ManualRoute::ManualRoute(Net* net, Connection* connection)
    : net_(net), connection_(connection), wasRouted_(IsConnectionRouted(connection)) {
  ForEachPrimitiveOfNet(net, [this](PrimitiveHeader* primitive) {
    if (!IsRoutedCopper(primitive)) return;
    auto* const copper = static_cast<RoutedPrimitive*>(primitive);
    if (copper->Connection == connection_) old_.push_back(copper);
  });
}

void ManualRoute::BeginOn(Track* track) {
  start_ = {GetLocationXY(), track->Layer};
  // The track is split so that the new way starts at a joint and the two halves can be judged
  // separately. The new half is old copper as well.
  if (Track* piece = SplitTrackAtPoint(track, start_.At.X, start_.At.Y)) old_.push_back(piece);
  MakeLayerCurrent(track->Layer);
  if (!connection_) return;
  const Pad *const a = GetConnectionPadA(connection_), *const b = GetConnectionPadB(connection_);
  const auto distance = [this](const Pad* pad) { return Distance(pad->X, pad->Y, start_.At.X, start_.At.Y); };
  // The end nearer to the point is moved there, A when both are equally far. If that was B,
  // BeginAtNearerEnd swaps the ends afterwards.
  MoveEnd(connection_, distance(b) < distance(a) ? endB : endA, start_);
}

// Sees to it that the way starts at end A, because the methods after it take B for the target. The
// swap is recorded before it is made.
void ManualRoute::BeginAtNearerEnd() {
  const Pad *from = GetConnectionPadA(connection_), *to = GetConnectionPadB(connection_);
  const auto distance = [](const Pad* pad) { return Distance(pad->X, pad->Y, LastClick.X, LastClick.Y); };
  if (distance(to) < distance(from)) {
    RecordXEndsSwapped(RecordKind::Connection, connection_);
    SwapConnectionNodes(connection_);
    std::swap(from, to);
  }
  // A pad on all layers leaves the current layer as it is; any other pad decides by its own layer.
  MakeLayerCurrent(SignalLayerAt(from->Layer == MultiLayer ? GetCurrentLayer() : from->Layer));
  start_ = {{from->X, from->Y}, from->Layer};
}

void ManualRoute::Run() {
  const UndoRecordingScope recording;
  const RouteOptionsScope options(net_, wasRouted_);
  // The group was opened before the route began, so it is given up when nothing was placed. The
  // connection is drawn again because PlaceWay had undrawn it.
  if (!PlaceWay()) {
    AbandonUndoGroup();
    return RedrawRecord(connection_);
  }
  if (connection_) {
    // ReachesTarget stands first because it may place the last piece, which is wanted for a
    // finished connection, too. If the way stops short, end A moves there and the connection shows
    // what is left to route.
    if (ReachesTarget() || wasRouted_)
      SetConnectionRouted(connection_, 0);
    else
      MoveEnd(connection_, endA, end_);
  }
  if (Options->LoopRemoval && net_) TidyOldCopper();
  RedrawRecord(connection_);
  ChangedArea changed;
  ForEachPrimitiveOfConnection(connection_, [&](RoutedPrimitive* copper) { changed.Add(copper); });
}

// The node that an open end stands for, else the node itself.
NetNode* NodeBehind(NetNode* node) { return IsProxyPad(GetNodePad(node)) ? GetProxyPadNode(node->Pad) : node; }

bool ManualRoute::PlaceWay() {
  SetLocationAndScroll(start_.At.X, start_.At.Y);
  UndrawRecord(connection_);  // where the view is now
  trackPlacement.LegStartX = start_.At.X;
  trackPlacement.LegStartY = start_.At.Y;
  // PlaceTracks may set another node as end B, so the intended one is remembered and put back
  // before TakeTarget compares the two.
  NetNode* const target = GetConnectionNodeB(connection_);
  const bool placed = PlaceTracks(connection_);
  end_ = {{trackPlacement.LegStartX, trackPlacement.LegStartY}, GetCurrentLayer()};
  NetNode* const reached = GetConnectionNodeB(connection_);
  if (IsRoutedNow()) {
    if (reached == target || reached == NodeBehind(target)) return true;
    SetConnectionNodeB(connection_, target);
    TakeTarget(reached);
    return true;
  }
  SetConnectionNodeB(connection_, target);
  if (!placed) return false;
  // The layer may have been changed behind the last piece; new copper stands first.
  bool found = false;
  // The walk cannot be broken off, so `found` makes it ignore everything after the first piece
  // that is no via.
  ForEachPrimitiveOfConnection(connection_, [&](RoutedPrimitive* copper) {
    if (found || copper->Kind == RecordKind::Via) return;
    found = true;
    end_.Layer = copper->Layer;
  });
  MakeLayerCurrent(end_.Layer);
  if (reached != target) TakeTarget(reached);
  return true;
}

bool IsWithinReach(const CopperPoint& end, const Pad* pad) {
  // Measured along each axis, so the reach is a square: with a width of 10, an offset of 10 in
  // both X and Y is near, one of 11 in X alone is not. The 64-bit differences cannot overflow.
  const auto isNear = [](std::int64_t a, std::int64_t b) { return std::abs(a - b) <= Options->CurrentTrackWidth; };
  return pad && isNear(end.At.X, pad->X) && isNear(end.At.Y, pad->Y);
}

// The way was led to another node of the net than it was meant for.
void ManualRoute::TakeTarget(NetNode* reached) {
  NetNode* const target = connection_->NodeB;
  NetNode* const left = NodeBehind(target);
  const Pad* const startPad = GetConnectionRealPadA(connection_);
  // Taken out for the moment, so that `others` shows what is joined without this connection and
  // the search for a parallel one does not find it.
  RemoveConnection(connection_);
  NetParts others(net_);
  Connection* const parallel = FindParallelConnection(net_->Connections, startPad, reached->Pad);
  AddConnection(connection_);
  // Where others lead already, the way is one more, unless it takes the place of a finished one.
  const bool replaces = parallel && IsWithinReach(end_, reached->Pad);
  // When the rest of the net joins both pads already, the connection keeps its intended target and
  // merely counts as not routed.
  if (!replaces && others.Of(startPad) == others.Of(reached->Pad)) return ClearConnectionRouted(connection_);

  // If the target was an open end, the record of its restoring has to come before that of the new
  // node.
  if (left != target) RecordConnectionEndRestored(connection_, target, target->Pad, endB);
  RecordConnectionNodeChange(RecordKind::Connection, connection_, reached, left, endB);
  SetConnectionNodeB(connection_, reached);
  if (parallel) {
    // Without loop removal the copper of the parallel connection is to stay, so it is handed over
    // before that connection is dropped.
    if (!Options->LoopRemoval) MoveConnectionCopper(parallel, connection_);
    DropConnection(parallel);
  }
  // Counted anew, as the connections have changed. Led from A to C instead of B, the way may leave
  // B apart; then a new connection from C to B keeps the net whole.
  NetParts parts(net_);
  if (parts.Of(left->Pad) == parts.Of(reached->Pad)) return;
  RedrawRecord(ConnectNodes(reached, left));
  MakeNetManual(net_);
}

bool ManualRoute::ReachesTarget() {
  if (IsRoutedNow()) return true;
  const Pad* const target = GetConnectionPadB(connection_);
  if (!IsWithinReach(end_, target)) return false;
  Place(NewDefaultTrack(end_.At.X, end_.At.Y, target->X, target->Y));
  // A via is needed only when the pad lies on a single layer other than that of the way and
  // nothing drilled joins the two there already.
  if (target->Layer != MultiLayer && target->Layer != end_.Layer &&
      !IsDrilledAt(target->X, target->Y, end_.Layer, target->Layer, net_))
    Place(NewDefaultVia(target->X, target->Y));
  end_ = {{target->X, target->Y}, target->Layer};
  return true;
}

void ManualRoute::Place(RoutedPrimitive* copper) {
  // The constructors may return null, and then there is nothing to place.
  if (!copper) return;
  SetPrimitiveStatus(copper, 0);
  SetNet(copper, net_);
  SetCopperConnection(copper, connection_);
  FinishPlacing(copper);
}

void ManualRoute::TidyOldCopper() {
  for (std::size_t i = 0; i < old_.size(); ++i) {
    if (old_[i]->Kind != RecordKind::Track || !IsLinked(old_[i])) continue;
    auto* const track = static_cast<Track*>(old_[i]);
    if (track->Layer != end_.Layer && end_.Layer != MultiLayer) continue;
    auto [x, y] = end_.At;
    // Looks for the old track that the new way ends on, within half its width. Splitting it there
    // lets the bypassed part be removed while the rest stays.
    if (PointToSegmentDistance(x, y, track->X1, track->Y1, track->X2, track->Y2) > track->Width / 2) continue;
    // The vector grows inside its own loop, which is left straight afterwards.
    if (Track* piece = SplitTrackAtPoint(track, x, y)) old_.push_back(piece);
    break;
  }
  RemoveRedundantCopper(old_, start_, end_);
}

}  // namespace

void RouteManualCommand() {
  for (PickedLine line; PromptSelectConnection(line);) {
    Track* track = nullptr;
    if (!line.Connection) {
      track = FindTrackAtClick();
      const Pad* const pad = FindAnyPadAtClick();
      // Without a connection the click has to hit routed copper, and a pad at the same point must
      // not belong to another net.
      if (!track || !IsRoutedCopper(track) || (pad && pad->Net != track->Net)) {
        Beep();
        continue;
      }
      line.Connection = IsLinked(track->Connection) ? track->Connection : nullptr;
      line.Net = GetNetOnBoard(track);
    }
    // The route reads both pads without asking again. This comes before the undo group is opened,
    // so a refused pick leaves no step.
    if (line.Connection && (!GetConnectionPadA(line.Connection) || !GetConnectionPadB(line.Connection))) continue;
    BeginUndoGroup("Route Manual");
    ManualRoute route(line.Net, line.Connection);
    // An unfinished connection starts at its nearer end even when a track was clicked; the clicked
    // point counts for a finished one or for copper without a connection.
    if (track && (!line.Connection || IsConnectionRouted(line.Connection))) route.BeginOn(track);
    if (line.Connection) route.BeginAtNearerEnd();
    route.Run();
  }
  SetCurrentNet(nullptr);
}

}  // namespace kdx
