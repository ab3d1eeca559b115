// gerber_numbers.cpp: the number format of films.
#include "output/gerber_numbers.h"

#include "boarddb/board.h"
#include "boarddb/settings.h"
#include "common/units.h"

namespace kdx {

// Keeps the decimals and their power of ten in step, and makes film numbers with them. Up to 3
// decimals give a scale of 1, and 5 give 100.
void SetGerberDecimals(int decimals) {
  PhotoplotSettings& settings = GetPhotoplotSettings();
  settings.GerberDecimals = static_cast<std::int16_t>(decimals);
  settings.GerberScale = 1;
  for (int more = 3; more < decimals; ++more) settings.GerberScale *= 10;
}

int GetGerberUnitScale() { return GetPhotoplotSettings().GerberScale; }
int GetGerberDecimals() { return GetPhotoplotSettings().GerberDecimals; }
int GetDisplayDecimals() { return GetGerberDecimals() - (IsDisplayImperial() ? 3 : 0); }

std::int32_t UnitsToGerber(Length units) {
  // Mils and micrometres are thousandths of inch and millimetre, so one scale serves both.
  const double thousandths = IsDisplayImperial() ? UnitsToMils(units) : UnitsToMm(units) * 1000;
  return ToLength(thousandths * GetGerberUnitScale());
}

}  // namespace kdx
