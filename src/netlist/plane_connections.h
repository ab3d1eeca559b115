// plane_connections.h: nets that are tied to an internal plane, and the connections that the planes make.
#pragma once

#include "boarddb/records.h"

namespace kdx {

// Makes a connection that has no copper of its own routed exactly when a plane joins its pads. Recorded.
void SettleUnroutedConnection(Connection* connection);

// These change the pads and connections of the net, recorded while UndoRecordingOn is set. Plane layer and style of the
// net change, too: these are for the caller to record. Connections with copper of their own stay as they are.
void ConnectNetToPlaneCode(Net* net, int code);  // a plane connection code of pads; says what stands in the way
void ConnectNetToPlane(Net* net);                // by its plane layer and style
void DisconnectNetFromPlane(Net* net);

// A pad that came from one net to another leaves the plane of the first and joins that of the second. Recorded.
void FollowPlaneOfNet(Pad* pad, const Net* former);

}  // namespace kdx
