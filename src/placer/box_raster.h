// box_raster.h: boxes by the cells of a coarse raster, so that those that a box overlaps are found at once.
#pragma once

#include <algorithm>
#include <vector>

#include "geometry/types.h"

namespace kdx {

class BoxRaster {
 public:
  // What lies beyond the area counts, too, but is slower to find. `boxes`: about as many as there will be.
  explicit BoxRaster(const WorldBox& area, std::size_t boxes = 0);
  void Clear();
  void Add(const WorldBox& box, int owner);

  // Of entries: a box has one in each cell that it reaches into, a large one only one.
  std::size_t Count() const { return entries_.size(); }

  // Whether one that overlaps the box is accepted by its owner. The same one may be asked for several times.
  template <class Accept>
  bool HasOverlap(const WorldBox& box, const Accept& accept) const {
    const Cells cells = CellsOf(box);
    for (int row = cells.Y1; row <= cells.Y2; ++row)
      for (int column = cells.X1; column <= cells.X2; ++column)
        if (HasOverlapIn(first_[row * side_ + column], box, accept)) return true;
    return HasOverlapIn(firstLarge_, box, accept);
  }

  std::vector<int> OwnersIn(const WorldBox& box) const;  // of those that overlap it, each once, in their order

 private:
  struct Cells {
    int X1, Y1, X2, Y2;
  };
  struct Entry {
    WorldBox Box;
    int Owner, Next;  // Next: of the same cell; -1: none
  };
  template <class Accept>
  bool HasOverlapIn(int first, const WorldBox& box, const Accept& accept) const {
    for (int n = first; n >= 0; n = entries_[n].Next) {
      const auto& [other, owner, next] = entries_[n];
      if (other.X1 < box.X2 && box.X1 < other.X2 && other.Y1 < box.Y2 && box.Y1 < other.Y2 && accept(owner))
        return true;
    }
    return false;
  }
  int CellOf(Length place, Length origin) const {
    return int(std::clamp<std::int64_t>((std::int64_t{place} - origin) >> shift_, 0, side_ - 1));
  }
  Cells CellsOf(const WorldBox& box) const {
    return {CellOf(box.X1, origin_.X), CellOf(box.Y1, origin_.Y), CellOf(box.X2, origin_.X), CellOf(box.Y2, origin_.Y)};
  }

  WorldPoint origin_;
  int side_, shift_ = 0;
  std::vector<int> first_;  // entry of each cell
  int firstLarge_ = -1;     // of the boxes that would stand in a great part of the cells
  std::vector<Entry> entries_;
};

// Boxes that move about. Where one was before, it may still be found for a while: whoever asks has to look.
class MovingBoxes {
 public:
  MovingBoxes(const WorldBox& area, std::size_t count) : boxes_(count), raster_(area, count) {}
  void Set(int number, const WorldBox& box);
  const WorldBox& operator[](int number) const { return boxes_[number]; }
  const BoxRaster& Raster() const { return raster_; }

 private:
  std::vector<WorldBox> boxes_;
  BoxRaster raster_;
  std::size_t fewest_ = 0;  // entries, without those of places before
};

}  // namespace kdx
