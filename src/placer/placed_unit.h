// placed_unit.h: components as a search for better places sees them.
#pragma once

#include <algorithm>
#include <span>
#include <unordered_map>
#include <vector>

#include "boarddb/primitive.h"
#include "common/units.h"
#include "geometry/types.h"

namespace kdx {

// Sides of the board: 1 is the top, 2 the bottom, and 0 takes both.
constexpr bool ShareSide(int a, int b) { return a == 0 || b == 0 || a == b; }
inline int SideOfPad(const Pad* pad) {
  return pad->HoleSize > 0 ? 0 : pad->Layer == TopLayer ? 1 : pad->Layer == BottomLayer ? 2 : 0;
}
int SideOfComponent(const Component* component);  // 1 or 2

// What belongs to a component is given about its reference point, as it lay at first.
struct PlacedUnit {
  struct Pin {
    int Net;  // counted from 0
    WorldPoint Place;
  };
  struct Land {
    WorldBox Box;
    int Side;
    int Net;              // -1: none
    WorldBox Slant = {};  // the same in axes that are turned by 45 degrees, when the component lies aslant
  };
  std::vector<Pin> Pins;        // those that count for the length of connections
  std::vector<Land> Lands;      // of all pads on copper
  WorldBox Body;                // with the room that the component keeps on its own side
  WorldBox Slant;               // the same in axes that are turned by 45 degrees
  bool IsAslant = false;        // its box has room in the corners: `Slant` counts, too
  bool IsThrough = false;       // it has pieces on both sides: where there is room, nothing lies behind it
  std::vector<WorldBox> Holes;  // the same on the other side, around each pad that is there
  int Side = 1;                 // 1 or 2
  WorldPoint At;                // the reference point
  int Turn = 0;                 // quarter turns since then
  bool Movable = true;
  bool HasPlace = true;  // false: there is no room for it
  int Leader = -1;       // the unit that a supply capacitor stands beside
};

using NetNumbers = std::unordered_map<const Net*, int>;

// As the component lies. It keeps that clearance; nets without a number get the next one.
PlacedUnit TakeUnit(Component* component, Length clearance, NetNumbers& nets);

struct PlacementTask {
  std::span<const WorldBox> Obstacles;
  WorldBox Outline;
  Length Grid;
  bool MayTurn;
  std::span<const PlacedUnit::Land> Texts;           // on copper, with the clearance that pads keep to them
  int Layers;                                        // that tracks use
  Length Lane;                                       // the width of one track with its clearance
  Length Via;                                        // the same of a via
  std::span<const PlacedUnit::Land> FreeTexts = {};  // where there is room, components leave them readable
  unsigned Seed = 0;                                 // of all that is tried at random
  bool KeepsBoxesApart = false;                      // whole, as the rule check wants it, and not only what they hold
};

WorldPoint SlantPoint(WorldPoint place);  // in axes that are turned by 45 degrees

constexpr WorldBox TurnBox(const WorldBox& b) { return {-b.Y2, b.X1, -b.Y1, b.X2}; }  // by a quarter
PlacedUnit::Land PlaceLand(const PlacedUnit& unit, const PlacedUnit::Land& land);     // where it lies now
constexpr double AreaOf(const WorldBox& b) { return (double(b.X2) - b.X1) * (double(b.Y2) - b.Y1); }
constexpr double OverlapOf(const WorldBox& a, const WorldBox& b) {
  const double width = double(std::min(a.X2, b.X2)) - std::max(a.X1, b.X1),
               height = double(std::min(a.Y2, b.Y2)) - std::max(a.Y1, b.Y1);
  return std::max(width, 0.0) * std::max(height, 0.0);
}

}  // namespace kdx
