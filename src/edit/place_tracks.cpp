// place_tracks.cpp: laying tracks by hand, with a rubber band that follows the cursor.
#include "edit/place_tracks.h"

#include <cmath>
#include <cstdlib>

#include "boarddb/arc.h"
#include "boarddb/backtrack.h"
#include "boarddb/connection.h"
#include "boarddb/constructors.h"
#include "boarddb/extents.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/recorders.h"
#include "boarddb/slots.h"
#include "boarddb/track.h"
#include "boarddb/via.h"
#include "boarddb/view_lengths.h"
#include "boarddb/walks.h"
#include "clearance/current_net.h"
#include "common/progress.h"
#include "common/status_line.h"
#include "edit/changed_objects.h"
#include "edit/follow_cursor.h"
#include "edit/net_choice.h"
#include "edit/picking.h"
#include "edit/prompts.h"
#include "edit/setting_popups.h"
#include "edit/track_corner.h"
#include "geometry/distances.h"
#include "netlist/clearance_check.h"
#include "platform/input.h"
#include "view/draw_state.h"
#include "view/location.h"
#include "view/point_input.h"
#include "view/rubber_bands.h"
#include "view/shapes.h"

namespace kdx {

// Lays a chain of copper one segment at a time. A rubber band shows the coming segment while the
// cursor moves; Enter turns the part up to the corner into a track or arc, and the next segment
// starts there. PlacingRun keeps what belongs to one chain, while the leg start, the corner and
// the drawn values are shared through trackPlacement, whose leg start must be set before
// PlaceTracks is called. Placed objects go on a backtrack list, from which Backspace takes the
// newest. A chain for a connection ends by itself when a straight segment reaches the target.
std::function<void(Connection*)> RouteRestOfConnection;

namespace {

// The target of a free chain. TrackCursor keeps the cursor at or above the margin, so the test for
// having arrived in CommitSegment does not end such a chain.
constexpr Length nowhere = -maxCoordinate;

// The band's draw function takes no arguments, so it finds the connection here. The constructor of
// PlacingRun sets it and the destructor clears it, which allows one run at a time.
Connection* placingConnection = nullptr;  // null for free tracks

// Draws from the Drawn values, which change only through TakeDrawnValues. The leg start has no
// such copy and is read live, so while the band exists it may be changed only inside band.Around.
void DrawTrackRubberBand() {
  const TrackPlacementState& s = trackPlacement;
  SetDrawMode(HighlightMode);
  if (const Pad* const far = GetConnectionPadB(placingConnection)) {
    SelectLayerColour(ConnectionLayer);
    DrawTrackLine(s.DrawnCursorX, s.DrawnCursorY, far->X, far->Y, 1);
  }
  SelectLayerColour(s.DrawnLayer);
  const auto leg = [&](Length x1, Length y1, Length x2, Length y2) { DrawTrackOutline(x1, y1, x2, y2, s.DrawnWidth); };
  if (s.DrawnArc.Radius > 0)
    DrawWideArc(s.DrawnArc.CentreX, s.DrawnArc.CentreY, s.DrawnArc.StartAngle, s.DrawnArc.EndAngle, s.DrawnArc.Radius,
                s.DrawnWidth);
  else
    leg(s.LegStartX, s.LegStartY, s.DrawnCornerX, s.DrawnCornerY);
  // This second leg is a preview: Enter places only what lies before the corner.
  if (s.DrawnCornerX != s.DrawnCursorX || s.DrawnCornerY != s.DrawnCursorY)
    leg(s.DrawnCornerX, s.DrawnCornerY, s.DrawnCursorX, s.DrawnCursorY);
}

// Run adds this figure and StepBack subtracts it, so both must round alike or the total would
// drift. A leg of 10 by 10 is 14.14 long and counts as 14 both ways.
Length RoundedDistance(Length x1, Length y1, Length x2, Length y2) {
  return ToLength(std::nearbyint(Distance(x1, y1, x2, y2)));
}

std::int64_t DistanceFromLocation(const Pad* pad) {
  return ManhattanDistance(pad->X, pad->Y, GetLocationX(), GetLocationY());
}

// One chain of tracks.
class PlacingRun {
 public:
  explicit PlacingRun(Connection* connection);
  ~PlacingRun();
  bool Run();

