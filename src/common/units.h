// units.h: conversions between database units, mils, millimetres and scroll positions.
#pragma once

#include "common/length.h"

namespace kdx {

// For values in the program text.
constexpr Length Mil(double mils) { return static_cast<Length>(mils * unitsPerMil + (mils < 0 ? -0.5 : 0.5)); }

// Rounds the part behind the point to so many decimals.
double RoundToDecimals(double value, int decimals);

double UnitsToMils(Length units);  // 3 decimals
double UnitsToMm(Length units);    // 5 decimals
double RealUnitsToMils(double units);
double RealUnitsToMm(double units);
Length UnitsToWholeMils(Length units);
Length UnitsToWholeMm(Length units);
Length HoldToBoard(double value);  // to ±maxCoordinate, as the next two are
Length MilsToUnits(double mils);
Length MmToUnits(double mm);
double MilsToRealUnits(double mils);
double MmToRealUnits(double mm);

// Scroll bars run from 0 to 32767 over the whole world.
int WorldToScroll(Length coordinate);
Length ScrollToWorld(int position);

}  // namespace kdx
