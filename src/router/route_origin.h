// route_origin.h: lays the route grid between and through the pads.
#pragma once

#include "geometry/types.h"

namespace kdx {

// While it lives, the relative origin of the board, through which the lines of the route grid run, stands where most
// pads of components lie on the grid, or beside them where that lets tracks pass between many more pads. It stays where
// it is unless something is gained. The location, which keeps to the lines through the origin, is afterwards as before.
class RouteOriginScope {
 public:
  RouteOriginScope();
  ~RouteOriginScope();
  RouteOriginScope(const RouteOriginScope&) = delete;
  RouteOriginScope& operator=(const RouteOriginScope&) = delete;

 private:
  WorldPoint before_, location_;
};

}  // namespace kdx
