// gerber_numbers.h: board lengths as the whole numbers of a film, in the board's unit.
#pragma once

#include <cstdint>

#include "common/length.h"

namespace kdx {

// Both keep GerberDecimals and GerberScale of the settings together. A scale is 1, 10 or 100.
void SetGerberDecimals(int decimals);
int GetGerberUnitScale();
int GetGerberDecimals();
int GetDisplayDecimals();  // behind the point of a length shown in the board's unit

std::int32_t UnitsToGerber(Length units);

}  // namespace kdx
