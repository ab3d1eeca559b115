// route_status.h: the window that shows how a routing run gets on, with its Cancel button.
#pragma once

namespace kdx {

// Fills the slots of the run (route_run.h); once, at start-up.
void InitRouteStatus();

}  // namespace kdx
