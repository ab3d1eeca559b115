// box_raster.h: boxes by the cells of a coarse raster, so that those that a box overlaps are found at once.
#pragma once

#include <algorithm>
#include <array>
#include <vector>

#include "geometry/types.h"

namespace kdx {

class BoxRaster {
 public:
  explicit BoxRaster(const WorldBox& area);  // what lies beyond it counts, too, but is slower to find
  void Clear();
  void Add(const WorldBox& box, int owner);

  std::size_t Count() const { return entries_.size(); }  // one for each cell that a box reaches into

  // Whether one that overlaps the box is accepted by its owner. The same one may be asked for several times.
  template <class Accept>
  bool HasOverlap(const WorldBox& box, const Accept& accept) const {
    const Cells cells = CellsOf(box);
    for (int row = cells.Y1; row <= cells.Y2; ++row)
      for (int column = cells.X1; column <= cells.X2; ++column)
        for (int n = first_[row * side + column]; n >= 0; n = entries_[n].Next) {
          const auto& [other, owner, next] = entries_[n];
          if (other.X1 < box.X2 && box.X1 < other.X2 && other.Y1 < box.Y2 && box.Y1 < other.Y2 && accept(owner))
            return true;
        }
    return false;
  }

 private:
  static constexpr int side = 32;
  struct Cells {
    int X1, Y1, X2, Y2;
  };
  struct Entry {
    WorldBox Box;
    int Owner, Next;  // Next: of the same cell; -1: none
  };
  int CellOf(Length place, Length origin) const {
    return int(std::clamp<std::int64_t>((std::int64_t{place} - origin) >> shift_, 0, side - 1));
  }
  Cells CellsOf(const WorldBox& box) const {
    return {CellOf(box.X1, origin_.X), CellOf(box.Y1, origin_.Y), CellOf(box.X2, origin_.X), CellOf(box.Y2, origin_.Y)};
  }

  WorldPoint origin_;
  int shift_ = 0;
  std::array<int, side * side> first_;  // entry of each cell
  std::vector<Entry> entries_;
};

}  // namespace kdx
