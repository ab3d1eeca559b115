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
#include "clearance/record_shapes.h"
#include "netlist/component_clearance.h"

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
void MeasureAslant(Component* component, PlacedUnit& unit) {
  Placement before = CopyPlacement(RecordKind::Component, component);
  const WorldPoint toReference{-component->X, -component->Y};
  RotateComponentBy(component, 45, component->X, component->Y, false);
  ComputeComponentBox(component);
  unit.Slant = ShiftBox(GetOwnBox(component), toReference);
  auto land = unit.Lands.begin();
  for (const Pad* pad = FirstComponentPad(component); pad; pad = NextPad(pad))
    if (LiesOnCopper(pad)) land++->Slant = ShiftBox(GetPadIndexBox(pad), toReference);
  RestorePlacement(RecordKind::Component, component, std::move(before));
}

}  // namespace

PlacedUnit TakeUnit(Component* component, Length clearance, NetNumbers& nets) {
  PlacedUnit unit;
  unit.At = {component->X, component->Y};
  unit.Side = SideOfComponent(component);
  unit.Movable = !IsLocked(component);
  unit.IsThrough = PlacedPart(component).Side == MultiLayer;
  const WorldPoint toReference{-unit.At.X, -unit.At.Y};
  unit.Body = ShiftBox(GrowBox(GetOwnBox(component), clearance), toReference);
  unit.IsAslant = std::remainder(component->Rotation, 90) != 0;
  for (const Pad* pad = FirstComponentPad(component); pad; pad = NextPad(pad)) {
    if (!LiesOnCopper(pad)) continue;
    const WorldBox land = ShiftBox(GetPadIndexBox(pad), toReference);
    const Net* const net = GetNetOnBoard(pad);
    const int number = net ? nets.emplace(net, int(nets.size())).first->second : -1;
    if (net) unit.Pins.push_back({number, {pad->X - unit.At.X, pad->Y - unit.At.Y}});
    unit.Lands.push_back({land, SideOfPad(pad), number});
    if (SideOfPad(pad) != unit.Side) unit.Holes.push_back(GrowBox(land, clearance));
  }
  if (unit.IsAslant) {
    MeasureAslant(component, unit);
    unit.Slant = GrowBox(unit.Slant, clearance);
  } else {
    unit.Slant = SlantBox(unit.Body);
  }
  return unit;
}

PlacedUnit::Land PlaceLand(const PlacedUnit& unit, const PlacedUnit::Land& land) {
  PlacedUnit::Land placed = land;
  for (int turn = 0; turn < unit.Turn; ++turn) placed.Box = TurnBox(placed.Box), placed.Slant = TurnBox(placed.Slant);
  placed.Box = ShiftBox(placed.Box, unit.At);
  if (unit.IsAslant) placed.Slant = ShiftBox(placed.Slant, SlantPoint(unit.At));
  return placed;
}

}  // namespace kdx
