// placed_unit.cpp: makes units of the components on the board.
#include "placer/placed_unit.h"

#include "boarddb/component.h"
#include "boarddb/extents.h"
#include "boarddb/lists.h"
#include "boarddb/net.h"
#include "boarddb/pad.h"

namespace kdx {

int SideOfComponent(const Component* component) { return GetComponentLayer(component) == BottomLayer ? 2 : 1; }

PlacedUnit TakeUnit(const Component* component, Length clearance, NetNumbers& nets) {
  PlacedUnit unit;
  unit.At = {component->X, component->Y};
  unit.Side = SideOfComponent(component);
  unit.Movable = !IsLocked(component);
  const WorldPoint toReference{-unit.At.X, -unit.At.Y};
  unit.Body = ShiftBox(GrowBox(GetOwnBox(component), clearance), toReference);
  for (const Pad* pad = FirstComponentPad(component); pad; pad = NextPad(pad)) {
    const WorldBox land = ShiftBox(GetPadIndexBox(pad), toReference);
    const Net* const net = GetNetOnBoard(pad);
    const int number = net ? nets.emplace(net, int(nets.size())).first->second : -1;
    if (net) unit.Pins.push_back({number, {pad->X - unit.At.X, pad->Y - unit.At.Y}});
    unit.Lands.push_back({land, SideOfPad(pad), number});
    if (SideOfPad(pad) == 0) unit.Holes.push_back(GrowBox(land, clearance));
  }
  return unit;
}

}  // namespace kdx
