// router_copper.cpp: the tests that every new piece of copper must pass, and the pieces that all passes are made of.
#include "router/router_copper.h"

#include <algorithm>

#include "boarddb/arc.h"
#include "boarddb/board.h"
#include "boarddb/constructors.h"
#include "boarddb/lists.h"
#include "boarddb/pad.h"
#include "boarddb/recorders.h"
#include "boarddb/settings.h"
#include "boarddb/slots.h"
#include "boarddb/templates.h"
#include "boarddb/track.h"
#include "boarddb/via.h"
#include "clearance/clearance_search.h"
#include "clearance/current_net.h"
#include "common/progress.h"
#include "geometry/distances.h"
#include "netlist/net_utilities.h"
#include "router/route_run.h"

namespace kdx {

// Tests whether new copper keeps its clearances, and lays, moves and removes the pieces. Widths,
// via sizes and the net come from the current net and connection, which must be set before a test
// or an addition. The functions that add copper do not test the place themselves, so the caller
// asks first. Additions and removals keep the copper counts in routeRun in step, and go to undo
// only while UndoRecordingOn is set.
ClearanceShape TrackTestShape(Length x1, Length y1, Length x2, Length y2, int layer) {
  // One unit less than the clearance, but not below 0: a clearance of 10 adds 9 to half the width,
  // and one of 0 adds nothing.
  const Real radius = NetTrackWidth() / 2 + std::max(GetDesignRuleSettings().TrackClearance - 1, 0);
  return CapsuleShape(x1, y1, x2, y2, radius, layer);
}

namespace {

// Unlike the track shape, this adds the clearance in full.
ClearanceShape SiteShape(Length x, Length y, int layer, Length clearance) {
  return CircleShape(x, y, Real(NetViaSize() / 2) + clearance, layer);
}

}  // namespace

ClearanceShape ViaTestShape(Length x, Length y, int layer) {
  return SiteShape(x, y, layer, GetDesignRuleSettings().ViaClearance);
}

namespace {

ClearanceShape extraObstacle;

// After an abort nothing is clear, so a search finds no further way and comes to its end.
// HitPrimitive is set only for a record on the board, not after an abort or a hit on the extra
// obstacle.
bool IsClear(const ClearanceShape& shape, bool singleLayerPadsCollide = false) {
  if (OperationAborted || ShapesOverlap(shape, extraObstacle)) return false;
  PrimitiveHeader* const obstacle = FindClearanceViolation(
      shape, {.Net = GetCurrentNet(), .ExemptOnlyWithNet = true, .SingleLayerPadsCollide = singleLayerPadsCollide});
  if (obstacle) HitPrimitive = obstacle;
  return !obstacle;
}

}  // namespace

// A test that passes does not clear it: it tells of the last hit, not of the last test.
PrimitiveHeader* HitPrimitive = nullptr;

// There is one such obstacle at a time; a second call replaces the first.
void SetExtraObstacleCircle(Length x, Length y, Length radius) {
  extraObstacle = CircleShape(x, y, radius, MultiLayer);
}
void ClearExtraObstacle() { extraObstacle = {}; }

// Kinds without a hole give an empty circle, which MeetsOtherHole skips like a pad whose hole size
// is 0.
Circle GetHole(const PrimitiveHeader* primitive) {
  if (primitive->Kind == RecordKind::Via) {
    const Via* via = static_cast<const Via*>(primitive);
    return {Real(via->X), Real(via->Y), via->HoleSize * 0.5};
  }
  if (primitive->Kind != RecordKind::Pad) return {};
  const Pad* pad = static_cast<const Pad*>(primitive);
  return {Real(pad->X), Real(pad->Y), pad->HoleSize * 0.5};
}

bool AreViasAllowed() { return GetRouterSettings().ViaType != 2; }

bool MayChangeLayers() {
  int layers = 0;
  for (int layer = TopLayer; layer <= BottomLayer; ++layer) layers += IsRoutingLayer(layer);
  return layers > 1 && AreViasAllowed();
}

// The order of the layers does not matter. With blind and buried vias on, 3 and 4 give the span 3
// to 4, but 4 and 5 belong to different pairs and need a via through the whole board, as do 1 and
// 4. The pairs must match those of FillLayerPartners.
ViaSpan GetViaSpan(int layerA, int layerB) {
  if (!GetRouterSettings().BlindBuriedVias) return {MultiLayer, MultiLayer};
  const int first = std::min(layerA, layerB), last = std::max(layerA, layerB);
  if (first == last || (last - first == 1 && first % 2 == 1)) return {first, last};
  return {MultiLayer, MultiLayer};
}

// Holes must keep their distance whatever their net, so none is compared here. With radii of 14
// and 16 and a distance of 10, centres 35 apart collide and centres 45 apart do not.
bool MeetsOtherHole(Length x, Length y) {
  const Real own = NetViaHole() * 0.5;
  for (const PrimitiveHeader* near : QueryIndexWithShape(CircleShape(x, y, own, MultiLayer), false, holeDistance)) {
    const Circle hole = GetHole(near);
    // A hole at the very same place is no conflict. The index only finds what is near, so the
    // circles are then compared exactly.
    if (hole.Radius > 0 && !IsSamePlace({ToLength(hole.X), ToLength(hole.Y)}, {x, y}) &&
        CirclesOverlap(x, y, hole.X, hole.Y, own, hole.Radius + holeDistance))
      return true;
  }
  return false;
}

bool IsTrackSegmentClear(Length x1, Length y1, Length x2, Length y2, int layer) {
  // Waiting messages get their turn before the test, which looks at OperationAborted.
  PumpMessages();
  return IsClear(TrackTestShape(x1, y1, x2, y2, layer));
}

namespace {

// A span from MultiLayer to MultiLayer is one test on that layer; a blind or buried one is tested
// on each of its layers. The holes come last, and a conflict there leaves HitPrimitive untouched.
bool IsSiteClear(Length x, Length y, ViaSpan span, Length clearance) {
  PumpMessages();
  for (int layer = span.First; layer <= span.Last; ++layer)
    if (!IsClear(SiteShape(x, y, layer, clearance), true)) return false;
  return !MeetsOtherHole(x, y);
}

}  // namespace

bool IsViaSiteClear(Length x, Length y, int layerA, int layerB) {
  return IsSiteClear(x, y, GetViaSpan(layerA, layerB), GetDesignRuleSettings().ViaClearance);
}

// The shape has the size of a via, as AddRouterPad makes its pads that large, but keeps the
// clearance of pads.
bool IsPadSiteClear(Length x, Length y) {
  return IsSiteClear(x, y, {MultiLayer, MultiLayer}, GetDesignRuleSettings().PadClearance);
}

namespace {

// Both sets must change together, since the pass line reads one and the totals read the other.
void Count(int CopperCounts::*kind) {
  ++(routeRun.InPass.*kind);
  ++(routeRun.InRun.*kind);
}

// What all kinds have in common, once the piece is on the board.
void Finish(PrimitiveHeader* piece, int CopperCounts::*kind) {
  // The piece gets its status and net before it is redrawn.
  SetPrimitiveStatus(piece, 0);
  SetNumber(piece, 0);
  SetNet(piece, GetCurrentNet());
  RedrawRecord(piece);
  Count(kind);
  MarkBoardModified();
}

template <typename T>
void AddToBoard(T* piece, void (*recorded)(T*), void (*plain)(T*)) {
  // Trials run with the flag clear, so undo does not hear of their pieces here.
  UndoRecordingOn ? recorded(piece) : plain(piece);
}

}  // namespace

// Null is not always a failure: a track without length is not made, yet the connection counts as
// routed, since both ends already meet. A width of 0 takes that of the net.
Track* AddRouterTrack(Length x1, Length y1, Length x2, Length y2, int layer, Length width) {
  Track image = TrackTemplate;
  image.X1 = x1;
  image.Y1 = y1;
  image.X2 = x2;
  image.Y2 = y2;
  image.Width = width ? width : NetTrackWidth();
  image.Layer = static_cast<std::int16_t>(layer);
  image.UserPlaced = false;
  const bool isPoint = x1 == x2 && y1 == y2;
  Track* track = isPoint ? nullptr : NewTrack(image);
  if (track) {
    AddToBoard(track, AddTrackRecorded, AddTrack);
    SetTrackConnection(track, GetCurrentConnection());
    Finish(track, &CopperCounts::Tracks);
  }
  // Vias, pads and arcs do not set this. After an abort it stays as it was, even if the track was
  // laid.
  if ((track || isPoint) && !OperationAborted) routeRun.Routed = true;
  return track;
}

Via* AddRouterVia(Length x, Length y, int layerA, int layerB) {
  Via image = ViaTemplate;
  image.X = x;
  image.Y = y;
  image.Diameter = NetViaSize();
  image.HoleSize = NetViaHole();
  image.UserPlaced = false;
  const ViaSpan span = GetViaSpan(layerA, layerB);
  // The layers are set on the image, so that the via already has its span when it enters the
  // board.
  SetViaLayerPair(&image, span.First, span.Last);
  Via* via = NewVia(image);
  if (!via) return nullptr;
  AddToBoard(via, AddViaRecorded, AddVia);
  SetViaConnection(via, GetCurrentConnection());
  Finish(via, &CopperCounts::Vias);
  return via;
}

// All sizes are those of a via, on every layer. Unlike tracks, vias and arcs, the pad is not tied
// to the current connection. The plane code is stored in a byte and must fit into one.
Pad* AddRouterPad(Length x, Length y, int planeCode) {
  Pad image = PadTemplate;
  image.X = x;
  image.Y = y;
  image.Layer = MultiLayer;
  image.TopSizeX = image.TopSizeY = image.MidSizeX = image.MidSizeY = image.BottomSizeX = image.BottomSizeY =
      NetViaSize();
  image.HoleSize = NetViaHole();
  image.PlaneConnection = static_cast<std::uint8_t>(planeCode);
  image.Name = "0";
  Pad* pad = NewPad(image);
  if (!pad) return nullptr;
  SetPadPlaneConnection(pad, planeCode);
  AddToBoard(pad, AddPadRecorded, AddPad);
  Finish(pad, &CopperCounts::Pads);
  return pad;
}

// As with tracks, a width of 0 takes that of the net. Null means that no arc was made, and nothing
// is counted.
Arc* AddRouterArc(Length centreX, Length centreY, Length radius, Real startAngle, Real endAngle, int layer,
                  Length width) {
  Arc image = ArcTemplate;
  image.X = centreX;
  image.Y = centreY;
  image.Radius = radius;
  image.StartAngle = startAngle;
  image.EndAngle = endAngle;
  image.Width = width ? width : NetTrackWidth();
  image.Layer = static_cast<std::int16_t>(layer);
  Arc* arc = NewArc(image);
  if (!arc) return nullptr;
  AddToBoard(arc, AddArcRecorded, AddArc);
  SetArcConnection(arc, GetCurrentConnection());
  Finish(arc, &CopperCounts::Arcs);
  return arc;
}

void MoveRouterTrackEnd(Track* track, bool isFirst, WorldPoint to) {
  Length &x = isFirst ? track->X1 : track->X2, &y = isFirst ? track->Y1 : track->Y2;
  // The track must be taken off the screen while it still has its old place.
  UndrawRecord(track);
  // Undo needs the old and the new point, so this must run before x and y, which refer to the
  // track itself, are overwritten.
  if (UndoRecordingOn)
    (isFirst ? RecordMoveFirstPoint : RecordMoveSecondPoint)(RecordKind::Track, track, to.X, x, to.Y, y);
  x = to.X;
  y = to.Y;
  ShapeChanged(track);
  UndoRecordingOn ? ReaddTrackRecorded(track) : ReaddTrack(track);
  RedrawRecord(track);
}

void RemoveRouterCopper(RoutedPrimitive* copper) {
  // The kind is read now, because the record must not be touched once it is freed. Callers must
  // drop their pointer, too.
  int CopperCounts::*const kind = CountOf(copper->Kind);
  UndrawRecord(copper);
  RemoveRecord(copper);
  if (UndoRecordingOn) RecordDeleted(copper->Kind, copper);
  FreeRecord(copper);
  // May go below zero: a via laid in an earlier pass and removed in this one leaves -1 here, as
  // the counts of a pass start from 0.
  --(routeRun.InPass.*kind);
  --(routeRun.InRun.*kind);
}

namespace {

// How far the middle of a track must stay from the edge of other copper. With a width of 12, a
// track clearance of 10 and a pad clearance of 8 this is 6 + 10 + 8 - 1 = 23.
Length ClearanceTo(std::int32_t DesignRuleSettings::*kind) {
  const DesignRuleSettings& rules = GetDesignRuleSettings();
  return NetTrackWidth() / 2 + rules.TrackClearance + rules.*kind - 1;
}

}  // namespace

Length ClearanceToPad() { return ClearanceTo(&DesignRuleSettings::PadClearance); }
// The track clearance counts twice here, once for each of the two tracks.
Length ClearanceToTrack() { return ClearanceTo(&DesignRuleSettings::TrackClearance); }
Length ClearanceToVia() { return ClearanceTo(&DesignRuleSettings::ViaClearance); }
Length ClearanceToArc() { return ClearanceTo(&DesignRuleSettings::ArcClearance); }
Length ClearanceToFill() { return ClearanceTo(&DesignRuleSettings::FillClearance); }
Length ClearanceToText() { return ClearanceTo(&DesignRuleSettings::TextClearance); }

}  // namespace kdx
