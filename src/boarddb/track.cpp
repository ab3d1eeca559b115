// track.cpp: the accessors of tracks.
#include "boarddb/track.h"

#include <algorithm>

#include "boarddb/board.h"
#include "boarddb/copies.h"

namespace kdx {

namespace {

// A track may grow while it stands in a store: walks have to look that much farther.
void WidthChanged(const Track* track) {
  if (CurrentBoard && track && IsLinked(track))
    CurrentBoard->WidestTrack = std::max(CurrentBoard->WidestTrack, track->Width);
}

std::int64_t Width(const Track* track) { return std::int64_t{track->X2} - track->X1; }
std::int64_t Height(const Track* track) { return std::int64_t{track->Y2} - track->Y1; }

}  // namespace

void SetTrackWidth(Track* track, Length value) {
  SetShapeField(track, &Track::Width, value);
  WidthChanged(track);
}

bool IsTrackHorizontal(const Track* track) { return track && Height(track) == 0; }
bool IsTrackVertical(const Track* track) { return track && Width(track) == 0; }
bool IsTrackRisingDiagonal(const Track* track) { return track && Height(track) == Width(track); }
bool IsTrackFallingDiagonal(const Track* track) { return track && Height(track) == -Width(track); }

bool IsTrackOfConnection(const Track* track, const Connection* connection) {
  return track && connection && track->Connection == connection;
}

Track CopyTrack(const Track* track) { return CopyOf(track); }

void StoreTrack(Track* track, const Track& image) {
  StorePrimitive(track, image);
  WidthChanged(track);
}

}  // namespace kdx
