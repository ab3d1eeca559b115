// fanout.h: takes pads of one layer to a via beside them, so that planes and other layers can be reached.
#pragma once

#include "boarddb/records.h"

namespace kdx {

// Joins the pad to the internal plane that it is meant for, through a pad of the plane's own beside it.
bool FanoutPadToPlane(Pad* pad);
// Moves an end of an open connection from its pad to a new via.
bool FanoutPadForConnection(Connection* connection, bool endA);

void RunSmdStringerPass();  // the first for all components
void RunSmdFanoutPass();    // the second for all parked connections

}  // namespace kdx
