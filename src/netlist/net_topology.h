// net_topology.h: which pads of a net are to be joined with which, by the topology of the net.
#pragma once

#include "boarddb/records.h"

namespace kdx {

// Joins the nodes of a net anew, recorded. MANUAL nets and nets with routed connections stay as they are. The first
// one leaves the picture to the caller. New connections are hidden when all open ones were.
void OrderNetConnections(Net* net);
void OrderNetConnectionsRedrawn(Net* net);
// The same after its parts have moved: pads that touch, or lie on one plane, were joined without a route.
void OrderConnectionsOfPlacedNet(Net* net);

// A new connection, recorded but not drawn.
Connection* ConnectNodes(NetNode* a, NetNode* b);
void ClearNetConnections(Net* net);  // recorded

}  // namespace kdx
