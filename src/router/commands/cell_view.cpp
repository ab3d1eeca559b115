// cell_view.cpp: shows the cells of the grid router on the board while it works.
#include "router/commands/cell_view.h"

#include <algorithm>
#include <cstdint>

#include "boarddb/board.h"
#include "platform/clock.h"
#include "platform/event_loop.h"
#include "router/grid_run.h"
#include "router/route_grid.h"
#include "router/route_run.h"
#include "view/draw_state.h"
#include "view/layer_colours.h"
#include "view/repaint.h"
#include "view/shapes.h"

namespace kdx {

namespace {

// Paints the cells of the running grid router over the picture of the board. ToggleCellView puts
// ShowCells into a slot of the route run or takes it out; while it is there, each call redraws the
// board and then dots the taken cells layer by layer, unless the last picture is younger than the
// interval.
constexpr int interval = 500;  // milliseconds between two pictures

Colour Brighter(Colour colour) {
  // Half of the channel on top of 128 still fits a byte: 0 becomes 128, 255 stays 255.
  const auto lift = [&](int shift) { return 128 + static_cast<int>(colour >> shift & 255) / 2; };
  return Rgb(lift(0), lift(8), lift(16));
}

void DrawLayerCells(int layer) {
  const WorldBox view = GetViewRect();
  const CellBox& area = gridRun.Cells.Area();
  const int x1 = std::max(BoardToCell(view.X1), area.X1), x2 = std::min(BoardToCell(view.X2), area.X2);
  const int y1 = std::max(BoardToCell(view.Y1), area.Y1), y2 = std::min(BoardToCell(view.Y2), area.Y2);
  const Colour colour = GetLayerColour(layer);
  for (int y = y1; y <= y2; ++y)
    for (int x = x1; x <= x2; ++x) {
      const int code = gridRun.Cells.Read(layer, x, y);
      if (code != Removable && code != Blocked) continue;
      SetDrawColour(code == Removable ? Brighter(colour) : colour);
      DrawWorldDot(CellToBoard(x), CellToBoard(y));
    }
}

void ShowCells() {
  static std::int64_t next = 0;
  if (SteadyMilliseconds() < next) return;
  RedrawWholeView();
  SetDrawMode(CopyMode);
  for (int layer = TopLayer; layer <= BottomLayer; ++layer)
    if (gridRun.Cells.HasPlane(layer)) DrawLayerCells(layer);
  ResetDrawState();
  RepaintWindows();
  // Counted from the end of the drawing, so the router gets a full interval however long a picture
  // takes.
  next = SteadyMilliseconds() + interval;
}

}  // namespace

void ToggleCellView() {
  if (routeRunSlots.ShowCells) {
    routeRunSlots.ShowCells = nullptr;
    RedrawWholeView();
  } else {
    routeRunSlots.ShowCells = ShowCells;
  }
}

}  // namespace kdx
