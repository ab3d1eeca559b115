// track.cpp: the accessors of tracks.
#include "boarddb/track.h"

namespace kdx {

namespace {

// Tells a track's direction from the signed differences of its ends, widened to 64 bits before
// subtracting.
std::int64_t Width(const Track* track) { return std::int64_t{track->X2} - track->X1; }
std::int64_t Height(const Track* track) { return std::int64_t{track->Y2} - track->Y1; }

}  // namespace

bool IsTrackHorizontal(const Track* track) { return track && Height(track) == 0; }
bool IsTrackVertical(const Track* track) { return track && Width(track) == 0; }
// With both ends at one point both differences are 0, so all four tests hold.
bool IsTrackRisingDiagonal(const Track* track) { return track && Height(track) == Width(track); }
bool IsTrackFallingDiagonal(const Track* track) { return track && Height(track) == -Width(track); }

}  // namespace kdx
