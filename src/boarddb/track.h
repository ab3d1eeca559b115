// track.h: the accessors of tracks. A change of place or width needs ReaddTrack (lists.h).
#pragma once

#include "boarddb/connection.h"
#include "boarddb/primitive.h"

namespace kdx {

inline Length GetTrackX1(const Track* track) { return FieldOf(track, &Track::X1); }
inline Length GetTrackY1(const Track* track) { return FieldOf(track, &Track::Y1); }
inline void SetTrackX1(Track* track, Length value) { SetShapeField(track, &Track::X1, value); }
inline void SetTrackY1(Track* track, Length value) { SetShapeField(track, &Track::Y1, value); }
inline void SetTrackX2(Track* track, Length value) { SetShapeField(track, &Track::X2, value); }
inline void SetTrackY2(Track* track, Length value) { SetShapeField(track, &Track::Y2, value); }
inline void SetTrackWidth(Track* track, Length value) { SetShapeField(track, &Track::Width, value); }
inline int GetTrackLayer(const Track* track) { return FieldOf(track, &Track::Layer); }
inline void SetTrackLayer(Track* track, int layer) { SetPrimitiveLayer(track, layer); }
inline Connection* GetTrackConnection(const Track* track) { return FieldOf(track, &Track::Connection); }
inline void SetTrackConnection(Track* track, Connection* connection) { SetCopperConnection(track, connection); }
inline void SetTrackPolygon(Track* track, Polygon* polygon) { SetField(track, &Track::Polygon, polygon); }
inline bool IsTrackTeardrop(const Track* track) { return FieldOf(track, &Track::Teardrop); }
inline void SetTrackTeardrop(Track* track, bool teardrop) { SetField(track, &Track::Teardrop, teardrop); }
inline void MarkTrackUserPlaced(Track* track) { SetField(track, &Track::UserPlaced, true); }
inline void ClearTrackUserPlaced(Track* track) { SetField(track, &Track::UserPlaced, false); }

// False for no track.
bool IsTrackHorizontal(const Track* track);
bool IsTrackVertical(const Track* track);
bool IsTrackRisingDiagonal(const Track* track);
bool IsTrackFallingDiagonal(const Track* track);

}  // namespace kdx
