// split_track.cpp: cuts a track in two.
#include "netlist/split_track.h"

#include <algorithm>
#include <cmath>

#include "boarddb/constructors.h"
#include "boarddb/recorders.h"
#include "boarddb/track.h"
#include "clearance/sweeps.h"

namespace kdx {

namespace {

// The point keeps its place along the longer axis, so that it stays on the grid there.
WorldPoint PointOnTrack(const Track* track, Length x, Length y) {
  const Real width = Real(track->X2) - track->X1, height = Real(track->Y2) - track->Y1;
  // On a track from (0, 0) to (100, 40) the point (50, 30) lies at 0.5 by the longer width and
  // lands on (50, 20). Points beyond an end are clamped to it.
  const Real along =
      std::abs(width) >= std::abs(height) ? (Real(x) - track->X1) / width : (Real(y) - track->Y1) / height;
  const Real part = std::clamp(along, 0.0, 1.0);
  return {ToLength(std::nearbyint(track->X1 + part * width)), ToLength(std::nearbyint(track->Y1 + part * height))};
}

}  // namespace

Track* SplitTrackAtPoint(Track* track, Length& x, Length& y) {
  const WorldPoint point = PointOnTrack(track, x, y), first{track->X1, track->Y1}, second{track->X2, track->Y2};
  // The caller's point moves onto the track even if the answer is null.
  x = point.X;
  y = point.Y;
  if (point == first || point == second) return nullptr;

  Track image = *track;
  image.X2 = x;
  image.Y2 = y;
  image.Status = 0;
  Track* piece = NewTrackAndAdd(image);
  // The old track is still untouched here, so a failure leaves it whole.
  if (!piece) return nullptr;
  SetNet(piece, track->Net);
  SetTrackConnection(piece, track->Connection);
  SetTrackPolygon(piece, track->Polygon);
  piece->UserPlaced = track->UserPlaced;
  piece->Unlocked = track->Unlocked;
  RecordCreated(RecordKind::Track, piece);
  // Recorded with the new and old place before the fields change. The first end then moves to
  // where the new piece ends.
  RecordMoveFirstPoint(RecordKind::Track, track, x, first.X, y, first.Y);
  SetShapeField(track, &Track::X1, x);
  SetShapeField(track, &Track::Y1, y);
  ReaddTrackRecorded(track);
  ChangedArea().Add(piece);
  return piece;
}

}  // namespace kdx
