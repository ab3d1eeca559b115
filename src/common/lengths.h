// lengths.h: board lengths as texts: 12.5mil, 0.0254mm.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "common/units.h"

namespace kdx {

// Text files keep lengths to so many units.
inline constexpr Length textFileStep = 10;

// Sizes that agree in this are one to the user: a hole of 0.8 mm differs by a unit once it was in a text file.
constexpr Length InFileSteps(Length size) { return size / textFileStep; }

inline constexpr int MilDecimals = 3;
inline constexpr int MmDecimals = 5;

std::string FormatMils(Length value);
std::string FormatMm(Length value);
std::string FormatLengthIn(Length value, bool inMil);
std::string FormatRealLengthIn(double value, bool inMil);
std::string FormatFineRealLengthIn(double value, bool inMil);  // 3 decimals more
std::string FormatRealLength(double value, bool inMil, bool withUnit);
std::string WithoutUnit(std::string_view length);  // takes "mil" or "mm" off its end

struct ParsedLength {
  Length value;
  bool inMil;  // the unit it was written in
};

struct ParsedRealLength {
  std::optional<double> value;  // nothing when the text is no number
  bool inMil;
};

// The length that `text` names: a number, and behind it at most the word of a unit that is known; without one the
// display unit counts. Whatever else stands there makes it no length.
std::optional<ParsedLength> ParseLength(std::string_view text, bool displayInMil);
ParsedRealLength ParseRealLength(std::string_view text, bool displayInMil);

}  // namespace kdx
