// placed_unit.h: components that move together while a placement is improved.
#pragma once

#include <span>
#include <vector>

#include "boarddb/layers.h"
#include "boarddb/primitive.h"
#include "geometry/types.h"

namespace kdx {

// What belongs to them is given about their reference point, as they lay at first.
struct PlacedUnit {
  struct Pin {
    int Net;  // counted from 0
    WorldPoint Place;
  };
  struct Land {
    WorldBox Box;
    int Side;  // of the board; 0 takes both
    int Net;   // -1: none
  };
  std::vector<Pin> Pins;        // those that count for the length of connections
  std::vector<Land> Lands;      // of all pads
  std::vector<WorldBox> Boxes;  // with the room that each component keeps
  WorldPoint At;                // the reference point
  int Turn = 0;                 // quarter turns since then
  int Side = 0;                 // of the board; 0 takes both
  bool Movable = true;
};

struct PlacementTask {
  std::span<const WorldBox> Obstacles;
  WorldBox Outline;
  Length Grid;
  bool MayTurn;
  std::span<const PlacedUnit::Land> Texts = {};  // on copper, with the clearance that pads keep to them
};

inline int SideOfPad(const Pad* pad) { return pad->Layer == TopLayer ? 1 : pad->Layer == BottomLayer ? 2 : 0; }

constexpr WorldBox TurnBox(const WorldBox& b) { return {-b.Y2, b.X1, -b.Y1, b.X2}; }  // by a quarter

}  // namespace kdx
