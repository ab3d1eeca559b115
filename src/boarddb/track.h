// track.h: the accessors of tracks. A change of place or width needs ReaddTrack (lists.h).
#pragma once

#include "boarddb/connection.h"
#include "boarddb/primitive.h"

namespace kdx {

inline void SetTrackConnection(Track* track, Connection* connection) { SetCopperConnection(track, connection); }
inline void SetTrackPolygon(Track* track, Polygon* polygon) { SetField(track, &Track::Polygon, polygon); }
inline bool IsTrackTeardrop(const Track* track) { return FieldOf(track, &Track::Teardrop); }
inline void SetTrackTeardrop(Track* track, bool teardrop) { SetField(track, &Track::Teardrop, teardrop); }
inline void MarkTrackUserPlaced(Track* track) { SetField(track, &Track::UserPlaced, true); }
inline void ClearTrackUserPlaced(Track* track) { SetField(track, &Track::UserPlaced, false); }

inline bool HasLength(const Track& track) { return track.X1 != track.X2 || track.Y1 != track.Y2; }

// False for no track.
bool IsTrackHorizontal(const Track* track);
bool IsTrackVertical(const Track* track);
bool IsTrackRisingDiagonal(const Track* track);
bool IsTrackFallingDiagonal(const Track* track);

}  // namespace kdx
