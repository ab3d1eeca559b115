// cell_map.cpp: what it costs the grid router to draw a large board into its cells.
#include "router/cell_map.h"

#include "boarddb/extents.h"
#include "boarddb/settings.h"
#include "common/units.h"
#include "router/grid_run.h"
#include "router/route_grid.h"
#include "router/route_run.h"
#include "support/bench_board.h"
#include "support/measure.h"

using namespace kdx;

// BuildCellMap draws the bench board into the router's cells, and the best of three runs is held
// against a limit of one second.
int main() {
  MakeBenchBoard();
  ComputeBoardExtents();
  RouterSettings& settings = GetRouterSettings();
  settings.RouteGrid = Mil(20);
  // No routing run is started here, so what one would work with is filled in by hand: the two
  // sizes and a single empty element of Memory.
  gridRun.Sizes = {settings.TrackWidth, settings.ViaSize};
  gridRun.Memory.assign(1, {});
  const double seconds = BestOf(3, [] {
    // Eleven cells more than the board's extents on each side.
    const CellBox area{BoardToCell(GetBoardMinX()) - 11, BoardToCell(GetBoardMinY()) - 11,
                       BoardToCell(GetBoardMaxX()) + 11, BoardToCell(GetBoardMaxY()) + 11};
    // The via plane is asked for by name, beside the routing layers. Choose is part of the time
    // measured.
    gridRun.Cells.Choose(area, [](int plane) { return plane == viaPlane || IsRoutingLayer(plane); });
    BuildCellMap();
  });
  std::printf("%.0f x %.0f inches\n", (double(GetBoardMaxX()) - GetBoardMinX()) / Mil(1000),
              (double(GetBoardMaxY()) - GetBoardMinY()) / Mil(1000));
  return Report("Cell map of 100,000 tracks on a 20 mil grid", seconds, "s", 1) ? 0 : 1;
}
