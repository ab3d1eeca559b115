// route_import.h: the routes that the outside router has made, as copper of the current board.
#pragma once

#include <string>

namespace kdx {

enum class RouteImport { Done, Unmatched, NoRoutes, CutOff, Unreadable };

// Takes the place of all routed copper, as one step of the history. Unmatched: some of it belongs to no connection.
// The board stays as it is when the file has no routes for any of its nets, was cut off, or can't be read, which has
// been reported.
RouteImport ReadRouteFile(const std::string& fileName);

}  // namespace kdx
