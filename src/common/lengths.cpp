// lengths.cpp: board lengths as texts.
#include "common/lengths.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "common/strings.h"

namespace kdx {

namespace {

// Turns board lengths into texts that end in their unit, and reads such texts back. The formatters
// convert to mil or mm, print a fixed number of decimals and strip the trailing zeros. Both
// parsers go through SplitLength, which gives a value in mil or mm and says which; only then do
// they convert it to database units, ParseLength as a Length and ParseRealLength as a double.
struct LengthUnit {
  std::string_view word;  // in capitals
  bool isMil;             // what the length is shown in afterwards: mil or mm
  double times;           // of these
};
constexpr LengthUnit lengthUnits[] = {
    {"MIL", true, 1},   {"MM", false, 1},       {"MILS", true, 1},    {"THOU", true, 1},    {"密耳", true, 1},
    {"IN", true, 1000}, {"INCH", true, 1000},   {"UM", false, 0.001}, {"µM", false, 0.001},  // the micro sign
    {"毫米", false, 1}, {"微米", false, 0.001}, {"μM", false, 0.001},                        // the Greek letter
};

// The word is what TakeNumber leaves of `text`, so the number has to be taken first. "2 in" gives
// 2 * 1000 = 2000 and mil, "50um" gives 50 * 0.001 = 0.05 and mm.
ParsedRealLength SplitLength(std::string_view text, bool displayInMil) {
  const std::optional<double> number = TakeNumber(text);
  const std::string word = UpperCase(TrimBlanks(text));
  if (word.empty()) return {number, displayInMil};
  const auto unit = std::ranges::find(lengthUnits, word, &LengthUnit::word);
  // A unit without a number fails just as an unknown word does; the caller still gets the display
  // unit.
  if (!number || unit == std::end(lengthUnits)) return {std::nullopt, displayInMil};
  return {*number * unit->times, unit->isMil};
}

}  // namespace

std::string FormatMils(Length value) {
  return StripTrailingZeros(FormatFixed(UnitsToMils(value), MilDecimals)) + "mil";
}

// Text files round lengths: what lies so near to a whole micrometre was one before.
std::string FormatMm(Length value) {
  // The distance to the nearest whole micrometre decides: up to textFileStep units away, the
  // rounded value is printed, otherwise the exact one with MmDecimals.
  const double mm = RealUnitsToMm(value), rounded = RoundToDecimals(mm, 3);
  const bool isRounded = std::abs(mm - rounded) <= RealUnitsToMm(textFileStep);
  return StripTrailingZeros(FormatFixed(isRounded ? rounded : UnitsToMm(value), MmDecimals)) + "mm";
}

std::string FormatLengthIn(Length value, bool inMil) { return inMil ? FormatMils(value) : FormatMm(value); }

namespace {

// Unlike FormatMm this never snaps to a whole micrometre. With 3 extra decimals, mil gets 6 and mm
// gets 8 before the zeros go.
std::string FormatReal(double value, bool inMil, int extraDecimals) {
  const std::string digits = inMil ? FormatFixed(RealUnitsToMils(value), MilDecimals + extraDecimals)
                                   : FormatFixed(RealUnitsToMm(value), MmDecimals + extraDecimals);
  return StripTrailingZeros(digits) + (inMil ? "mil" : "mm");
}

}  // namespace

std::string FormatRealLengthIn(double value, bool inMil) { return FormatReal(value, inMil, 0); }
std::string FormatFineRealLengthIn(double value, bool inMil) { return FormatReal(value, inMil, 3); }

std::string FormatRealLength(double value, bool inMil, bool withUnit) {
  const std::string text = FormatRealLengthIn(value, inMil);
  return withUnit ? text : WithoutUnit(text);
}

std::string WithoutUnit(std::string_view length) {
  // "12.5mil" has 7 characters and keeps 4, "12.5". A text with neither ending comes back whole.
  return std::string(length.substr(0, length.size() - (length.ends_with("mil") ? 3 : length.ends_with("mm") ? 2 : 0)));
}

std::optional<ParsedLength> ParseLength(std::string_view text, bool displayInMil) {
  const ParsedRealLength length = SplitLength(text, displayInMil);
  if (!length.value) return std::nullopt;
  return ParsedLength{length.inMil ? MilsToUnits(*length.value) : MmToUnits(*length.value), length.inMil};
}

ParsedRealLength ParseRealLength(std::string_view text, bool displayInMil) {
  ParsedRealLength length = SplitLength(text, displayInMil);
  // Replaces mil or mm by units in place; inMil still tells how the length was written, and is set
  // even when there is no value.
  if (length.value) length.value = length.inMil ? MilsToRealUnits(*length.value) : MmToRealUnits(*length.value);
  return length;
}

}  // namespace kdx
