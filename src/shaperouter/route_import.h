// route_import.h: the routes that the outside router has made, as copper of the current board.
#pragma once

#include <string>

namespace kdx {

enum class RouteImport { Done, Unmatched, NoRoutes, OtherBoard, CutOff, Unreadable, Aborted };

// Takes the place of all routed copper but what is locked, as one step of the history; polygons pour anew. Unmatched:
// some of it joins nothing. The board stays as it is when the file has no routes, was cut off, names a net, a pin or a
// component that the board does not have (the `stranger`), or can't be read, which has been reported.
RouteImport ReadRouteFile(const std::string& fileName, std::string* stranger = nullptr);

}  // namespace kdx
