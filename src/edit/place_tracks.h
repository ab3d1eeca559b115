// place_tracks.h: laying tracks by hand, with a rubber band that follows the cursor.
#pragma once

#include <functional>

#include "boarddb/records.h"

namespace kdx {

void PlaceTracksCommand();

// Lays a chain of tracks from the leg start (track_corner.h) on, in the present step of the history. For a connection
// its ends are loaded before (connection_ends.h). True when a track or an arc was placed.
bool PlaceTracks(Connection* connection);

// Key C: the autorouter routes what is left of the connection. Filled at start-up; empty it does nothing.
extern std::function<void(Connection*)> RouteRestOfConnection;

}  // namespace kdx
