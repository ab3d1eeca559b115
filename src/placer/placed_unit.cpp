// placed_unit.cpp: makes units of the components on the board.
#include "placer/placed_unit.h"

#include <cmath>
#include <numbers>
#include <utility>

#include "boarddb/component.h"
#include "boarddb/extents.h"
#include "boarddb/lists.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"
#include "boarddb/placement.h"
#include "boarddb/transform.h"

namespace kdx {

int SideOfComponent(const Component* component) { return GetComponentLayer(component) == BottomLayer ? 2 : 1; }

WorldPoint SlantPoint(WorldPoint place) {
  return {ToLength((double(place.X) - place.Y) / std::numbers::sqrt2),
          ToLength((double(place.X) + place.Y) / std::numbers::sqrt2)};
}

namespace {

WorldBox SlantBox(const WorldBox& box) {
  return {SlantPoint({box.X1, box.Y2}).X, SlantPoint({box.X1, box.Y1}).Y, SlantPoint({box.X2, box.Y1}).X,
          SlantPoint({box.X2, box.Y2}).Y};
}

// Around the reference point.
WorldBox MeasureAslant(Component* component) {
  Placement before = CopyPlacement(RecordKind::Component, component);
  const WorldPoint at{component->X, component->Y};
  RotateComponentBy(component, 45, at.X, at.Y, false);
  ComputeComponentBox(component);
  const WorldBox box = ShiftBox(GetOwnBox(component), {-at.X, -at.Y});
  RestorePlacement(RecordKind::Component, component, std::move(before));
  return box;
}

}  // namespace

PlacedUnit TakeUnit(Component* component, Length clearance, NetNumbers& nets) {
  PlacedUnit unit;
  unit.At = {component->X, component->Y};
  unit.Side = SideOfComponent(component);
  unit.Movable = !IsLocked(component);
  const WorldPoint toReference{-unit.At.X, -unit.At.Y};
  unit.Body = ShiftBox(GrowBox(GetOwnBox(component), clearance), toReference);
  unit.IsAslant = std::remainder(component->Rotation, 90) != 0;
  unit.Slant = unit.IsAslant ? GrowBox(MeasureAslant(component), clearance) : SlantBox(unit.Body);
  for (const Pad* pad = FirstComponentPad(component); pad; pad = NextPad(pad)) {
    const WorldBox land = ShiftBox(GetPadIndexBox(pad), toReference);
    const Net* const net = GetNetOnBoard(pad);
    const int number = net ? nets.emplace(net, int(nets.size())).first->second : -1;
    if (net) unit.Pins.push_back({number, {pad->X - unit.At.X, pad->Y - unit.At.Y}});
    unit.Lands.push_back({land, SideOfPad(pad), number});
    if (SideOfPad(pad) != unit.Side) unit.Holes.push_back(GrowBox(land, clearance));
  }
  return unit;
}

}  // namespace kdx
