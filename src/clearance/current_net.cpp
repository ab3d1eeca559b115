// current_net.cpp: the net, connection and polygon that commands work on.
#include "clearance/current_net.h"

#include "boarddb/connection.h"
#include "boarddb/net.h"
#include "boarddb/settings.h"

namespace kdx {

namespace {

// These are shared by the whole program; the two sizes belong to the net last set.
Net* currentNet = nullptr;
Connection* currentConnection = nullptr;
Polygon* currentPolygon = nullptr;
Length trackWidth = 0, viaSize = 0;

}  // namespace

void SetCurrentNet(Net* net) {
  // An own value below 10 counts as not set: 9 gives way to the router's, 10 stays.
  const auto orElse = [](Length own, Length general) { return own < 10 ? general : own; };
  currentNet = net;
  currentConnection = nullptr;
  // Both sizes are kept from here on, so later changes to the rules or settings show only when the
  // net is set again.
  trackWidth = orElse(GetNetTrackWidth(net), GetRouterSettings().TrackWidth);
  viaSize = orElse(GetNetViaSize(net), GetRouterSettings().ViaSize);
}

Net* GetCurrentNet() { return currentNet; }

void SetCurrentConnection(Connection* connection) {
  SetCurrentNet(GetConnectionNet(connection));
  // Has to follow SetCurrentNet, which clears the connection.
  currentConnection = connection;
}

Connection* GetCurrentConnection() { return currentConnection; }

Length NetTrackWidth() { return trackWidth; }
Length NetViaSize() { return viaSize; }
Length NetViaHole() {
  const Length hole = GetRouterSettings().ViaHole;
  // With a via of 28, a hole of 28 or more becomes 14.
  return hole < viaSize ? hole : viaSize / 2;
}

void SetCurrentPolygon(Polygon* polygon) { currentPolygon = polygon; }
Polygon* GetCurrentPolygon() { return currentPolygon; }

CurrentNetScope::CurrentNetScope() : net_(currentNet), connection_(currentConnection) {}

CurrentNetScope::~CurrentNetScope() {
  // This works out the sizes anew and clears the connection, which is therefore put back last.
  SetCurrentNet(net_);
  currentConnection = connection_;
}

}  // namespace kdx
