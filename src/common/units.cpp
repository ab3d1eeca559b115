// units.cpp: conversions between database units, mils, millimetres and scroll positions.
#include "common/units.h"

#include <algorithm>
#include <cmath>

namespace kdx {

namespace {
// Converts between units by fixed factors, 10000 database units to a mil and 0.0254 mm to a mil.
// Results in mils or millimetres are rounded to 3 or 5 decimals, while the Real variants leave the
// rounding out. Conversions to a Length from typed values pass through HoldToBoard, which keeps
// them within ±maxCoordinate.
constexpr double scrollRange = 32767;
}  // namespace

// Only the part behind the point is scaled: 12.34567 with 3 decimals gives 345.67, rounded to 346,
// and so 12.346.
double RoundToDecimals(double value, int decimals) {
  const double whole = std::trunc(value);
  const double scale = std::pow(10.0, decimals);
  return whole + std::nearbyint((value - whole) * scale) / scale;
}

double UnitsToMils(Length units) { return RoundToDecimals(RealUnitsToMils(units), 3); }
double UnitsToMm(Length units) { return RoundToDecimals(RealUnitsToMm(units), 5); }
double RealUnitsToMils(double units) { return units / 10000; }
double RealUnitsToMm(double units) { return units * 0.0254 / 10000; }
Length UnitsToWholeMils(Length units) { return ToLength(UnitsToMils(units)); }
Length UnitsToWholeMm(Length units) { return ToLength(UnitsToMm(units)); }
Length HoldToBoard(double value) { return std::clamp(ToLength(value), -maxCoordinate, maxCoordinate); }
Length MilsToUnits(double mils) { return HoldToBoard(MilsToRealUnits(mils)); }
Length MmToUnits(double mm) { return HoldToBoard(MmToRealUnits(mm)); }
double MilsToRealUnits(double mils) { return mils * 10000; }
double MmToRealUnits(double mm) { return mm * 10000 / 0.0254; }

int WorldToScroll(Length coordinate) {
  return static_cast<int>(std::nearbyint(std::clamp(coordinate, 0, maxCoordinate) * scrollRange / maxCoordinate));
}

Length ScrollToWorld(int position) { return ToLength(position / scrollRange * maxCoordinate); }

}  // namespace kdx
