// pattern_route.h: routes single connections by fixed patterns.
#pragma once

#include "boarddb/records.h"

namespace kdx {

// Highlights the connection, tries the patterns on it and counts the result.
void RouteConnection(Connection* connection);

// The patterns alone, for the connection whose ends are loaded: layer pair by layer pair until one succeeds.
void RouteConnectionOnLayerPairs();

// Marks a connection that was just completed as routed by the present pass, and counts it.
void FinishConnection(Connection* connection);

}  // namespace kdx
