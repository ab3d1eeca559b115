// box_index.h: where the primitives of a board lie, so that those near a rectangle are found at the cost of what is
// found.
#pragma once

#include <array>
#include <deque>

#include "boarddb/chains.h"
#include "common/function_ref.h"
#include "geometry/distances.h"

namespace kdx {

// A tree of squares for each kind and layer. A primitive stands in the smallest square that is as large as its box and
// holds the lower left corner of it. What was linked or changed waits in a chain for the next search.
class BoxIndex {
 public:
  void Add(PrimitiveHeader* primitive);
  static void Remove(PrimitiveHeader* primitive);
  void Clear();

  // All primitives of a kind whose boxes meet `box`, in no order. Vias and components have no layers here.
  void Search(RecordKind kind, int layer, const WorldBox& box, FunctionRef<void(PrimitiveHeader*)> found) {
    if (waiting_) PlaceWaiting();
    SearchSquare(trees_[static_cast<std::size_t>(kind)][layer], box, found);
  }

 private:
  struct Square {
    PrimitiveHeader* First = nullptr;
    // Of all boxes that were ever in it or its parts.
    WorldBox Reach{maxCoordinate, maxCoordinate, -maxCoordinate, -maxCoordinate};
    std::array<Square*, 4> Parts{};
  };

  void PlaceWaiting();
  Square& SquareFor(RecordKind kind, int layer, const WorldBox& box);
  static void SearchSquare(const Square& square, const WorldBox& box, FunctionRef<void(PrimitiveHeader*)> found) {
    if (BoxesOverlap(square.Reach, box)) SearchWithin(square, box, found);
  }
  static void SearchWithin(const Square& square, const WorldBox& box, FunctionRef<void(PrimitiveHeader*)> found);

  PrimitiveHeader* waiting_ = nullptr;
  std::array<std::array<Square, layerCount + 1>, 7> trees_;  // by kind, Pad to Component
  std::deque<Square> squares_;
};

// The box by which a primitive is found: for a component that of all its parts.
WorldBox GetPlaceBox(PrimitiveHeader* primitive);

}  // namespace kdx
