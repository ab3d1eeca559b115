// grid_connection.h: one connection on the cell map: search, way back, copper.
#pragma once

#include <optional>
#include <vector>

#include "router/path_commit.h"
#include "router/path_search.h"
#include "router/rip_up_tree.h"
#include "router/route_changes.h"

namespace kdx {

// Finds a way that leaves all others in place and puts it on the board; the connection is then routed by the present
// pass. `mode`: what else the search does with copper that may be ripped up.
bool RouteConnectionOnGrid(Connection* connection, RouteTrial& trial, int maxVias, RipUpMode mode = RipUpMode::Leave);

// Searches from the other end for the cells that the last search has collected: the best one that it reaches, else the
// one that lies nearest to the target. Nothing when none was collected.
std::optional<RipUpCell> ChooseCandidate(Connection* connection);

// Rips up what stands in the cheapest way through other connections, puts the way on the board and tells what was
// ripped up. False when there is none.
bool RouteThroughOthers(Connection* connection, RouteTrial& trial, std::vector<Connection*>& displaced);

// The cheapest way through other connections, which stay where they are. `way`: what was put on the board.
bool RouteAcrossOthers(Connection* connection, RouteTrial& trial, Path& way);
// Such a way once more, when there is room for it.
bool RouteAlong(Connection* connection, RouteTrial& trial, const Path& way);

// How many vias a route may have.
int GetMostVias();

}  // namespace kdx
