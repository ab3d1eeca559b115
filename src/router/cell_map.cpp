// cell_map.cpp: the memory of the cells, and the counts behind their codes.
#include "router/cell_map.h"

#include <algorithm>
#include <bit>
#include <cstdlib>

#include "common/messages.h"

namespace kdx {

namespace {

constexpr std::int64_t mostCells = 256'000'000;  // of all planes
// Five ways of 12 bits take 60 of the 64 bits, and each count stops at 4095.
constexpr int coverBits = 12;
constexpr std::uint64_t mostCovers = (1 << coverBits) - 1;

struct PlaneBytes {
  int reached, counts, codes;  // of a cell
  int Sum() const { return reached + counts + codes; }
};

// A cell takes 8 + 18 + 2 = 28 bytes on a signal layer, 20 on the via plane, which has no reached
// costs, and 1 on the planes from hugPlaneOf1 on.
PlaneBytes BytesOf(int plane) {
  if (plane >= hugPlaneOf1) return {0, 0, 1};
  return {plane == viaPlane ? 0 : int{sizeof(CellMap::ReachedCell)},
          sizeof(std::uint64_t) + 2 * sizeof(std::uint32_t) + sizeof(std::uint16_t), 2};
}

std::uint8_t CodeOfCovers(std::uint64_t covers) {
  static constexpr CellCode codes[] = {Blocked, Removable, OwnPad, OwnVia, OwnCopper};
  // The lowest bit set belongs to the strongest way present: two covers by OwnVia alone set bit
  // 37, and 37 / 12 = 3 picks its code. The table must therefore keep the order of Cover.
  return covers ? codes[std::countr_zero(covers) / coverBits] : FreeCell;
}

}  // namespace

void CellMap::Release::operator()(void* memory) const { std::free(memory); }

// Fresh memory from the system is zero, and pages that nothing touches cost nothing.
bool CellMap::Allocate(int plane) {
  const PlaneBytes bytes = BytesOf(plane);
  std::byte* at = static_cast<std::byte*>(std::calloc(cells_, bytes.Sum()));
  memory_[plane].reset(at);
  if (!at) return false;
  // One block holds all arrays of the plane. Those with larger elements come first, which keeps
  // each aligned for any number of cells.
  Plane& p = planes_[plane];
  if (bytes.reached) p.reached = reinterpret_cast<ReachedCell*>(at);
  at += cells_ * bytes.reached;
  if (bytes.counts) {
    p.covers = reinterpret_cast<std::uint64_t*>(at);
    p.owners = reinterpret_cast<std::uint32_t*>(p.covers + cells_);
    p.surroundings = p.owners + cells_;
    p.contested = reinterpret_cast<std::uint16_t*>(p.surroundings + cells_);
  }
  at += cells_ * bytes.counts;
  p.codes = reinterpret_cast<std::uint8_t*>(at);
  if (bytes.codes > 1) p.tightMoves = p.codes + cells_;
  return true;
}

bool CellMap::Choose(const CellBox& area, bool (*hasPlane)(int plane)) {
  Free();
  const std::int64_t width = std::int64_t{area.X2} - area.X1 + 1, height = std::int64_t{area.Y2} - area.Y1 + 1;
  std::int64_t planes = 0;
  for (int plane = 0; plane < planeCount; ++plane) planes += hasPlane(plane);
  // The sides are checked before they are multiplied: two sides below 256 million and 33 planes
  // stay within 64 bits. An empty box has a width of 0 and is refused.
  bool isThere = width > 0 && height > 0 && width < mostCells && height < mostCells &&
                 width * height * std::max<std::int64_t>(planes, 1) <= mostCells;
  area_ = area;
  width_ = static_cast<int>(width);
  cells_ = static_cast<std::size_t>(width * height);
  for (int plane = 0; plane < planeCount && isThere; ++plane)
    if (hasPlane(plane)) isThere = Allocate(plane);
  if (isThere) return true;
  Free();
  ShowOutOfMemoryMessage();
  return false;
}

void CellMap::Free() {
  for (auto& memory : memory_) memory.reset();
  // These pointers lead into the memory just freed. Without codes, HasPlane is false and Read
  // gives Blocked.
  planes_ = {};
  area_ = {};
  width_ = 0;
  cells_ = 0;
}

int CellMap::CountRemovable(int plane, int index) const {
  return static_cast<int>(planes_[plane].covers[index] >> coverBits * static_cast<int>(Cover::Removable) & mostCovers);
}

// A count that has reached its limit stays there: the cell is then taken until the map is built anew.
void CellMap::Add(int plane, int index, Cover cover, std::uint32_t owner) {
  Plane& p = planes_[plane];
  const int shift = coverBits * static_cast<int>(cover);
  if ((p.covers[index] >> shift & mostCovers) != mostCovers) p.covers[index] += std::uint64_t{1} << shift;
  // An owner of 0 leaves the earlier one in place.
  if (owner) p.owners[index] = owner;
  p.codes[index] = CodeOfCovers(p.covers[index]);
}

void CellMap::Remove(int plane, int index, Cover cover) {
  Plane& p = planes_[plane];
  const int shift = coverBits * static_cast<int>(cover);
  const std::uint64_t count = p.covers[index] >> shift & mostCovers;
  // Taking one from a count of zero would borrow from the bits of the next way.
  if (count > 0 && count != mostCovers) p.covers[index] -= std::uint64_t{1} << shift;
  p.codes[index] = CodeOfCovers(p.covers[index]);
}

}  // namespace kdx
