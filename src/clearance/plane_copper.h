// plane_copper.h: the copper that drills and lines leave of an internal plane, as on its film.
#pragma once

#include <cstdint>
#include <vector>

#include "boarddb/pad.h"
#include "common/function_ref.h"
#include "geometry/types.h"

namespace kdx {

// The plane in small squares, of which each piece of copper has its number.
class PlaneCopper {
 public:
  explicit PlaneCopper(int plane);

  // Where the pad's connection to the plane ends. Pads whose copper hangs together have the same piece; 0 is none.
  int PieceAt(const Pad& pad);

 private:
  static constexpr int unnumbered = -1;

  void TakeBoardEdge(const WorldBox& pads);
  void TakeHoles();
  void TakePiecesOnPlane();
  void TakeWithin(const WorldBox& box, FunctionRef<bool(Real, Real)> test);
  void TakeDisc(Real x, Real y, Real radius);
  void TakeLine(Real x1, Real y1, Real x2, Real y2, Real width);
  int NumberAt(Real x, Real y);
  int RootOf(int piece) const;

  int plane_;
  WorldBox area_;
  Real size_;  // of a square
  int columns_, rows_;
  std::vector<std::int32_t> squares_;  // 0: no copper
  std::vector<int> joined_{0};         // to which piece one is joined by pads
};

}  // namespace kdx
