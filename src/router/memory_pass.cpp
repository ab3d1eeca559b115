// memory_pass.cpp: routes connections that repeat at whole multiples of their length.
#include "router/memory_pass.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <map>
#include <tuple>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/connection.h"
#include "boarddb/lists.h"
#include "boarddb/settings.h"
#include "clearance/current_net.h"
#include "common/progress.h"
#include "router/pattern_route.h"
#include "router/route_grid.h"
#include "router/route_run.h"
#include "router/router_copper.h"
#include "router/row_routes.h"

namespace kdx {

namespace {

struct Member {
  kdx::Connection* Connection;
  WorldPoint A, B;
};

// Connections of one length that begin at whole multiples of it, counted from any of them.
using Groups = std::map<std::tuple<Length, Length>, std::vector<Member>>;

Groups FindGroups(const Lane& lane) {
  Groups groups;
  for (Connection* connection = GetParkedConnections(); connection; AdvanceConnection(connection)) {
    if (IsConnectionRouted(connection) || !ConnectionPassesRouteFilter(connection)) continue;
    if (!LoadConnectionEndsOrdered(connection) || !AreEndsOnLayer(lane.Layer)) continue;
    const Length start = lane.Along(EndA()), span = lane.Along(EndB()) - start;
    if (lane.Across(EndA()) != lane.Across(EndB()) || span <= 0) continue;
    const Length offset = (start % span + span) % span;  // places may be negative
    groups[{span, offset}].push_back({connection, EndA(), EndB()});
  }
  return groups;
}

// How far a hump goes aside: a pad like those of the connection must fit under it.
Length GetOffset(const Lane& lane) {
  const Length size = std::max(GetEndSizeAcross(0, lane), GetEndSizeAcross(1, lane));
  return SnapUpToRouteGrid(ToLength(std::nearbyint((size + 1) / 2.0)) + ClearanceToPad(), 0);
}

void RouteMember(const Lane& lane, const Member& member, int side) {
  if (IsConnectionRouted(member.Connection) || !LoadConnectionEndsOrdered(member.Connection)) return;
  SetCurrentConnection(member.Connection);
  const Length offset = GetOffset(lane) * side;
  if (RouteStraightOrHump(lane, member.A, member.B, offset) || RouteStraightOrHump(lane, member.A, member.B, -offset))
    FinishConnection(member.Connection);
}

void Sweep(const Lane& lane) {
  for (const int side : {1, -1})
    for (const auto& [place, members] : FindGroups(lane))
      for (const Member& member : members) {
        if (OperationAborted) return;
        if (members.size() > 1) RouteMember(lane, member, side);
      }
}

}  // namespace

void RunMemoryPass() {
  for (const bool isColumn : {false, true})
    for (int layer = TopLayer; layer <= BottomLayer; ++layer) {
      const int direction = GetRouterSettings().LayerDirection[layer];
      if (direction == 3 || direction == (isColumn ? 2 : 1)) Sweep({layer, isColumn});
    }
  SetCurrentNet(nullptr);
}

}  // namespace kdx
