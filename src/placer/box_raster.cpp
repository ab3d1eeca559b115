// box_raster.cpp: each cell has a chain of the boxes that reach into it.
#include "placer/box_raster.h"

namespace kdx {

namespace {

// Finds boxes by the cells that they reach into. Each entry links to the one added before it in
// the same cell, and very large boxes share a separate chain that each query also walks.
// MovingBoxes adds a box anew when it moves and rebuilds the raster once outdated entries prevail.
constexpr int leastSide = 32, mostSide = 256;  // cells
constexpr std::size_t mostGrowth = 4;          // until places before are forgotten

}  // namespace

// For 5000 boxes the side doubles from 32 to 128. An extent of 100000 then needs a shift of 10,
// thus cells of 1024.
BoxRaster::BoxRaster(const WorldBox& area, std::size_t boxes) : origin_{area.X1, area.Y1}, side_(leastSide) {
  while (std::size_t(side_) * std::size_t(side_) < boxes && side_ < mostSide) side_ *= 2;
  const std::int64_t extent = std::max(std::int64_t{area.X2} - area.X1, std::int64_t{area.Y2} - area.Y1);
  while (extent >> shift_ >= side_) ++shift_;
  Clear();
}

void BoxRaster::Clear() {
  first_.assign(std::size_t(side_) * std::size_t(side_), -1);
  firstLarge_ = -1;
  entries_.clear();
}

void BoxRaster::Add(const WorldBox& box, int owner) {
  const auto addTo = [&](int& first) {
    entries_.push_back({box, owner, first});
    first = int(entries_.size()) - 1;
  };
  const Cells cells = CellsOf(box);
  // Saves entries: on a side of 128, a box over 129 cells gets one.
  if ((cells.X2 - cells.X1 + 1) * (cells.Y2 - cells.Y1 + 1) > side_) return addTo(firstLarge_);
  for (int row = cells.Y1; row <= cells.Y2; ++row)
    for (int column = cells.X1; column <= cells.X2; ++column) addTo(first_[row * side_ + column]);
}

std::vector<int> BoxRaster::OwnersIn(const WorldBox& box) const {
  std::vector<int> owners;
  // Refusing each owner keeps the search going to the end.
  HasOverlap(box, [&](int owner) { return owners.push_back(owner), false; });
  std::sort(owners.begin(), owners.end());
  owners.erase(std::unique(owners.begin(), owners.end()), owners.end());
  return owners;
}

void MovingBoxes::Set(int number, const WorldBox& box) {
  boxes_[number] = box;
  raster_.Add(box, number);
  // Before the first rebuild fewest_ is 0, so the number of boxes sets the limit.
  if (raster_.Count() <= mostGrowth * std::max(fewest_, boxes_.size())) return;
  raster_.Clear();
  for (int n = 0; n < int(boxes_.size()); ++n) raster_.Add(boxes_[n], n);
  fewest_ = raster_.Count();
}

}  // namespace kdx
