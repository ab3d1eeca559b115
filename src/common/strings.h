// strings.h: numbers to text and back, padding, trimming, and how long a text is.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "platform/code_page.h"  // TextLength, CutText, UpperCase

namespace kdx {

constexpr bool IsDigit(char c) { return c >= '0' && c <= '9'; }

std::string LongToStr(std::int64_t value);
std::string FormatFixed(double value, int decimals);  // never an exponent, never "-0"
std::string RealToStr(double value);                  // 3 decimals

// Leading blanks, a sign, digits, a point with digits, an exponent, and nothing behind.
std::optional<double> ParseNumber(std::string_view text);
// The same for the number that `text` begins with; takes it off `text`.
std::optional<double> TakeNumber(std::string_view& text);

// What a person types: "12,5" is twelve and a half. With "1,000" nobody knows, and it stays as it is. Letters and
// digits of full width are taken for the ordinary ones.
std::string AsTypedNumber(std::string_view typed);
// Leading blanks, a sign, digits, or "$" and hexadecimal digits.
std::optional<std::int32_t> ParseWholeNumber(std::string_view text);
// The same for what 16 bits hold; an empty text is 0.
std::optional<int> StrToInt(std::string_view text);

std::string TrimRight(std::string_view text);  // blanks and control characters
std::string TrimBlanks(std::string_view text);
std::string RemoveBlanks(std::string_view text);
std::string StripTrailingZeros(std::string_view text);  // and the point before them
std::string MakeSafeName(std::string_view name);        // no blanks, "_" for brackets

// Widths are columns, as TextLength counts them: a Chinese character takes two.
std::string RepeatChar(char character, int count);
std::string PadRightWith(std::string_view text, char character, int width);
std::string PadRightTo(std::string_view text, int width);
std::string PadLeftWith(std::string_view text, char character, int width);
std::string PadLeftTo(std::string_view text, int width);
std::string PadTo(std::string_view text, int width);  // padded or cut to exactly this width

}  // namespace kdx
