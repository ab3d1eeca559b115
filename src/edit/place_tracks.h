// place_tracks.h: laying tracks by hand, with a rubber band that follows the cursor.
#pragma once

#include <functional>

#include "boarddb/records.h"

namespace kdx {

void PlaceTracksCommand();

// Lays a chain of tracks from the leg start (track_corner.h) on, in the present step of the history: free ones, or for
// a connection, which has both its pads. True when a track or an arc was placed.
bool PlaceTracks(Connection* connection);

// Key C: the autorouter routes what is left of the connection. Filled at start-up; empty it does nothing.
extern std::function<void(Connection*)> RouteRestOfConnection;

}  // namespace kdx
