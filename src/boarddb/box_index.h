// box_index.h: where the primitives of a board lie, so that those near a rectangle are found at the cost of what is
// found.
#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <vector>

#include "boarddb/chains.h"
#include "common/function_ref.h"
#include "geometry/distances.h"

namespace kdx {

// A part of the board area with what stands in it. The boxes are kept beside each other: a search reads no record that
// lies elsewhere.
struct BoxSquare {
  struct Entry {
    WorldBox Box;
    PrimitiveHeader* Primitive;  // null when it has gone
  };
  std::vector<Entry> Entries;
  std::uint32_t Gone = 0;  // of these entries
  // Of all boxes that were ever in it or its parts.
  WorldBox Reach{maxCoordinate, maxCoordinate, -maxCoordinate, -maxCoordinate};
  const Net* OnlyNet = nullptr;  // of all that was ever there; null when they have none in common
  std::array<BoxSquare*, 4> Parts{};
  BoxSquare* Tree = nullptr;  // the square that this one is a part of in the end
  std::uint32_t InTree = 0;   // primitives in it and its parts; of the tree's first square only
};

// A tree of squares for each kind and layer. A primitive stands in the smallest square that is as large as its box and
// holds the lower left corner of it. What was linked or changed waits for the next search.
class BoxIndex {
 public:
  void MakeRoom(std::size_t more);       // for so many primitives to wait
  void Add(PrimitiveHeader* primitive);  // takes no memory
  void Remove(PrimitiveHeader* primitive);
  void Clear();

  // All primitives of a kind whose boxes meet `box`, in no order. Vias and components have no layers here. `found`
  // changes nothing on the board. What is on the net `unwanted` may be left out: amid a pour that is nearly everything.
  void Search(RecordKind kind, int layer, const WorldBox& box, FunctionRef<void(PrimitiveHeader*)> found,
              const Net* unwanted = nullptr) {
    if (!waiting_.empty()) PlaceWaiting();
    const BoxSquare& all = trees_[static_cast<std::size_t>(kind)][layer];
    if (IsSearched(all, box, unwanted)) SearchSquare(all, box, found, unwanted);
  }

  // Whether `box` holds all of them.
  bool AreWithin(const WorldBox& box, RecordKind kind, int layer) {
    if (!waiting_.empty()) PlaceWaiting();
    const WorldBox& all = trees_[static_cast<std::size_t>(kind)][layer].Reach;
    return all.X1 >= box.X1 && all.Y1 >= box.Y1 && all.X2 <= box.X2 && all.Y2 <= box.Y2;
  }

 private:
  void PlaceWaiting();
  BoxSquare& SquareFor(const PrimitiveHeader* primitive, const WorldBox& box);
  static bool IsSearched(const BoxSquare& square, const WorldBox& box, const Net* unwanted) {
    return BoxesOverlap(square.Reach, box) && !(unwanted && square.OnlyNet == unwanted);
  }
  static void SearchSquare(const BoxSquare& square, const WorldBox& box, FunctionRef<void(PrimitiveHeader*)> found,
                           const Net* unwanted);

  std::vector<PrimitiveHeader*> waiting_;                       // the last one is first; null when it has gone
  std::size_t room_ = 0;                                        // how many there may be
  std::array<std::array<BoxSquare, layerCount + 1>, 7> trees_;  // by kind, Pad to Component
  std::deque<BoxSquare> squares_;
};

// Has the box of a primitive brought near that is to leave its square soon. The primitive is near already.
inline void FetchBox(const PrimitiveHeader* primitive) {
  if (const BoxSquare* square = primitive->OfBoxes.Square)
    __builtin_prefetch(square->Entries.data() + primitive->OfBoxes.Number - 1, 1);
}

// The box by which a primitive is to be found, as it is now: for a component that of all its parts.
WorldBox GetPlaceBox(PrimitiveHeader* primitive);

}  // namespace kdx
