// current_net.h: the net, connection and polygon that commands work on.
#pragma once

#include "boarddb/records.h"

namespace kdx {

// The net being placed, routed or traced: its copper is no obstacle for the clearance search.
// The connection is the one whose net was made current; setting a net forgets it.
void SetCurrentNet(Net* net);
Net* GetCurrentNet();
void SetCurrentConnection(Connection* connection);
Connection* GetCurrentConnection();

// The rules of the current net; those of the router where it has none.
Length NetTrackWidth();
Length NetViaSize();
Length NetViaHole();  // that of the router; half the via where this would leave no copper around it

// The polygon whose copper is being handled.
void SetCurrentPolygon(Polygon* polygon);
Polygon* GetCurrentPolygon();

// Puts net and connection back as they were on every way out.
class CurrentNetScope {
 public:
  CurrentNetScope();
  ~CurrentNetScope();
  CurrentNetScope(const CurrentNetScope&) = delete;
  CurrentNetScope& operator=(const CurrentNetScope&) = delete;

 private:
  Net* net_;
  Connection* connection_;
};

}  // namespace kdx
