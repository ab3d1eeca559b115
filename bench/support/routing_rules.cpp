// routing_rules.cpp: the rules under which real boards are routed.
#include "support/routing_rules.h"

#include "boarddb/connection.h"
#include "boarddb/net.h"
#include "boarddb/settings.h"
#include "boarddb/walks.h"
#include "common/units.h"

namespace kdx {

// Writes one set of rules into the settings of the router and of the design check, turning mil
// into the program's lengths, and counts the connections that are not routed. The settings are
// shared by the whole program and stay until something else changes them, so the rules are applied
// before routing and the count is taken after it.
void ApplyRoutingRules(const RoutingRules& rules) {
  RouterSettings& router = GetRouterSettings();
  router.TrackWidth = Mil(rules.track);
  router.ViaSize = Mil(rules.via);
  router.ViaHole = Mil(rules.via) / 2;
  router.RouteGrid = Mil(rules.grid);
  // With any other number of layers both directions stay as they were, even those of an earlier
  // call for four.
  if (rules.layers == 4) router.LayerDirection[2] = 2, router.LayerDirection[3] = 1;
  router.PassMaze = router.PassSmoothing = true;
  router.PassMemory = false;
  router.LogFileName.clear();
  router.ResultsFileName.clear();
  DesignRuleSettings& design = GetDesignRuleSettings();
  design.ArcClearance = design.FillClearance = design.PadClearance = design.TrackClearance = design.TextClearance =
      design.ViaClearance = Mil(rules.clearance / 2);
  ForEachNet([](Net* net) {
    SetNetTrackWidth(net, 0);
    SetNetViaSize(net, 0);
  });
}

int CountOpenConnections() {
  int open = 0;
  ForEachConnection([&](Connection* connection) { open += !IsConnectionRouted(connection); });
  return open;
}

}  // namespace kdx
