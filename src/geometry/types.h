// types.h: points and boxes of the board, in whole units and in reals.
#pragma once

#include <algorithm>

#include "common/length.h"

namespace kdx {

using Real = double;

struct WorldPoint {
  Length X = 0, Y = 0;
  bool operator==(const WorldPoint&) const = default;
};

// An axis-parallel box of board coordinates; normalised when X1 <= X2 and Y1 <= Y2.
struct WorldBox {
  Length X1 = 0, Y1 = 0, X2 = 0, Y2 = 0;
  bool operator==(const WorldBox&) const = default;
};

constexpr WorldBox UnionBox(const WorldBox& a, const WorldBox& b) {
  return {std::min(a.X1, b.X1), std::min(a.Y1, b.Y1), std::max(a.X2, b.X2), std::max(a.Y2, b.Y2)};
}

// Each side is held to the range of coordinates.
constexpr WorldBox ShiftBox(const WorldBox& box, WorldPoint by) {
  return {AddLengths(box.X1, by.X), AddLengths(box.Y1, by.Y), AddLengths(box.X2, by.X), AddLengths(box.Y2, by.Y)};
}

constexpr WorldPoint MiddleOf(const WorldBox& box) { return {box.X1 / 2 + box.X2 / 2, box.Y1 / 2 + box.Y2 / 2}; }

// `box` larger by `margin` on every side, held to the range of coordinates.
inline WorldBox GrowBox(const WorldBox& box, std::int64_t margin) {
  return {ToLength(box.X1 - margin), ToLength(box.Y1 - margin), ToLength(box.X2 + margin), ToLength(box.Y2 + margin)};
}

struct Point {
  Real X = 0, Y = 0;
};

struct RealBox {
  Real X1 = 0, Y1 = 0, X2 = 0, Y2 = 0;
};

struct Segment {
  Real X1 = 0, Y1 = 0, X2 = 0, Y2 = 0;
};

struct Circle {
  Real X = 0, Y = 0, Radius = 0;
};

template <class Box>
Box NormaliseBox(const Box& box) {
  return {std::min(box.X1, box.X2), std::min(box.Y1, box.Y2), std::max(box.X1, box.X2), std::max(box.Y1, box.Y2)};
}

}  // namespace kdx
