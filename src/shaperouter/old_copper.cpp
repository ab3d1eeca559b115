// old_copper.cpp: copper is looked for in the squares around its middle, which is the same whichever end comes first.
#include "shaperouter/old_copper.h"

#include <algorithm>
#include <cmath>

#include "boarddb/net.h"
#include "boarddb/pool.h"
#include "boarddb/settings.h"
#include "shaperouter/design_names.h"

namespace kdx {

// Decides which copper routes may replace, and gives replaced tracks and vias back when a route
// returns to the same place. Add files a record under the grid square of its middle; Take searches
// the squares near the new piece's middle, then compares layers, sizes and ends. Copper without a
// net, with an owner or lock, or of a net without two pins stays, as do unrouted pieces while
// ProtectPreRoutes is set.
bool StaysUnderRoutes(const PrimitiveHeader* copper) {
  const Net* const net = GetNetOnBoard(copper);
  if (!net || !HasTwoPins(net) || copper->Owner || IsLocked(copper)) return true;
  if (copper->Kind != RecordKind::Track && copper->Kind != RecordKind::Via) return true;
  const bool isRouted = IsLinked(static_cast<const RoutedPrimitive*>(copper)->Connection);
  if (!isRouted && GetShapeRouterSettings().ProtectPreRoutes) return true;
  return copper->Kind == RecordKind::Track &&
         (static_cast<const Track*>(copper)->Polygon || copper->Layer == MultiLayer);
}

namespace {

WorldPoint MiddleOf(const RoutedPrimitive* copper) {
  if (copper->Kind == RecordKind::Via) {
    const auto* via = static_cast<const Via*>(copper);
    return {via->X, via->Y};
  }
  const auto* track = static_cast<const Track*>(copper);
  // The sum is taken in 64 bits so that two large coordinates cannot overflow. Division cuts
  // towards zero: 3 and 4 give 3.
  const auto middle = [](Length a, Length b) { return Length((std::int64_t{a} + b) / 2); };
  return {middle(track->X1, track->X2), middle(track->Y1, track->Y2)};
}

std::uint64_t SquareAt(Length x, Length y) {
  // With squares of 20000, x 25000 and y 5000 give the numbers 1 and 0, packed as upper and lower
  // half of the key.
  const auto number = [](Length at) { return std::uint32_t(std::floor(double(at) / OldCopper::square)); };
  return std::uint64_t{number(x)} << 32 | number(y);
}

bool IsNear(Length a, Length b, Length tolerance) { return std::abs(std::int64_t{a} - b) <= tolerance; }

// The hole size is left out of the comparison, so a via that differs there still matches.
bool IsAlike(const Via& a, const Via& b, Length tolerance) {
  return a.DrillPair == b.DrillPair && IsNear(a.Diameter, b.Diameter, tolerance) && IsNear(a.X, b.X, tolerance) &&
         IsNear(a.Y, b.Y, tolerance);
}

bool IsAlike(const Track& a, const Track& b, Length tolerance) {
  if (a.Layer != b.Layer || !IsNear(a.Width, b.Width, tolerance)) return false;
  const auto isEnd = [=](Length x, Length y, Length x2, Length y2) {
    return IsNear(x, x2, tolerance) && IsNear(y, y2, tolerance);
  };
  // Both ends must fit in the same pairing, straight or swapped, since a router may draw the track
  // from the other end.
  return (isEnd(a.X1, a.Y1, b.X1, b.Y1) && isEnd(a.X2, a.Y2, b.X2, b.Y2)) ||
         (isEnd(a.X1, a.Y1, b.X2, b.Y2) && isEnd(a.X2, a.Y2, b.X1, b.Y1));
}

bool IsAlike(const RoutedPrimitive* a, const RoutedPrimitive* b, Length tolerance) {
  if (a->Kind != b->Kind) return false;
  if (a->Kind == RecordKind::Via) return IsAlike(*static_cast<const Via*>(a), *static_cast<const Via*>(b), tolerance);
  return IsAlike(*static_cast<const Track*>(a), *static_cast<const Track*>(b), tolerance);
}

}  // namespace

OldCopper::~OldCopper() {
  // Releases what Add kept, including records that Take has handed out, so those pointers hold
  // only as long as this object.
  for (RoutedPrimitive* copper : all_) ReleaseRecord(copper);
}

void OldCopper::Add(RoutedPrimitive* copper) {
  KeepRecord(copper);
  all_.push_back(copper);
  const WorldPoint middle = MiddleOf(copper);
  squares_.emplace(SquareAt(middle.X, middle.Y), copper);
}

const RoutedPrimitive* OldCopper::Take(const RoutedPrimitive* copper, const Net* net, Length tolerance) {
  const WorldPoint middle = MiddleOf(copper);
  // The reach stays below half a square, so the four corners touch each square the span can meet.
  // A middle at 19990 with tolerance 50 looks at 19939 and 20041, thus in squares 0 and 1.
  const Length reach = std::min(tolerance + 1, square / 2 - 1);  // halves are cut off
  for (const Length x : {middle.X - reach, middle.X + reach})
    for (const Length y : {middle.Y - reach, middle.Y + reach}) {
      const auto [first, last] = squares_.equal_range(SquareAt(x, y));
      for (auto old = first; old != last; ++old) {
        if (old->second->Net != net || !IsAlike(old->second, copper, tolerance)) continue;
        const RoutedPrimitive* const found = old->second;
        // Leaves the index but not all_, so the record cannot match twice and yet stays alive for
        // the caller.
        squares_.erase(old);
        return found;
      }
    }
  return nullptr;
}

}  // namespace kdx
