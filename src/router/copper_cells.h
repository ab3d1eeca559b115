// copper_cells.h: draws copper into the cell map: the cells in which the centre line of a new track, or a new via, may
// not lie. The rule is that of the clearance tests which every path must pass in the end.
#pragma once

#include <cstdint>
#include <tuple>
#include <vector>

#include "boarddb/records.h"
#include "router/cell_map.h"

namespace kdx {

inline constexpr int mapMargin = 11;  // cells around what may be routed on

inline constexpr int leastCrossingCost = 60, dearerCrossing = 30;

// What the grid router knows of a connection, by the connection's number from 1 on.
struct RouteMemory {
  kdx::Connection* Connection = nullptr;
  bool Removable = false;                // its copper is drawn as such
  int CrossingCost = leastCrossingCost;  // what it costs to displace it: more each time that it was ripped up
  int ChosenInRun = 0;                   // the last run in which it was ripped up for the sake of a candidate cell
};
RouteMemory& MemoryOf(const Connection* connection);  // that of number 0 for one that is not known

// The narrowest track and the smallest via of the run: the map is drawn for them.
struct MapSizes {
  Length TrackWidth = 0, ViaSize = 0;
};

// What copper takes is noted when its net is routed, or every search would measure it anew.
struct TakenCell {
  int index;
  std::uint8_t plane;
  Cover cover;
  std::int16_t times = 1;  // below 0 where it takes a cell only while its net is routed
  auto Place() const { return std::tuple(plane, index, cover); }
};
struct TakenCells {
  std::vector<TakenCell> Cells;
  std::uint32_t Owner = 0;  // as in the map
};

// Clears the map and draws the whole board, with its progress. False when it was aborted.
bool BuildCellMap();

void DrawCopper(const PrimitiveHeader* primitive);
void EraseCopper(const PrimitiveHeader* primitive);  // before it changes or leaves the board

// The connection that can be ripped up to make room where the copper lies; null when there is none.
Connection* RemovableOwner(const PrimitiveHeader* primitive);
void SetConnectionRemovable(Connection* connection, bool removable);  // draws its copper anew

// The copper of the net that is being routed is no obstacle: its pads, vias and tracks are passable, and layers change
// through its holes at no cost. It stays so until another net is routed: as a rule several searches for one follow each
// other.
void OpenNet(Net* net);
// Where its routes lie too near to others, a way through both pays for the net that was routed last.
void ClaimSharedCells();

// Also takes the cells within `growth` of those that a primitive takes, and gives them back. `onlyForVias`: tracks may
// pass, as over a pad of their own net.
void DrawBlockerLarger(const PrimitiveHeader* blocker, Length growth, bool onlyForVias);
void DrawBlockerBack(const PrimitiveHeader* blocker, Length growth, bool onlyForVias);

}  // namespace kdx
