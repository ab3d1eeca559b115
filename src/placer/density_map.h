// density_map.h: how crowded the board is, cell by cell.
#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "boarddb/records.h"

namespace kdx {

inline constexpr int densityCells = 251;  // on each axis

// Cells count from the lower left corner of the board area; what lies beyond them is ignored.
struct DensityMap {
  std::array<std::array<std::uint8_t, densityCells>, densityCells> Cells{};  // by column and row
  Length CellSize = 0;

  int ColumnOf(Length x) const;
  int RowOf(Length y) const;
  void AddPoint(Length x, Length y, int weight);
  void AddLine(Length x1, Length y1, Length x2, Length y2, int weight);
  void AddRectangle(const WorldBox& box, int weight);
  void Smooth();  // every inner cell becomes the mean of its neighbourhood, with its progress
  int MeanDensity(Length x1, Length y1, Length x2, Length y2) const;
};

// Of everything on the board, with values from 0 to 15. Null without memory or after an abort.
std::unique_ptr<DensityMap> BuildDensityMap();
// Of the parked connections and the pads of components alone, with values from 0 to 8.
std::unique_ptr<DensityMap> BuildRouterDensityMap(Length cellSize);

}  // namespace kdx
