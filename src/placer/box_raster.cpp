// box_raster.cpp: each cell has a chain of the boxes that reach into it.
#include "placer/box_raster.h"

namespace kdx {

BoxRaster::BoxRaster(const WorldBox& area) : origin_{area.X1, area.Y1} {
  const std::int64_t extent = std::max(std::int64_t{area.X2} - area.X1, std::int64_t{area.Y2} - area.Y1);
  while (extent >> shift_ >= side) ++shift_;
  Clear();
}

void BoxRaster::Clear() {
  first_.fill(-1);
  entries_.clear();
}

void BoxRaster::Add(const WorldBox& box, int owner) {
  const Cells cells = CellsOf(box);
  for (int row = cells.Y1; row <= cells.Y2; ++row)
    for (int column = cells.X1; column <= cells.X2; ++column) {
      int& first = first_[row * side + column];
      entries_.push_back({box, owner, first});
      first = int(entries_.size()) - 1;
    }
}

}  // namespace kdx
