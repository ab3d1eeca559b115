// cell_map.h: the cells of the route grid as the grid router sees them: what may be entered, layer by layer.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>

namespace kdx {

// What a cell holds. The search writes its marks over these and takes them back.
enum CellCode : std::uint8_t {
  FreeCell = 0,  // 1 to 8: reached by a move in that direction (move_costs.h)
  OwnCopper = 10,
  StartMark = 12,
  TargetCell = 13,
  OwnVia = 14,  // layers change here without a new via
  Blocked = 15,
  Removable = 17,    // taken by a connection that may be ripped up
  LayerChange = 19,  // 20 to 35: reached from the layer that is added
  OwnPad = 52,       // as OwnVia
};

// The ways in which copper takes a cell, or marks it as copper of the net that is being routed; the stronger one first.
enum class Cover : std::uint8_t { Fixed, Removable, OwnPad, OwnVia, OwnCopper };

// Planes: 0 the sites of through vias, 1 to 16 the signal layers, 17 to 32 how near each of these comes to copper.
inline constexpr int viaPlane = 0, hugPlaneOf1 = 17, planeCount = 33;

struct CellBox {
  int X1 = 0, Y1 = 0, X2 = -1, Y2 = -1;
};

// Coordinates are cells of the board as it lies during the run. Cells outside read as Blocked, and writing them does
// nothing.
class CellMap {
 public:
  // All cells are free. False, and no map, when it would be too large or there is no memory: the message has been
  // shown.
  bool Choose(const CellBox& area, bool (*hasPlane)(int plane));
  void Free();

  const CellBox& Area() const { return area_; }
  int Width() const { return width_; }
  bool Has(int x, int y) const { return x >= area_.X1 && x <= area_.X2 && y >= area_.Y1 && y <= area_.Y2; }
  bool HasPlane(int plane) const { return planes_[plane].codes; }
  int IndexOf(int x, int y) const { return (y - area_.Y1) * width_ + (x - area_.X1); }

  std::uint8_t Read(int plane, int x, int y) const {
    return Has(x, y) && HasPlane(plane) ? planes_[plane].codes[IndexOf(x, y)] : std::uint8_t{Blocked};
  }
  std::uint8_t* Codes(int plane) { return planes_[plane].codes; }

  // Copper is counted in each cell that it takes, so that taking it away leaves what other pieces take. `owner`: the
  // number of the connection that may be ripped up.
  void Add(int plane, int index, Cover cover, std::uint32_t owner);
  void Remove(int plane, int index, Cover cover);
  // The connection that pays for a removable cell: the one whose copper was drawn last, unless another is set.
  std::uint32_t OwnerAt(int plane, int index) const { return planes_[plane].owners[index]; }
  int CountRemovable(int plane, int index) const;  // the pieces of copper that take the cell and may be ripped up
  void SetOwner(int plane, int index, std::uint32_t owner) { planes_[plane].owners[index] = owner; }

  // For each direction a bit: whether the move that leads here may come too near to something, though both its cells
  // are free. The bit stays when the copper goes, until a search finds none there.
  std::uint8_t* TightMoves(int plane) { return planes_[plane].tightMoves; }

  // A sign of all copper that lies so near to a cell that it may be in the way of moves there.
  std::uint32_t* Surroundings(int plane) { return planes_[plane].surroundings; }

  // What a place costs since several connections wanted it at the same time. Each time it gets dearer.
  std::uint16_t* Contested(int plane) { return planes_[plane].contested; }

  // Of a signal layer: the least cost at which a search has reached a cell so far.
  struct ReachedCell {
    std::uint32_t Search;  // its number
    std::int32_t Cost;
  };
  ReachedCell* Reached(int plane) { return planes_[plane].reached; }

 private:
  struct Plane {
    ReachedCell* reached = nullptr;
    std::uint64_t* covers = nullptr;  // a count in 12 bits for each way
    std::uint32_t* owners = nullptr;
    std::uint32_t* surroundings = nullptr;
    std::uint16_t* contested = nullptr;
    std::uint8_t* codes = nullptr;
    std::uint8_t* tightMoves = nullptr;
  };
  bool Allocate(int plane);
  struct Release {
    void operator()(void* memory) const;
  };

  CellBox area_;
  int width_ = 0;
  std::size_t cells_ = 0;
  std::array<Plane, planeCount> planes_;
  std::array<std::unique_ptr<void, Release>, planeCount> memory_;
};

}  // namespace kdx
