// free_positions.h: where a component can go among what already lies on the board.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "geometry/types.h"
#include "placer/box_raster.h"

namespace kdx {

// The settings of the board, held to what can be entered: files may say otherwise.
Length GetPlacementGrid();
Length GetPlacementClearance(bool isLarge);  // between components
Length LeastPlacementClearance();            // that of their pads

// The grid as it was entered: in millimetres it falls between two units, and in steps of whole ones 60 mm
// become 59.9999.
double GetExactPlacementGrid();
// The place there of what stands on the grid of whole units.
WorldPoint OnExactGrid(WorldPoint place);

// Boxes of what is to be placed are given about its reference point, which comes to lie on the grid.
class FreePositions {
 public:
  explicit FreePositions(Length grid) : grid_(grid) {}

  void Start(const WorldBox& area);  // nothing is occupied
  void Occupy(const WorldBox& box);
  void RaiseTop(Length top);
  const WorldBox& Area() const { return area_; }
  Length Grid() const { return grid_; }

  // To the left and right of a vertical line, the nearer the better; then near the target.
  std::optional<WorldPoint> FindBesideLine(const WorldBox& box, Length lineX, WorldPoint target) const;

  // Beside what is occupied and inside the area, where it costs least to reach the target. Places beside one of the
  // neighbours come first.
  std::optional<WorldPoint> Find(const WorldBox& box, WorldPoint target,
                                 std::span<const WorldBox> neighbours = {}) const;

  Length SnapNearest(Length value) const;
  Length SnapUp(Length value) const;
  Length SnapBest(Length value) const;  // up, when that is nearer

 private:
  bool IsFree(const WorldBox& box, WorldPoint at, bool insideArea) const;

  const Length grid_;
  WorldBox area_;
  std::vector<WorldBox> occupied_;
  BoxRaster raster_{{}};  // of the same
};

}  // namespace kdx
