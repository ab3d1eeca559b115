// units.h: the database unit (1/10000 mil) and its conversions to mils, millimetres and scroll positions.
#pragma once

#include <cstdint>

namespace kdx {

using Length = std::int32_t;  // database units

inline constexpr Length unitsPerMil = 10000;
inline constexpr double unitsPerMm = 10000 / 0.0254;
inline constexpr Length maxCoordinate = 999'990'000;  // board coordinates run from 0 to here

constexpr Length Mil(double mils) { return static_cast<Length>(mils * unitsPerMil + (mils < 0 ? -0.5 : 0.5)); }

// To the nearest whole number, halves to even, held to ±maxCoordinate. A value that is no number gives 0.
Length RoundToLength(double value);
// Rounds the part behind the point to so many decimals.
double RoundToDecimals(double value, int decimals);

double UnitsToMils(Length units);  // 3 decimals
double UnitsToMm(Length units);    // 5 decimals
double RealUnitsToMils(double units);
double RealUnitsToMm(double units);
Length UnitsToWholeMils(Length units);
Length UnitsToWholeMm(Length units);
Length MilsToUnits(double mils);
Length MmToUnits(double mm);
double MilsToRealUnits(double mils);
double MmToRealUnits(double mm);

// Scroll bars run from 0 to 32767 over the whole world.
int WorldToScroll(Length coordinate);
Length ScrollToWorld(int position);

}  // namespace kdx
