// fanout.cpp: takes pads of one layer to a via beside them.
#include "router/fanout.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "boarddb/board.h"
#include "boarddb/component.h"
#include "boarddb/connection.h"
#include "boarddb/flags.h"
#include "boarddb/lists.h"
#include "boarddb/pad.h"
#include "boarddb/recorders.h"
#include "boarddb/slots.h"
#include "boarddb/walks.h"
#include "clearance/current_net.h"
#include "clearance/planes.h"
#include "clearance/touch_search.h"
#include "common/progress.h"
#include "router/lanes.h"
#include "router/pad_exits.h"
#include "router/pattern_route.h"
#include "router/route_grid.h"
#include "router/route_run.h"
#include "router/router_copper.h"

namespace kdx {

namespace {

// Tries places on the route grid around a pad, ring by ring, and takes the first one that is free
// and to which a track can be laid. There it sets a pad of the plane or a via, and then changes
// the plane connection of the pad or moves the end of its connection. The two passes at the end
// choose the pads, from the components or from the parked connections. Current net or connection
// must be set before the sites are tried, and an abort is looked for before each site.
constexpr int rings = 3;

// The lines of the via sites on one axis: 0 is the middle of the pad, i and -i lie on its two sides.
class SiteLines {
 public:
  // Lines are one and a half via sizes apart, the first that far from the edge of the pad, and are
  // then snapped outwards so that none comes nearer. For a via of 40 and a pad of 60 at 1000 they
  // lie at 1090, 1150 and 1210, and at 910, 850 and 790 before snapping. The middle line is not
  // snapped.
  SiteLines(Length middle, Length size, Length origin) {
    const Length step = NetViaSize() / 2 + NetViaSize();
    lines_[rings] = middle;
    for (int i = 1; i <= rings; ++i) {
      lines_[rings + i] = SnapUpToRouteGrid(middle + size / 2 + i * step, origin);
      lines_[rings - i] = SnapDownToRouteGrid(middle - size / 2 - i * step, origin);
    }
  }
  Length operator[](int line) const { return lines_[rings + line]; }

