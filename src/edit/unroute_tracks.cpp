// unroute_tracks.cpp: takes single tracks off the routes of connections.
#include "boarddb/connection.h"
#include "boarddb/extents.h"
#include "boarddb/pad.h"
#include "boarddb/recorders.h"
#include "boarddb/slots.h"
#include "boarddb/track.h"
#include "boarddb/walks.h"
#include "common/messages.h"
#include "edit/break_tracks.h"
#include "edit/follow_cursor.h"
#include "geometry/distances.h"

namespace kdx {

namespace {

struct TrackEnd {
  Length X, Y;
  bool IsAt(const Pad* pad) const { return pad && pad->X == X && pad->Y == Y; }
};

// The via that brought the route to another layer where it ended.
void RemoveConnectionViaAt(const Pad* openEnd, Connection* connection) {
  const auto remove = [&](RoutedPrimitive* copper) {
    if (copper->Kind != RecordKind::Via) return;
    auto* const via = static_cast<Via*>(copper);
    if (via->X != openEnd->X || via->Y != openEnd->Y) return;
    RemoveRecorded(via);
    RedrawArea(GetViaIndexBox(via));
  };
  ForEachPrimitiveOfConnection(connection, remove);
}

// Brings an open end that lies at one end of the track to the other one. False when it lies at neither.
bool RetractOpenEnd(const Track* track, Connection* connection, bool endA) {
  Pad* const pad = endA ? GetConnectionPadA(connection) : GetConnectionPadB(connection);
  const TrackEnd first{track->X1, track->Y1}, second{track->X2, track->Y2};
  if (!IsProxyPad(pad) || (!first.IsAt(pad) && !second.IsAt(pad))) return false;
  if (pad->Layer != track->Layer) RemoveConnectionViaAt(pad, connection);
  const TrackEnd to = first.IsAt(pad) ? second : first;
  MoveConnectionEndRecorded(to.X, to.Y, track->Layer, connection, endA);
  return true;
}

// The end at which the track was nearer to the connection's own end A becomes that one.
void OpenBothEnds(const Track* track, Connection* connection) {
  const Pad* const a = GetConnectionPadA(connection);
  TrackEnd first{track->X1, track->Y1}, second{track->X2, track->Y2};
  if (a && Distance(a->X, a->Y, second.X, second.Y) < Distance(a->X, a->Y, first.X, first.Y)) std::swap(first, second);
  MoveConnectionEndRecorded(first.X, first.Y, track->Layer, connection, true);
  MoveConnectionEndRecorded(second.X, second.Y, track->Layer, connection, false);
}

void RedrawLine(const Connection* connection) {
  const Pad *a = GetConnectionPadA(connection), *b = GetConnectionPadB(connection);
  if (a && b) RedrawArea({a->X, a->Y, b->X, b->Y});
}

}  // namespace

void UnrouteTrack(Track* track) {
  if (!MayBeMoved(track)) return;
  Connection* const connection = track->Connection;
  if (!IsLinked(connection)) return ShowNoConnectionInTrackMessage();
  BeginUndoGroup("Unroute Tracks");
  RedrawLine(connection);
  if (IsConnectionRouted(connection)) {
    OpenBothEnds(track, connection);
  } else if (!RetractOpenEnd(track, connection, true) && !RetractOpenEnd(track, connection, false)) {
    return ShowConnectionBrokenMessage();
  }
  RemoveRecorded(track);
  RedrawArea(GetTrackIndexBox(track));
  RedrawLine(connection);
  MarkBoardModified();
}

}  // namespace kdx
