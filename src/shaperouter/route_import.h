// route_import.h: the routes that the outside router has made, as copper of the current board.
#pragma once

#include <string>

namespace kdx {

enum class RouteImport { Done, Unmatched, NoRoutes, Unreadable };

// Takes the place of all routed copper, recorded in the open step of the history. Unmatched: some of it belongs to no
// connection. Without routes in the file the board stays as it is; a file that can't be read has been reported.
RouteImport ReadRouteFile(const std::string& fileName);

}  // namespace kdx
