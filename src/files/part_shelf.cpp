// part_shelf.cpp: puts new parts in columns.
#include "files/part_shelf.h"

#include <algorithm>
#include <cmath>

#include "boarddb/board.h"
#include "boarddb/extents.h"

namespace kdx {

namespace {

constexpr Length gap = Mil(100), leastColumn = Mil(2000);

// Texts count only while they are shown; hidden ones take no room on the shelf.
WorldBox BoxWithTexts(const Component* part) {
  WorldBox box = GetOwnBox(part);
  if (part->ShowDesignator) box = UnionBox(box, GetOwnBox(part->Designator));
  if (part->ShowComment) box = UnionBox(box, GetOwnBox(part->Comment));
  return box;
}

}  // namespace

PartShelf::PartShelf() : next_{GetLocationX(), GetLocationY()}, bottom_(next_.Y) {
  if (ComputeBoardExtents()) {
    next_ = {ToLength(double(GetBoardMaxX()) + 2 * gap), GetBoardMaxY()};
    bottom_ = GetBoardMinY();
  }
  // With the top at 2000 mils or more, a column of the least height still ends at 0 or above.
  top_ = next_.Y = std::max(next_.Y, leastColumn);
  bottom_ = std::min(bottom_, top_ - leastColumn);
  left_ = right_ = next_.X;
}

WorldPoint PartShelf::PlaceFor(const Component* part) {
  const WorldBox box = BoxWithTexts(part);
  const double width = double(box.X2) - box.X1, height = double(box.Y2) - box.Y1;
  // A column that is still empty takes its part whatever the height, or a very high part would
  // find no place. With each new column the bottom may sink to half the shelf's width below the
  // top: 6000 mils of width give columns of 3000, but none goes below 0.
  if (next_.Y < top_ && next_.Y - height < bottom_) {
    next_ = {ToLength(std::int64_t{right_} + gap), top_};
    // Low columns of many parts would reach the edge of what a board can be.
    bottom_ = std::max(0, std::min(bottom_, top_ - (right_ - left_) / 2));
  }
  // The location is on the grid.
  const auto snap = [](Length location, double place, double (*round)(double)) {
    return ToLength(location + round((place - location) / GetSnapGrid()) * GetSnapGrid());
  };
  // Snapping moves a part only right and down, away from the parts already placed. The box is
  // relative to the reference point, hence the subtraction.
  const WorldPoint place{snap(GetLocationX(), double(next_.X) - box.X1, std::ceil),
                         snap(GetLocationY(), double(next_.Y) - box.Y2, std::floor)};
  // Snapping may have moved the part by up to one grid step to the right.
  right_ = std::max(right_, ToLength(double(next_.X) + width + GetSnapGrid()));
  next_.Y = ToLength(double(place.Y) + box.Y1 - gap);
  return place;
}

}  // namespace kdx
