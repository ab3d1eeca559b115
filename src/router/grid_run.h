// grid_run.h: what the grid router holds while it works.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <unordered_map>
#include <vector>

#include "router/cell_map.h"
#include "router/copper_cells.h"
#include "router/fixed_copper.h"
#include "router/move_costs.h"
#include "router/move_tests.h"
#include "router/obstacle_table.h"
#include "router/path_search.h"
#include "router/rip_up_tree.h"

namespace kdx {

struct GridRun {
  CellMap Cells;
  std::optional<WorldBox> Part;  // of the board that the map holds; without one it is the whole
  ObstacleTable Obstacles;
  MoveTests Moves;
  MapSizes Sizes;
  std::vector<RouteMemory> Memory;                    // by the numbers of the connections
  std::unordered_map<const void*, TakenCells> Noted;  // of a piece of copper, or of all poured copper of a net
  TakenCells* Notes = nullptr;                        // being written
  Net* OpenNet = nullptr;                             // its copper is no obstacle
  std::size_t OpenPieces = 0;                         // that it had when it was opened
  std::vector<WorldBox> Unclaimed;                    // where copper came or went since it has claimed its cells
  FixedCopperOfBoard Fixed;

  RouteCostBlock Costs;
  RouteHabits Habits;
  MoveCostTables Tables;
  std::array<int, 4> PreferredLayers{};  // by the way that a connection runs

  std::uint32_t Searches = 0;
  std::int64_t Work = 0;             // of all searches, in expansions of cells
  std::vector<TouchedCell> Touched;  // by the present search
  RipUpTree Candidates;
};
extern GridRun gridRun;

}  // namespace kdx
