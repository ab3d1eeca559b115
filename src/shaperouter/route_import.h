// route_import.h: the routes that the outside router has made, as copper of the current board.
#pragma once

#include <string>
#include <vector>

namespace kdx {

enum class RouteImport { Done, Unmatched, NoRoutes, OtherBoard, CutOff, Unreadable, Aborted };

// What a file names and the board does not have.
struct RouteStrangers {
  std::vector<std::string> Names;  // as "net GND", each once
  bool AreFew = false;             // most of what it names is there, with routes: the board has changed since
};

// Takes the place of all routed copper but what is locked, as one step of the history; polygons pour anew. Unmatched:
// some of it joins nothing. The board stays as it is when the file has no routes, was cut off, can't be read, which has
// been reported, or names strangers, unless these are few and it `mayTakeRest`: then their routes are left out, with
// what led to their pins.
RouteImport ReadRouteFile(const std::string& fileName, RouteStrangers* strangers = nullptr, bool mayTakeRest = false);

}  // namespace kdx
