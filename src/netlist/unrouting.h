// unrouting.h: takes routed copper off the board, and brings back the connections that it was routed for.
// All of it is recorded. The copper of polygons stays, and what is locked; what these join stays routed.
#pragma once

#include <span>

#include "boarddb/records.h"

namespace kdx {

void UnrouteConnection(Connection* connection);  // what it was routed with
// Also what else joins their pads, whoever laid it, unless another connection is routed with it.
void UnrouteConnections(std::span<Connection* const> connections);

// These begin a step of the history of their own.
void UnrouteNet(Net* net);  // also its free pads
void UnrouteComponentConnections(Component* component);

// These go into the present step.
void UnrouteComponents(std::span<Component* const> components);
void UnrouteAllCopper();

// Whether it is a track, arc or via of the board itself that no polygon has made, on the signal layers.
bool IsRoutedCopper(const PrimitiveHeader* primitive);
void DeleteCopper(PrimitiveHeader* copper);
void MoveConnectionCopper(Connection* from, Connection* to);
void ClearNetRouteLinks(Net* net);  // its copper forgets what it was routed for; not recorded

}  // namespace kdx
