// break_tracks.cpp: breaks a track at the cursor, once or again and again.
#include "edit/break_tracks.h"

#include "boarddb/constructors.h"
#include "boarddb/extents.h"
#include "boarddb/lists.h"
#include "boarddb/recorders.h"
#include "boarddb/slots.h"
#include "boarddb/track.h"
#include "edit/changed_objects.h"
#include "edit/drag_set.h"
#include "edit/follow_cursor.h"
#include "edit/move_items.h"
#include "edit/picking.h"
#include "edit/prompts.h"
#include "geometry/distances.h"
#include "view/painter.h"

namespace kdx {

namespace {

// Lets the corner between the two pieces follow the cursor; false on Escape.
bool DragCorner(Track* track, Track& longer, Track& shorter) {
  const Length x = GetLocationX(), y = GetLocationY();
  // The end nearer to the cursor goes to the shorter piece. On a track from 0 to 100 with the
  // cursor at 30, `longer` runs from 30 to 100 and `shorter` from 0 to 30. This is settled once,
  // so the pieces keep their ends even when the corner is dragged past the middle.
  const bool first = Distance(x, y, track->X1, track->Y1) < Distance(x, y, track->X2, track->Y2);
  const auto bend = [&] {
    (first ? longer.X1 : longer.X2) = (first ? shorter.X2 : shorter.X1) = GetLocationX();
    (first ? longer.Y1 : longer.Y2) = (first ? shorter.Y2 : shorter.Y1) = GetLocationY();
  };
  // Both pieces start as copies of the whole track, so they must be bent once before they are
  // first drawn.
  bend();
  const DragSetScope ending;  // the track comes back whole
  Attach(track);
  TakeAttachedOffBoard();
  ShowMoveStatus(track, 81);
  MovingFigure figure([&] {
    HighlightTrack(&longer);
    HighlightTrack(&shorter);
  });
  // Half the width keeps the edges of the track inside the world, not just its centre line.
  const Length margin = track->Width / 2;
  return FollowCursor(figure, {margin, margin, maxCoordinate - margin, maxCoordinate - margin}, [&](int) { bend(); });
}

void PlacePiece(Track* piece, const Track* whole) {
  // A piece without length was not created, and there is nothing to place.
  if (!piece) return;
  AddOwnedTrack(piece, whole->Owner);
  SetNet(piece, whole->Net);
  SetTrackConnection(piece, whole->Connection);
  SetTrackPolygon(piece, whole->Polygon);
  SetTrackTeardrop(piece, whole->Teardrop);
  MarkTrackUserPlaced(piece);
  FinishPlacing(piece);
}

template <class Change>
void ChangeAtClick(Change change) {
  // The track is looked for before the click is snapped, as the grid point may lie beside it.
  Track* const track = FindTrackAtClick();
  SnapLastClickToGrid();
  track ? change(track) : Beep();
}

template <class Change>
void ChangeEach(std::string_view step, Change change) {
  BeginUndoGroup(step);
  // The prompt can succeed without a track; then it simply asks again.
  for (Track* track = nullptr; !OperationAborted && PromptSelectTrack(track);)
    if (track) change(track);
}

}  // namespace

bool BreakTrack(Track*& track) {
  if (!MayBeMoved(track)) return false;
  const MoveScope moving;
  BeginUndoGroup("Break Track");
  if (!track) return false;
  PickedLayerScope layer(track);
  // The pieces are plain copies, so giving up during the drag leaves the record of the track
  // unchanged.
  Track longer = *track, shorter = longer;
  if (!DragCorner(track, longer, shorter)) return false;

  Track* const first = NewTrack(longer);
  Track* const second = NewTrack(shorter);
  // A missing record is a failure only if its piece has a length. Both are created before the old
  // track is removed, so a failure leaves the board with the whole track.
  if ((!first && HasLength(longer)) || (!second && HasLength(shorter))) {  // no memory
    FreeTrack(first);
    FreeTrack(second);
    return false;
  }
  layer.Keep();
  // PlacePiece and ComputeComponentBox still read the owner, net and other fields of the old track
  // after its removal, so its record has to outlast RemoveRecorded.
  Track* const whole = track;
  // Taken while the track is still in place, for the redraw after it is gone.
  const WorldBox left = GetTrackIndexBox(whole);
  RemoveRecorded(whole);
  RedrawArea(left);
  PlacePiece(first, whole);
  PlacePiece(second, whole);
  ComputeComponentBox(whole->Owner);
  track = first;
  return true;
}

void RerouteTrack(Track* track) {
  // Each round goes on with the longer piece that BreakTrack leaves in `track`, and ends when that
  // is null or the break was given up.
  while (BreakTrack(track) && track) {
  }
}

void BreakTrackCommand() {
  ChangeAtClick([](Track* track) { BreakTrack(track); });
}
void RerouteTrackCommand() { ChangeAtClick(RerouteTrack); }
void BreakTracksCommand() {
  ChangeEach("Break Tracks", [](Track* track) { BreakTrack(track); });
}
void ReRouteTracksCommand() { ChangeEach("ReRoute Track", RerouteTrack); }
void UnrouteTracksCommand() { ChangeEach("Unroute Tracks", UnrouteTrack); }

}  // namespace kdx