 private:
  std::array<Length, 2 * rings + 1> lines_{};
};

// Ring after ring along the lane, on the side first that is nearer to the edge of the component.
void AddSites(const Lane& lane, const SiteLines& along, const SiteLines& across, int firstSide,
              std::vector<WorldPoint>& sites) {
  // Each ring begins with the two sites straight ahead and goes on with those on the side lines
  // nearer than the ring's own number. That makes 2, 6 and 10 sites, 18 for a lane; the outermost
  // side line is not used.
  for (int ring = 1; ring <= rings; ++ring) {
    const int sides[] = {firstSide * ring, -firstSide * ring};
    for (const int side : sides) sites.push_back(lane.At(along[side], across[0]));
    for (int aside = 1; aside < ring; ++aside)
      for (const int side : sides)
        for (const int line : {-aside, aside}) sites.push_back(lane.At(along[side], across[line]));
  }
}

std::vector<WorldPoint> FindSites(const Pad* pad) {
  const Component* owner = pad->Owner;
  const auto [sizeX, sizeY] = GetPadSides(pad, pad->Layer);
  const SiteLines columns(pad->X, sizeX, GetOriginX()), rows(pad->Y, sizeY, GetOriginY());
  // Widened to 64 bits, as the difference of two coordinates may not fit a Length. At equal
  // distance the lower side wins, which is also the choice for a pad without a component.
  const auto nearerSide = [](Length place, Length low, Length high) {
    return std::abs(std::int64_t{place} - low) <= std::abs(std::int64_t{place} - high) ? -1 : 1;
  };
  const int sideX = owner ? nearerSide(pad->X, owner->BoxX1, owner->BoxX2) : -1;
  const int sideY = owner ? nearerSide(pad->Y, owner->BoxY1, owner->BoxY2) : -1;
  std::vector<WorldPoint> sites;
  const Lane row{pad->Layer, false}, column{pad->Layer, true};
  // The lane along the longer side of the pad comes first. Just one of the two tests for the row
  // holds, so each lane is added once, and a square pad begins with the row.
  if (sizeX >= sizeY) AddSites(row, columns, rows, sideX, sites);
  AddSites(column, rows, columns, sideY, sites);
  if (sizeX < sizeY) AddSites(row, columns, rows, sideX, sites);
  return sites;
}

// From the middle of the pad over the nearest point of the grid; the longer leg first.
Path PathToSite(const Pad* pad, WorldPoint site) {
  const WorldPoint middle{pad->X, pad->Y};
  // The middle of a pad may lie off the grid, so a short piece leads to the grid first. From a
  // start at (0, 0) to a site at (50, 20) the corner is (50, 0); with legs of equal length the
  // upright one comes first.
  const WorldPoint start{NearestLineUp(pad->X, GetOriginX()), NearestLineUp(pad->Y, GetOriginY())};
  const bool isLevelFirst = std::abs(std::int64_t{site.Y} - start.Y) < std::abs(std::int64_t{site.X} - start.X);
  const WorldPoint corner = isLevelFirst ? WorldPoint{site.X, start.Y} : WorldPoint{start.X, site.Y};
  return MakePath({middle, start, corner, site}, pad->Layer);
}

// Whether a via at the site meets the same part of the plane as the pad does, with all of its clearance.
bool LiesInPlaneRegion(const Pad* pad, WorldPoint site, int plane) {
  const auto region = FindPlaneCopper(pad->X, pad->Y, plane);
  if (!region) return false;
  const Net* owner = GetNetOnBoard(region->second);
  // A region of another net rules out all sites, but only if both nets are known.
  if (owner && GetCurrentNet() && owner != GetCurrentNet()) return false;
  // The site and the corners of a square around it must all find the same region as the middle of
  // the pad. With a via of 40, a conductor of 10 and an air gap of 10 the corners lie 20 + 10 + 10
  // = 40 away on each axis.
  const Length reach = NetViaSize() / 2 + pad->ReliefConductorWidth + pad->ReliefAirGap;
  const WorldPoint points[] = {site,
                               {site.X - reach, site.Y - reach},
                               {site.X - reach, site.Y + reach},
                               {site.X + reach, site.Y - reach},
                               {site.X + reach, site.Y + reach}};
  return std::all_of(std::begin(points), std::end(points),
                     [&](WorldPoint point) { return FindPlaneCopper(point.X, point.Y, plane) == region; });
}

bool HasOwnHole(WorldPoint site) { return FindOwnHole(site.X, site.Y, TopLayer, BottomLayer); }

// Only a pad through all layers with its centre exactly on the site counts, and only if it has the
// same code.
bool HasPlanePadAt(WorldPoint site, int code) {
  bool found = false;
  ForEachPadInRect(
      [&](Pad* pad) {
        found |= pad->Layer == MultiLayer && pad->X == site.X && pad->Y == site.Y && pad->PlaneConnection == code;
      },
      site.X, site.Y, site.X, site.Y, MultiLayer);
  return found;
}

}  // namespace

bool FanoutPadToPlane(Pad* pad) {
  // Three codes belong to each plane, and the first of them is used for the new pad: 4, 5 and 6
  // all give plane 2 and code 4. The pad must have a code from 1 on, as 0 would give plane 0;
  // JoinPadToPlane sees to that.
  const int plane = (pad->PlaneConnection + 2) / 3, code = 3 * plane - 2;
  for (const WorldPoint site : FindSites(pad)) {
    if (OperationAborted) return false;
    if (!LiesInPlaneRegion(pad, site, FirstPlaneLayer + plane - 1)) continue;
    // A pad of this plane that is there already is shared by a further track. The tests for holes
    // and clearance are skipped for it, because its own hole would fail them.
    const bool isThere = HasPlanePadAt(site, code);
    if (!isThere && (HasOwnHole(site) || !IsPadSiteClear(site.X, site.Y))) continue;
    // The track comes first: when it cannot be laid, the next site is tried and no pad is left
    // behind without one.
    if (!LayPath(PathToSite(pad, site))) continue;
    if (!isThere) AddRouterPad(site.X, site.Y, code);
    // Recorded before the change, while the pad still holds its old code.
    if (UndoRecordingOn) RecordPlaneConnectionChange(RecordKind::Pad, pad, code, pad->PlaneConnection);
    SetPadPlaneConnection(pad, code);
    RedrawRecord(pad);
    return true;
  }
  return false;
}

namespace {

void MoveEndTo(Connection* connection, WorldPoint site, bool endA) {
  if (UndoRecordingOn) return MoveConnectionEndRecorded(site.X, site.Y, MultiLayer, connection, endA);
  MoveConnectionEndTo(site.X, site.Y, MultiLayer, GetCurrentNet(), connection, endA);
}

}  // namespace

bool FanoutPadForConnection(Connection* connection, bool endA) {
  // The end must have a pad, since the search for sites reads it at once; RunSmdFanoutPass passes
  // over ends without one.
  Pad* const pad = endA ? GetConnectionPadA(connection) : GetConnectionPadB(connection);
  SetCurrentConnection(connection);
  for (const WorldPoint site : FindSites(pad)) {
    if (OperationAborted) return false;
    if (HasOwnHole(site) || !IsViaSiteClear(site.X, site.Y, TopLayer, BottomLayer)) continue;
    if (!LayPath(PathToSite(pad, site))) continue;
    AddRouterVia(site.X, site.Y, TopLayer, BottomLayer);
    // Taken off the screen while it still has its old end, and drawn again after the move.
    UndrawRecord(connection);
    MoveEndTo(connection, site, endA);
    RedrawRecord(connection);
    return true;
  }
  return false;
}

namespace {

// Whether copper already leads from the pad to a plane.
bool ReachesPlane(Pad* pad) {
  // The search marks what it touches and DeselectTouched takes the marks back. Recording stays off
  // for both, so that a mere question leaves nothing to undo.
  const ValueScope<bool> recording(UndoRecordingOn, false);
  const HitList touched = TouchSearchFromPad(pad, {.FollowContacts = true, .DrawTouched = false});
  const bool reaches = std::any_of(touched.begin(), touched.end(), [](const PrimitiveHeader* copper) {
    return copper->Kind == RecordKind::Pad && FindRegionOfPad(*static_cast<const Pad*>(copper));
  });
  DeselectTouched(touched);
  return reaches;
}

bool PassesFilter(const Component* component) {
  const RouteFilter& filter = routeRun.Filter;
  return (!filter.Component || filter.Component == component) &&
         (!filter.SelectedComponents || TestFlag(component, TraceMarkFlag));
}

void JoinPadToPlane(Pad* pad) {
  const int code = pad->PlaneConnection;
  // Pads through all layers need no via to get to a plane, and the upper bound of 12 stands for
  // four planes of three codes each.
  if (IsProxyPad(pad) || pad->Layer == MultiLayer || code < 1 || code > 12) return;
  if (!NetPassesRouteFilter(GetNetOnBoard(pad)) || ReachesPlane(pad)) return;
  // Must precede the fanout, which compares the net of the plane region with the current one.
  SetCurrentNet(GetNetOnBoard(pad));
  if (!FanoutPadToPlane(pad)) return;
  // With its new code the pad may share a plane with the other end of a connection, which is then
  // finished without a track between them.
  ForEachConnectionOfPad(pad, [](Connection* connection) {
    if (!IsConnectionRouted(connection) &&
        ArePadsJoinedByPlane(GetConnectionRealPadA(connection), GetConnectionRealPadB(connection)))
      FinishConnection(connection);
  });
}

}  // namespace

void RunSmdStringerPass() {
  ForEachComponent([](Component* component) {
    if (!PassesFilter(component)) return;
    ForEachPadInList(UntilAborted(JoinPadToPlane), component->Pads);
  });
  SetCurrentNet(nullptr);
}

void RunSmdFanoutPass() {
  for (Connection* connection = GetParkedConnections(); connection; AdvanceConnection(connection))
    for (const bool endA : {true, false}) {
      if (OperationAborted) return;
      // Asked anew for each end, as work on the first end may have changed the connection.
      if (IsConnectionRouted(connection) || !ConnectionPassesRouteFilter(connection)) continue;
      const Pad* pad = endA ? GetConnectionPadA(connection) : GetConnectionPadB(connection);
      // A pad with a plane connection is left out here: such pads are the business of the other
      // pass.
      if (!pad || IsProxyPad(pad) || pad->Layer == MultiLayer || pad->PlaneConnection || !GetNetOnBoard(pad)) continue;
      if (PassesFilter(pad->Owner)) FanoutPadForConnection(connection, endA);
    }
  SetCurrentNet(nullptr);
}

}  // namespace kdx
