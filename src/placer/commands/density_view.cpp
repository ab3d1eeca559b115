// density_view.cpp: paints the density map over the board.
#include "placer/commands/density_view.h"

#include <algorithm>

#include "boarddb/board.h"
#include "common/cursor.h"
#include "placer/density_map.h"
#include "view/draw_state.h"
#include "view/shapes.h"

namespace kdx {

namespace {

// Nine colours from green over yellow to red. Means beyond them are rare.
Colour ColourOf(int density) {
  constexpr int fullest = 9;
  const auto part = [](int steps) { return std::clamp(steps * 2 * 255 / (fullest - 1), 0, 255); };
  return Rgb(part(density - 1), part(fullest - density), 0);
}

}  // namespace

void ShowDensityMapCommand() {
  const BusyCursor busy;
  const auto map = BuildDensityMap();
  if (!map) return;
  SetDrawMode(CopyMode);
  for (int column = 0; column < densityCells; ++column)
    for (int row = 0; row < densityCells; ++row) {
      if (map->Cells[column][row] == 0) continue;
      const Length x = ToLength(GetBoardMinX() + std::int64_t{column} * map->CellSize);
      const Length y = ToLength(GetBoardMinY() + std::int64_t{row} * map->CellSize);
      if (x > GetBoardMaxX() || y > GetBoardMaxY()) continue;
      SetDrawColour(ColourOf(map->Cells[column][row]));
      DrawWorldRect(x, y, x + map->CellSize, y + map->CellSize);
    }
  ResetDrawState();
}

}  // namespace kdx
