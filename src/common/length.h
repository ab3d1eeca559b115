// length.h: the unit of all board lengths and coordinates, and its limits.
#pragma once

#include <cmath>
#include <cstdint>
#include <limits>

namespace kdx {

// Lengths and coordinates are whole database units of 1/10000 mil.
using Length = std::int32_t;

inline constexpr Length unitsPerMil = 10'000;
inline constexpr double unitsPerMm = 10'000 / 0.0254;

// Board coordinates run from 0 to here on both axes; a length a user enters lies within plus and minus this.
inline constexpr Length maxCoordinate = 999'990'000;

// `value` rounded to the nearest unit (halves to even) and held to the range of Length; 0 when it is not a number.
inline Length ToLength(double value) {
  if (std::isnan(value)) return 0;
  constexpr double low = std::numeric_limits<Length>::min(), high = std::numeric_limits<Length>::max();
  return static_cast<Length>(std::nearbyint(value < low ? low : value > high ? high : value));
}

// `value` held to the range of Length.
constexpr Length ToLength(std::int64_t value) {
  constexpr std::int64_t low = std::numeric_limits<Length>::min(), high = std::numeric_limits<Length>::max();
  return static_cast<Length>(value < low ? low : value > high ? high : value);
}

constexpr Length ToLength(int value) { return value; }

// Held to the range of Length, and as fast as the plain ones.
constexpr Length AddLengths(Length a, Length b) {
  Length sum = 0;
  return __builtin_add_overflow(a, b, &sum) ? ToLength(std::int64_t{a} + b) : sum;
}
constexpr Length SubtractLengths(Length a, Length b) {
  Length difference = 0;
  return __builtin_sub_overflow(a, b, &difference) ? ToLength(std::int64_t{a} - b) : difference;
}

// The line of a grid through `origin` that is nearest to `value`.
inline Length NearestOnGrid(Length value, Length origin, double grid) {
  return ToLength(origin + std::nearbyint((double(value) - origin) / grid) * grid);
}

// `value` held to the board area, 0 to maxCoordinate.
constexpr Length ClampToArea(std::int64_t value) {
  return static_cast<Length>(value < 0 ? 0 : value > maxCoordinate ? maxCoordinate : value);
}

// How far a range must move to lie in the board area.
constexpr std::int64_t ShiftIntoArea(std::int64_t low, std::int64_t high) {
  return low < 0 ? -low : high > maxCoordinate ? maxCoordinate - high : 0;
}

}  // namespace kdx
