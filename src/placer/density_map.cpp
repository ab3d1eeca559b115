// density_map.cpp: draws the board into a coarse raster.
#include "placer/density_map.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <new>

#include "boarddb/board.h"
#include "boarddb/connection.h"
#include "boarddb/extents.h"
#include "boarddb/pad.h"
#include "boarddb/via.h"
#include "boarddb/walks.h"
#include "clearance/sweeps.h"
#include "common/progress.h"
#include "common/units.h"

namespace kdx {

namespace {

// Rasters connections, copper and keep-outs into a square grid of small weights, so that crowding
// can be read cell by cell. A builder first fixes the cell size from the board extents, because
// every column and row lookup divides by it. Records then pass through the point, line and
// rectangle methods, which all end in one saturating step that ignores cells off the raster. The
// board map is finally smoothed, while the router map is rescaled to its own fullest cell.
// MeanDensity reads a finished map back.
constexpr int fullestCell = 15;

constexpr bool IsCell(int i) { return i >= 0 && i < densityCells; }

void AddToCell(DensityMap& map, int column, int row, int weight) {
  if (!IsCell(column) || !IsCell(row)) return;
  std::uint8_t& cell = map.Cells[column][row];
  // The sum is formed as int and capped before it is narrowed, so a cell of 14 given 4 more stays
  // at 15 and never wraps.
  cell = static_cast<std::uint8_t>(std::min(cell + weight, fullestCell));
}

}  // namespace

int DensityMap::ColumnOf(Length x) const {
  // Rounding down instead of towards zero matters left of the board: half a cell outside gives -1,
  // which is ignored, where a plain cast would give column 0.
  return static_cast<int>(std::floor((double(x) - GetBoardMinX()) / CellSize));
}
int DensityMap::RowOf(Length y) const { return static_cast<int>(std::floor((double(y) - GetBoardMinY()) / CellSize)); }

void DensityMap::AddPoint(Length x, Length y, int weight) { AddToCell(*this, ColumnOf(x), RowOf(y), weight); }

void DensityMap::AddLine(Length x1, Length y1, Length x2, Length y2, int weight) {
  const int column = ColumnOf(x1), row = RowOf(y1), columns = ColumnOf(x2) - column, rows = RowOf(y2) - row;
  // One step per cell along the longer axis leaves no gaps. From cell (2,1) to (6,3) there are 4
  // steps, which touch (2,1), (3,1), (4,2), (5,3) and (6,3).
  const int steps = std::max(std::abs(columns), std::abs(rows));
  for (int i = 0; i <= steps; ++i) {
    // With both ends in one cell there are no steps, and that cell still gets the weight once.
    const double part = steps ? double(i) / steps : 0;
    AddToCell(*this, column + static_cast<int>(std::nearbyint(columns * part)),
              row + static_cast<int>(std::nearbyint(rows * part)), weight);
  }
}

void DensityMap::AddRectangle(const WorldBox& box, int weight) {
  // Needs a normalised box, as X1 above X2 draws nothing. The 64-bit counter can step past X2
  // without overflow. A box 2.5 cells wide gets 3 upright lines.
  for (std::int64_t x = box.X1; x <= box.X2; x += CellSize)
    AddLine(static_cast<Length>(x), box.Y1, static_cast<Length>(x), box.Y2, 2 * weight);
}

void DensityMap::Smooth() {
  const ProgressPhase phase("Smoothing Density Map", densityCells);
  // The means must come from a copy, or cells already smoothed would leak into their neighbours.
  const auto raw = Cells;
  const auto before = [](int i) { return std::max(i - 1, 0); };
  const auto behind = [](int i) { return std::min(i + 1, densityCells - 1); };
  for (int column = 0; column < densityCells; ++column) {
    for (int row = 0; row < densityCells; ++row) {
      int sum = 0, count = 0;
      // The neighbourhood shrinks at the border, so the divisor is counted: 9 cells inside, 6
      // along an edge, 4 in a corner.
      for (int i = before(column); i <= behind(column); ++i)
        for (int k = before(row); k <= behind(row); ++k, ++count) sum += raw[i][k];
      Cells[column][row] = static_cast<std::uint8_t>(std::nearbyint(double(sum) / count));
    }
    StepProgress();
    if (OperationAborted) return;
  }
}

int DensityMap::MeanDensity(Length x1, Length y1, Length x2, Length y2) const {
  // Unlike adding, reading pulls outside positions to the nearest border cell, so at least one
  // cell is averaged and the divisor is never zero.
  const auto held = [](int i) { return std::clamp(i, 0, densityCells - 1); };
  const int left = held(ColumnOf(std::min(x1, x2))), right = held(ColumnOf(std::max(x1, x2)));
  const int low = held(RowOf(std::min(y1, y2))), high = held(RowOf(std::max(y1, y2)));
  int sum = 0;
  for (int column = left; column <= right; ++column)
    for (int row = low; row <= high; ++row) sum += Cells[column][row];
  return static_cast<int>(std::nearbyint(double(sum) / ((right - left + 1) * (high - low + 1))));
}

namespace {

// Cells as large as asked for, but at least 50 mil and large enough for the whole board.
std::unique_ptr<DensityMap> MakeDensityMap(Length cellSize) {
  std::unique_ptr<DensityMap> map(new (std::nothrow) DensityMap);
  if (!map) return nullptr;
  const double side = std::max(double(GetBoardMaxX()) - GetBoardMinX(), double(GetBoardMaxY()) - GetBoardMinY());
  // Dividing by 250, not 251, puts a point on the far edge of the board into the last column
  // instead of beyond it.
  map->CellSize = std::max({cellSize, ToLength(std::nearbyint(side / (densityCells - 1))), Mil(50)});
  return map;
}

void AddConnectionLine(DensityMap& map, const Connection* connection) {
  const Pad *a = GetConnectionPadA(connection), *b = GetConnectionPadB(connection);
  if (a && b) map.AddLine(a->X, a->Y, b->X, b->Y, 1);
}

void AddPrimitive(DensityMap& map, const PrimitiveHeader* primitive, int heavyWeight) {
  const bool isHeavy = primitive->Layer == MultiLayer || primitive->Layer == KeepOutLayer;
  // Vias pass whatever layer they carry; other records count only on signal layers or on the two
  // heavy ones.
  if (primitive->Kind != RecordKind::Via && !isHeavy && !IsSignalLayer(primitive->Layer)) return;
  const int weight = isHeavy ? heavyWeight : 1;
  switch (primitive->Kind) {
    case RecordKind::Track: {
      const Track* track = static_cast<const Track*>(primitive);
      return map.AddLine(track->X1, track->Y1, track->X2, track->Y2, weight);
    }
    case RecordKind::Fill: {
      const Fill* fill = static_cast<const Fill*>(primitive);
      return map.AddRectangle(NormaliseBox(WorldBox{fill->X1, fill->Y1, fill->X2, fill->Y2}), weight);
    }
    case RecordKind::String:
      return map.AddRectangle(NormaliseBox(GetOwnBox(static_cast<const TextString*>(primitive))), weight);
    case RecordKind::Via: {
      const Via* via = static_cast<const Via*>(primitive);
      return map.AddPoint(via->X, via->Y, IsBlindVia(via) ? 1 : heavyWeight);
    }
    case RecordKind::Pad: {
      const Pad* pad = static_cast<const Pad*>(primitive);
      return map.AddPoint(pad->X, pad->Y, weight);
    }
    default: return;
  }
}

// What counts for all signal layers in use.
int HeavyWeight() {
  SurveyLayerUse();
  int used = 0;
  for (int layer = TopLayer; layer <= BottomLayer; ++layer) used += IsLayerUsed(layer);
  // The lower bound keeps heavy items from weighing nothing when no layer is used; with two used
  // layers they weigh 4.
  return 2 * std::max(used, 1);
}

}  // namespace

std::unique_ptr<DensityMap> BuildDensityMap() {
  ComputeBoardExtents();
  std::unique_ptr<DensityMap> map = MakeDensityMap(0);
  if (!map) return nullptr;
  const int heavyWeight = HeavyWeight();
  int total = 0;
  ForEachPrimitive([&](PrimitiveHeader*) { ++total; });
  {
    // The inner block ends this phase before Smooth opens its own.
    const ProgressPhase phase("Building Density Map", total);
    ForEachConnection([&](Connection* connection) { AddConnectionLine(*map, connection); });
    ForEachPrimitive([&](PrimitiveHeader* primitive) {
      // After an abort the walk still visits the rest, but each visit returns at once.
      if (OperationAborted) return;
      AddPrimitive(*map, primitive, heavyWeight);
      StepProgress();
    });
  }
  if (!OperationAborted) map->Smooth();
  return OperationAborted ? nullptr : std::move(map);
}

std::unique_ptr<DensityMap> BuildRouterDensityMap(Length cellSize) {
  std::unique_ptr<DensityMap> map = MakeDensityMap(cellSize);
  if (!map) return nullptr;
  const int heavyWeight = HeavyWeight();
  ForEachConnectionInList([&](Connection* connection) { AddConnectionLine(*map, connection); }, GetParkedConnections());
  ForEachOwnedPad([&](Pad* pad) { AddPrimitive(*map, pad, heavyWeight); });
  // Starting at 1 avoids a division by zero on an empty map.
  int fullest = 1;
  for (const auto& column : map->Cells)
    fullest = std::max<int>(fullest, *std::max_element(column.begin(), column.end()));
  // Integer division rounds down: with a fullest cell of 15, a 7 becomes 3 and a 1 becomes 0.
  for (auto& column : map->Cells)
    for (std::uint8_t& cell : column) cell = static_cast<std::uint8_t>(cell * 8 / fullest);
  return map;
}

}  // namespace kdx
