// row_routes.cpp: routes between two pads of one row or column.
#include "router/row_routes.h"

#include <algorithm>
#include <cstdlib>

#include "clearance/record_shapes.h"
#include "clearance/spatial_index.h"
#include "router/route_grid.h"
#include "router/router_copper.h"

namespace kdx {

namespace {

// Along and across are rounded separately, each from its own origin.
WorldPoint NearestOnLanes(const Lane& lane, WorldPoint point) {
  return lane.At(NearestLineUp(lane.Along(point), lane.OriginAlong()),
                 NearestLineUp(lane.Across(point), lane.OriginAcross()));
}

// A track that ends beside the middle of its pad must still end on it.
bool StaysOnPads(const Lane& lane, WorldPoint from, WorldPoint to) {
  // An end that rounding left on the pad's centre passes at once. Any other must touch the very
  // pad with that centre: a neighbour under it doesn't count.
  const auto isOn = [&](WorldPoint pad, WorldPoint place) {
    const ClearanceShape point = CircleShape(place.X, place.Y, 1, lane.Layer);
    return place == pad || std::ranges::any_of(QueryIndexWithShape(point, false), [&](const PrimitiveHeader* near) {
             const Pad* const found = near->Kind == RecordKind::Pad ? static_cast<const Pad*>(near) : nullptr;
             return found && WorldPoint{found->X, found->Y} == pad && PadTouchesShape(found, point);
           });
  };
  // The caller may give the two ends of the connection in either order.
  return (isOn(EndA(), from) && isOn(EndB(), to)) || (isOn(EndB(), from) && isOn(EndA(), to));
}

}  // namespace

bool RouteStraightOrHump(const Lane& lane, WorldPoint from, WorldPoint to, Length offset) {
  from = NearestOnLanes(lane, from);
  to = NearestOnLanes(lane, to);
  if (!StaysOnPads(lane, from, to)) return false;
  // AddHumpRoute compares places along the lane and needs `from` to be the lower end.
  if (lane.Along(from) > lane.Along(to)) std::swap(from, to);
  if (LayPath(MakePath({from, to}, lane.Layer))) return true;
  if (!HitPrimitive || HitPrimitive->Kind != RecordKind::Pad) return false;
  const Pad* pad = static_cast<const Pad*>(HitPrimitive);
  const Length start = lane.Along(from), end = lane.Along(to), middle = lane.Along({pad->X, pad->Y});
  const Length origin = lane.OriginAlong(), reach = std::abs(offset);
  // Halves are added, since the sum of two places could overflow. With ends at 0 and 1000 and the
  // pad at 500, the hump goes from 250 to 750, before snapping.
  const auto between = [&](Length place) { return SnapDownToRouteGrid(place / 2 + middle / 2, origin); };
  if (AddHumpRoute(lane, from, to, between(start), between(end), offset)) return true;
  // Then a hump as long as the row lets it be. Six times `reach` leaves the 2 * `reach` that
  // AddHumpRoute demands: from 0 to 600 with 100, it goes from 200 to 400. Snapping inwards may
  // still make it too short.
  return std::int64_t{end} - start >= std::int64_t{6} * reach &&
         AddHumpRoute(lane, from, to, SnapUpToRouteGrid(start + 2 * reach, origin),
                      SnapDownToRouteGrid(end - 2 * reach, origin), offset);
}

bool AddHumpRoute(const Lane& lane, WorldPoint from, WorldPoint to, Length humpStart, Length humpEnd, Length offset) {
  const Length reach = std::abs(offset), row = lane.Across(from);
  // Both slants advance by `reach`, so they are at 45 degrees, and the second begins only at
  // `humpEnd`. The level part between them is thus at least `reach` long.
  if (humpEnd - humpStart < 2 * reach || humpEnd + reach > lane.Along(to) || humpStart < lane.Along(from)) return false;
  return LayPath(MakePath({from, lane.At(humpStart, row), lane.At(humpStart + reach, row + offset),
                           lane.At(humpEnd, row + offset), lane.At(humpEnd + reach, row), to},
                          lane.Layer));
}

bool AddBracketRoute(const Lane& lane, WorldPoint from, WorldPoint to, Length offset) {
  // The other side is tried only when the first has no room.
  for (const Length side : {offset, -offset})
    if (LayPath(MakePath({from, lane.At(lane.Along(from), lane.Across(from) + side),
                          lane.At(lane.Along(to), lane.Across(to) + side), to},
                         lane.Layer)))
      return true;
  return false;
}

}  // namespace kdx
