// break_tracks.h: changing the shape of a route by hand: new corners in tracks, and tracks given up again.
#pragma once

#include "boarddb/records.h"

namespace kdx {

// Splits a track in two that meet at the cursor, which can still move on. True on Enter; `track` is the longer piece
// then, or null when it has no length.
bool BreakTrack(Track*& track);

void RerouteTrack(Track* track);  // breaks it again and again, until Escape

// Takes one track off a routed connection, which gets open ends there, or off the open end of a partly routed one.
void UnrouteTrack(Track* track);

void BreakTrackCommand();  // that under the last click; as the next
void RerouteTrackCommand();
void BreakTracksCommand();  // this and the next two ask for tracks until Escape
void ReRouteTracksCommand();
void UnrouteTracksCommand();

}  // namespace kdx
