// manual_routing.h: the command that routes a connection by hand.
#pragma once

namespace kdx {

void RouteManualCommand();

}  // namespace kdx
