// copper_cells.h: draws copper into the cell map: the cells in which the centre line of a new track, or a new via, may
// not lie. The rule is that of the clearance tests which every path must pass in the end.
#pragma once

#include <vector>

#include "boarddb/records.h"

namespace kdx {

// What the grid router knows of a connection, by the connection's number from 1 on.
struct RouteMemory {
  kdx::Connection* Connection = nullptr;
  bool Removable = false;  // its copper is drawn as such
  int TimesRippedUp = 0;
  int ChosenInRun = 0;  // the last run in which it was ripped up for the sake of a candidate cell
};
extern std::vector<RouteMemory> routeMemory;
RouteMemory& MemoryOf(const Connection* connection);  // that of number 0 for one that is not known

// What it costs to displace a connection: more each time that it was ripped up.
inline int GetCrossingCost(const RouteMemory& memory) { return 60 + 30 * memory.TimesRippedUp; }

// The narrowest track and the smallest via of the run: the map is drawn for them.
struct MapSizes {
  Length TrackWidth = 0, ViaSize = 0;
};
extern MapSizes mapSizes;

// Clears the map and draws the whole board, with its progress. False when it was aborted.
bool BuildCellMap();
void ForgetPouredCells();  // which it keeps of nets that are routed

void DrawCopper(const PrimitiveHeader* primitive);
void EraseCopper(const PrimitiveHeader* primitive);  // before it changes or leaves the board

// The connection that can be ripped up to make room where the copper lies; null when there is none.
Connection* RemovableOwner(const PrimitiveHeader* primitive);
void SetConnectionRemovable(Connection* connection, bool removable);  // draws its copper anew

// While a connection is being routed, the copper of its net is no obstacle: its pads, vias and tracks are passable, and
// layers change through its holes at no cost.
void MarkOwnNet(Net* net);
void BlockOwnNet();  // puts it back

// Also takes the cells within `growth` of those that a primitive takes, and gives them back. `onlyForVias`: tracks may
// pass, as over a pad of their own net.
void DrawBlockerLarger(const PrimitiveHeader* blocker, Length growth, bool onlyForVias);
void DrawBlockerBack(const PrimitiveHeader* blocker, Length growth, bool onlyForVias);

}  // namespace kdx
