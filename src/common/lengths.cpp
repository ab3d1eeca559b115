// lengths.cpp: board lengths as texts.
#include "common/lengths.h"

#include <cmath>

#include "common/strings.h"

namespace kdx {

namespace {

struct LengthText {
  std::optional<double> number;
  bool inMil;
};

LengthText SplitLength(std::string_view text, bool displayInMil) {
  const auto number = TakeNumber(text);
  const std::string rest = UpperCase(text);
  const std::string word = TrimBlanks(rest).substr(0, TrimBlanks(rest).find(' '));
  if (word == "MM" || word == "MIL") return {number, word == "MIL"};
  if (rest.empty() || rest[0] == ' ') return {number, displayInMil};
  return {std::nullopt, displayInMil};
}

}  // namespace

std::string FormatMils(Length value) {
  return StripTrailingZeros(FormatFixed(UnitsToMils(value), MilDecimals)) + "mil";
}

// Text files round lengths: what lies so near to a whole micrometre was one before.
std::string FormatMm(Length value) {
  const double mm = RealUnitsToMm(value), rounded = RoundToDecimals(mm, 3);
  const bool isRounded = std::abs(mm - rounded) <= RealUnitsToMm(textFileStep);
  return StripTrailingZeros(FormatFixed(isRounded ? rounded : UnitsToMm(value), MmDecimals)) + "mm";
}

std::string FormatLengthIn(Length value, bool inMil) { return inMil ? FormatMils(value) : FormatMm(value); }

namespace {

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
  return std::string(length.substr(0, length.size() - (length.ends_with("mil") ? 3 : length.ends_with("mm") ? 2 : 0)));
}

std::optional<ParsedLength> ParseLength(std::string_view text, bool displayInMil) {
  const LengthText length = SplitLength(text, displayInMil);
  if (!length.number) return std::nullopt;
  return ParsedLength{length.inMil ? MilsToUnits(*length.number) : MmToUnits(*length.number), length.inMil};
}

ParsedRealLength ParseRealLength(std::string_view text, bool displayInMil) {
  const LengthText length = SplitLength(text, displayInMil);
  if (!length.number) return {std::nullopt, length.inMil};
  return {length.inMil ? MilsToRealUnits(*length.number) : MmToRealUnits(*length.number), length.inMil};
}

}  // namespace kdx