 private:
  int TrackSegment();  // lets the user draw the next segment; Enter or Escape
  void HandleKey(int key, RubberBand& band);
  void ShowLength();
  void RetargetConnection();
  void StepBack();
  bool AddViaAtLegStart();  // whether it did; not where a drill joins the layers
  void AddPadAtLegStart();
  bool LetRouterFinish(RubberBand& band);  // whether it did
  static void Finish(PrimitiveHeader* placed) {
    FinishPlacing(placed);
    CheckClearance(placed);  // the step goes on
  }
  RoutedPrimitive* AddTrackToCorner();
  RoutedPrimitive* AddArcToCorner();
  bool CommitSegment();  // false ends the run

  Connection* const connection_;
  const bool shown_;              // the connection: the band has a line of its own in place of its line
  // RetargetConnection may come back to this node even when its pad has ProxyShape, which rules
  // out other nodes.
  NetNode* const initialTarget_;  // the connection's far end when the run began
  // CommitSegment ends the run near this point; RetargetConnection moves it along with the
  // connection's far end.
  Length targetX_ = nowhere, targetY_ = nowhere;
  int previousLayer_ = -1;  // that of the copper at the leg start; -1 where no via can be needed
  Length segmentLength_ = 0;
  std::int64_t totalLength_ = 0;
  BacktrackEntry* backtrack_ = nullptr;
  // Set by a track, an arc or the router's success; a via or pad alone does not count.
  bool placed_ = false;
};

// IsConnectionShown and the far node are read in the initialiser list, before HideConnection and
// any retargeting change them. A connection must have both its pads, as they are used without a
// test.
PlacingRun::PlacingRun(Connection* c)
    : connection_(c), shown_(IsConnectionShown(c)), initialTarget_(GetConnectionNodeB(c)) {
  placingConnection = connection_;
  HideConnection(connection_);
  SetCurrentConnection(connection_);
  if (!connection_) {
    SetCurrentNet(GetNetUnderCursor(true));
    return;
  }
  const Pad *const from = GetConnectionPadA(connection_), *const to = GetConnectionPadB(connection_);
  targetX_ = to->X;
  targetY_ = to->Y;
  // A pad on MultiLayer leaves -1: it meets copper on whichever layer the first segment takes, so
  // no via is needed there.
  if (from->Layer != MultiLayer) previousLayer_ = from->Layer;
}

// Runs on every way out of the chain. A connection that was hidden before the run stays hidden.
PlacingRun::~PlacingRun() {
  if (shown_) ShowConnection(connection_);
  SetCurrentConnection(nullptr);
  placingConnection = nullptr;
  FreeBacktrack(backtrack_);
}

// The length is added only once CommitSegment has returned true. The segment that reaches the
// target is left out, but by then no further length is shown.
bool PlacingRun::Run() {
  while (TrackSegment() == KeyEnter && CommitSegment() && !OperationAborted) totalLength_ += segmentLength_;
  return placed_;
}

// The drawn values are taken before the band is made, since its draw function reads them. The band
// ends with this method, so CommitSegment adds its copper with no band on the screen.
int PlacingRun::TrackSegment() {
  trackPlacement.CornerX = GetLocationX();
  trackPlacement.CornerY = GetLocationY();
  trackPlacement.Arc = {};
  TakeDrawnValues();
  RubberBand band(DrawTrackRubberBand);
  for (;;) {
    ShowLength();
    // Half the width keeps the copper, not just its centre line, within the board: a width of 20
    // gives 10. It is worked out on each turn because Tab may change the width.
    const Length margin = ToLength(std::nearbyint(Options->CurrentTrackWidth / 2.0));
    const int key = TrackCursor(margin, margin, maxCoordinate - margin, maxCoordinate - margin);
    if (IsEnterOrEscape(key)) {
      // A click where the view is being scrolled comes without a step before it.
      if (GetLocationXY() != WorldPoint{trackPlacement.DrawnCursorX, trackPlacement.DrawnCursorY}) {
        // Key 0 matches no command, so this only brings the target, corner and length up to the
        // place of the click.
        HandleKey(0, band);
        ShowLength();
      }
      ClearStatusMessage();
      return key;
    }
    // Escape makes Run stop without committing the segment in hand, which the router has replaced.
    // Where the router did not finish, the key goes on to HandleKey and drawing continues.
    if (key == 'C' && LetRouterFinish(band)) {
      ClearStatusMessage();
      return KeyEscape;
    }
    HandleKey(key, band);
  }
}

void PlacingRun::HandleKey(int key, RubberBand& band) {
  if (key == KeyTab) TrackWidthPopupCommand();
  band.Around([&] {
    // Steps through 1 to ArcCorner and round again: at ArcCorner the remainder is 0, which gives
    // 1.
    if (key == KeySpace) Options->CornerMode = Options->CornerMode % ArcCorner + 1;
    if (key == KeyBackspace) StepBack();
    if (key == 'V' && !AddViaAtLegStart()) Beep();
    if (key == 'P') AddPadAtLegStart();
    if (connection_ && Options->DynamicReconnect) RetargetConnection();
    // Comes last, after the keys that may change the corner mode, the leg start or the cursor's
    // place.
    ComputeTrackCorner();
    TakeDrawnValues();
  });
}

// Measures up to the corner, as that is what Enter places. With 300 laid and 120 to the corner it
// shows 120 and, in brackets, 420.
void PlacingRun::ShowLength() {
  const TrackPlacementState& s = trackPlacement;
  segmentLength_ = RoundedDistance(s.LegStartX, s.LegStartY, s.CornerX, s.CornerY);
  SetStatusMessage(NetNameOrNoNet(GetCurrentNet()) + ", Place Track Length : " + FormatViewLength(segmentLength_) +
                   " (" + FormatViewLength(ToLength(totalLength_ + segmentLength_)) + ")");
}

// The far end moves to the node of the net that is nearest to the cursor.
void PlacingRun::RetargetConnection() {
  NetNode* best = GetConnectionNodeB(connection_);
  if (!best || !GetNodePad(best)) return;
  std::int64_t bestDistance = DistanceFromLocation(GetNodePad(best));
  const Pad* start = GetConnectionRealPadA(connection_);
  const auto consider = [&](NetNode* node) {
    const Pad* pad = GetNodePad(node);
    // Skips nodes at the pad where the connection starts, or it could end where it began. Among
    // the rest a node must be strictly nearer to win, so a tie keeps the present far end.
    if (!pad || GetNodeRealPad(node) == start || (pad->TopShape == ProxyShape && node != initialTarget_)) return;
    const std::int64_t distance = DistanceFromLocation(pad);
    if (distance >= bestDistance) return;
    best = node;
    bestDistance = distance;
  };
  ForEachNodeInList(consider, FirstNetNode(GetConnectionNet(connection_)));
  targetX_ = GetNodePad(best)->X;
  targetY_ = GetNodePad(best)->Y;
  SetConnectionNodeB(connection_, best);
}

// Takes the last placed object back; the cursor goes to where the segment started.
void PlacingRun::StepBack() {
  TrackPlacementState& s = trackPlacement;
  // Kept because PopBacktrack puts the previous start into s; the distance between the two is the
  // length to take off, 0 for a via or pad.
  const Length x = s.LegStartX, y = s.LegStartY;
  auto* const taken = backtrack_ ? static_cast<PrimitiveHeader*>(backtrack_->Primitive) : nullptr;
  SetLocationAndScroll(x, y);
  PopBacktrack(backtrack_, s.LegStartX, s.LegStartY, previousLayer_);
  totalLength_ -= RoundedDistance(s.LegStartX, s.LegStartY, x, y);
  if (taken) CheckClearance(taken);
}

// Serves both key V and the automatic via. Without a known layer before, the current one stands
// for both ends of the drill test.
bool PlacingRun::AddViaAtLegStart() {
  const TrackPlacementState& s = trackPlacement;
  const int layer = GetCurrentLayer(), before = previousLayer_ == -1 ? layer : previousLayer_;
  if (IsDrilledAt(s.LegStartX, s.LegStartY, before, layer, GetCurrentNet())) return false;
  Via* via = NewDefaultVia(s.LegStartX, s.LegStartY);
  if (!via) return false;
  // The entry holds the layer from before the via, so that taking the via back restores it.
  PushBacktrack(backtrack_, BacktrackVia, s.LegStartX, s.LegStartY, previousLayer_, via);
  SetPrimitiveStatus(via, 0);
  SetNet(via, GetCurrentNet());
  SetViaConnection(via, connection_);
  if (Options->BlindVias) SetViaLayerPair(via, previousLayer_, layer);
  Finish(via);
  return true;
}

void PlacingRun::AddPadAtLegStart() {
  const TrackPlacementState& s = trackPlacement;
  if (MeetsHole(s.LegStartX, s.LegStartY, Options->CurrentViaHole)) return Beep();
  Pad* pad = NewDefaultPad(s.LegStartX, s.LegStartY);
  if (!pad) return;
  PushBacktrack(backtrack_, BacktrackPad, s.LegStartX, s.LegStartY, previousLayer_, pad);
  SetPrimitiveStatus(pad, 0);
  SetNet(pad, GetCurrentNet());
  if (const int code = ReliefCodeOfPlane(GetNetPlaneLayer(GetCurrentNet()))) SetPadPlaneConnection(pad, code);
  Finish(pad);
}

// Moves the connection's start to the leg start, so that the router has only the rest to do. If it
// fails, the connection is hidden again and the band goes on.
bool PlacingRun::LetRouterFinish(RubberBand& band) {
  if (!connection_ || IsConnectionRouted(connection_) || !RouteRestOfConnection) return false;
  band.Around([&] {
    const CurrentNetScope net;
    TrackPlacementState& s = trackPlacement;
    const int layer = previousLayer_ == -1 ? int{MultiLayer} : previousLayer_;
    MoveConnectionEndRecorded(s.LegStartX, s.LegStartY, layer, connection_, true);
    if (shown_) ShowConnection(connection_);  // as Undo is to find it
    RouteRestOfConnection(connection_);
    if (!IsConnectionRouted(connection_)) {
      UndrawRecord(connection_);
      return HideConnection(connection_);
    }
    placed_ = true;
    s.LegStartX = targetX_;
    s.LegStartY = targetY_;
  });
  return IsConnectionRouted(connection_);
}

RoutedPrimitive* PlacingRun::AddTrackToCorner() {
  const TrackPlacementState& s = trackPlacement;
  Track* track = NewDefaultTrack(s.LegStartX, s.LegStartY, s.CornerX, s.CornerY);
  if (!track) return nullptr;
  SetPrimitiveStatus(track, 0);
  // Set before Finish, so that the clearance check sees the track as part of its net.
  SetNet(track, GetCurrentNet());
  SetTrackConnection(track, connection_);
  MarkTrackUserPlaced(track);
  Finish(track);
  return track;
}

RoutedPrimitive* PlacingRun::AddArcToCorner() {
  Arc* arc = NewArcAndAdd(MakeCornerArc(Options->CurrentTrackWidth));
  if (!arc) return nullptr;
  SetPrimitiveStatus(arc, 0);
  SetNet(arc, GetCurrentNet());
  SetArcConnection(arc, connection_);
  Finish(arc);
  return arc;
}

// True also when nothing was placed, which lets the user go on drawing; false when the target is
// reached or no copper could be made.
bool PlacingRun::CommitSegment() {
  TrackPlacementState& s = trackPlacement;
  if (s.CornerX == s.LegStartX && s.CornerY == s.LegStartY) return true;
  if (connection_ && !IsSignalLayer(GetCurrentLayer())) {  // that would join nothing
    Beep();
    segmentLength_ = 0;
    return true;
  }

  const Length width = Options->CurrentTrackWidth;
  const bool isArc = s.Arc.Radius > 0;
  // Both axes must be closer than one track width: with width 10 and a target at 100, 100, a
  // corner at 109, 95 has arrived and one at 110, 100 has not. An arc does not end the chain.
  const bool reached = !isArc && std::abs(std::int64_t{s.CornerX} - targetX_) < width &&
                       std::abs(std::int64_t{s.CornerY} - targetY_) < width;
  RoutedPrimitive* copper = isArc ? AddArcToCorner() : AddTrackToCorner();
  if (!copper) return false;
  placed_ = true;

  const int layer = GetCurrentLayer();
  int layerBefore = previousLayer_;
  const bool changesLayer = previousLayer_ != -1 && layer != previousLayer_ && IsSignalLayer(layer);
  // The via goes to the leg start, so this must come before the start moves on. Its backtrack
  // entry is also pushed before that of the segment, so Backspace takes the segment first and the
  // via next.
  if (Options->AutoVia && changesLayer && AddViaAtLegStart())
    layerBefore = layer;  // the via stays when this segment is taken back
  // After a change from layer 1 to 2 with a via, the via's entry holds 1 and this one holds 2.
  // Without the via this one holds 1.
  PushBacktrack(backtrack_, isArc ? BacktrackArc : BacktrackTrack, s.LegStartX, s.LegStartY, layerBefore, copper);
  previousLayer_ = IsSignalLayer(layer) ? layer : -1;
  s.LegStartX = s.CornerX;
  s.LegStartY = s.CornerY;
  return !reached;
}

}  // namespace

bool PlaceTracks(Connection* connection) { return PlacingRun(connection).Run(); }

// Each chain is an undo group of its own. Escape while drawing leads back to the prompt, and
// Escape there ends the command.
void PlaceTracksCommand() {
  while (!OperationAborted && PromptTrackStart()) {
    trackPlacement.LegStartX = GetLocationX();
    trackPlacement.LegStartY = GetLocationY();
    BeginUndoGroup("Place Tracks");
    PlaceTracks(nullptr);
  }
}

}  // namespace kdx
