// strings.cpp: numbers to text and back, padding, trimming, and how long a text is.
#include "common/strings.h"

#include <algorithm>
#include <charconv>

#include "platform/text_file.h"

namespace kdx {

namespace {

// Turns numbers into text and typed text back into numbers, and trims and pads text. TakeNumber
// reads a number off the front and moves the view past it; ParseNumber builds on it and demands
// that nothing is left. AsTypedNumber prepares what a user typed, with wide characters or a
// decimal comma, and has to run before the parsing. Parsers answer bad input with nullopt instead
// of throwing.
std::string_view SkipBlanks(std::string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
  return text;
}

}  // namespace

std::string LongToStr(std::int64_t value) { return std::to_string(value); }

std::string FormatFixed(double value, int decimals) {
  std::string result = FixedText(value, 0, decimals);
  // A small negative value rounds to a zero with a sign: -0.0004 would show as -0.000, so the
  // minus goes when only zeros follow.
  if (result[0] == '-' && result.find_first_not_of("-0.") == std::string::npos) result.erase(0, 1);
  return result;
}

std::string RealToStr(double value) { return FormatFixed(value, 3); }

std::optional<double> TakeNumber(std::string_view& text) {
  std::string_view rest = SkipBlanks(text);
  const bool plus = rest.starts_with('+');
  if (plus) rest.remove_prefix(1);
  const std::size_t first = !plus && rest.starts_with('-') ? 1 : 0;
  // from_chars would also take "inf" and "nan", and it knows no leading plus, hence the skipping
  // above and this test. "+-5" fails here too. On failure `text` stays as it was.
  if (first >= rest.size() || !(IsDigit(rest[first]) || rest[first] == '.')) return std::nullopt;
  double value = 0;
  const auto [end, error] = std::from_chars(rest.data(), rest.data() + rest.size(), value);
  if (error != std::errc()) return std::nullopt;
  text = rest.substr(end - rest.data());
  return value;
}

namespace {

// Letters, digits and blanks that are as wide as a Chinese character become the ordinary ones.
std::string WithNarrowLetters(std::string_view typed) {
  std::string text;
  for (std::size_t i = 0; i < typed.size(); ++i) {
    const std::string_view three = typed.substr(i, 3);
    const int low = three.size() < 3 ? 0 : (three[1] & 3) << 6 | (three[2] & 63);
    if (three == "\u3000") {
      text += ' ';
    } else if (three >= "\uFF01" && three <= "\uFF5E" && three.size() == 3) {
      // The low bits of the code point are the ASCII code less 32: U+FF15 gives 21, and 21 + 32 is
      // 53, the digit 5.
      text += static_cast<char>(low + ' ');
    } else {
      text += typed[i];
      continue;
    }
    // With the step of the loop this passes all three bytes.
    i += 2;
  }
  return text;
}

}  // namespace

std::string AsTypedNumber(std::string_view typed) {
  std::string text = WithNarrowLetters(typed);
  const std::size_t comma = text.find(',');
  // Only a single comma without any point can be a decimal comma; other texts stay as typed.
  if (comma == text.npos || text.find_first_of(".,", comma + 1) != text.npos || text.find('.') < comma) return text;
  std::size_t end = comma + 1;
  while (end < text.size() && IsDigit(text[end])) ++end;
  // Three digits after the comma and a nonzero one before it look like thousands: "1,234" keeps
  // its comma, and ParseNumber then refuses it. "0,125" becomes 0.125 and "12,5" becomes 12.5.
  const bool isThousand = end - comma == 4 && text.find_first_of("123456789") < comma;
  if (!isThousand) text[comma] = '.';
  return text;
}

std::optional<double> ParseNumber(std::string_view text) {
  const auto value = TakeNumber(text);
  return text.empty() ? value : std::nullopt;
}

std::optional<std::int32_t> ParseWholeNumber(std::string_view text) {
  text = SkipBlanks(text);
  const bool negative = text.starts_with('-');
  if (negative || text.starts_with('+')) text.remove_prefix(1);
  const int base = text.starts_with('$') ? 16 : 10;
  if (base == 16) text.remove_prefix(1);
  // Unsigned, so that a second sign is refused and the digits of -2147483648 fit. The range is
  // tested in 64 bits: "-$10" gives -16, "$FFFFFFFF" is too large.
  std::uint32_t digits = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), digits, base);
  if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
  const std::int64_t value = negative ? -std::int64_t{digits} : std::int64_t{digits};
  if (value < INT32_MIN || value > INT32_MAX) return std::nullopt;
  return static_cast<std::int32_t>(value);
}

std::optional<int> StrToInt(std::string_view text) {
  // Empty text counts as 0 here, whereas ParseWholeNumber refuses it.
  if (text.empty()) return 0;
  const auto value = ParseWholeNumber(text);
  return value && *value >= INT16_MIN && *value <= INT16_MAX ? value : std::nullopt;
}

// Also cuts tabs, line ends and other control characters. The cast matters where char is signed:
// bytes of UTF-8 letters would be negative and be cut off.
std::string TrimRight(std::string_view text) {
  while (!text.empty() && static_cast<unsigned char>(text.back()) <= ' ') text.remove_suffix(1);
  return std::string(text);
}

std::string TrimBlanks(std::string_view text) {
  while (!text.empty() && static_cast<unsigned char>(text.front()) <= ' ') text.remove_prefix(1);
  return TrimRight(text);
}

std::string RemoveBlanks(std::string_view text) {
  std::string result(text);
  std::erase(result, ' ');
  return result;
}

// Expects a text with decimals: without a point, "100" would shrink to "1".
std::string StripTrailingZeros(std::string_view text) {
  while (text.ends_with('0')) text.remove_suffix(1);
  if (text.ends_with('.')) text.remove_suffix(1);
  return std::string(text);
}

// Spaces vanish, while marks and control characters turn into underscores: "R (1)" becomes "R_1_".
std::string MakeSafeName(std::string_view name) {
  std::string result = RemoveBlanks(name);
  constexpr std::string_view marks = "(){}\"";  // by which other programs part names
  std::replace_if(
      result.begin(), result.end(),
      [&](char c) { return marks.find(c) != marks.npos || static_cast<unsigned char>(c) < ' '; }, '_');
  return result;
}

// A negative count gives an empty text, so the padding functions leave a text alone that is
// already wider than `width`.
std::string RepeatChar(char character, int count) { return std::string(std::max(count, 0), character); }

std::string PadRightWith(std::string_view text, char character, int width) {
  return std::string(text) + RepeatChar(character, width - static_cast<int>(TextLength(text)));
}

std::string PadRightTo(std::string_view text, int width) { return PadRightWith(text, ' ', width); }

std::string PadLeftWith(std::string_view text, char character, int width) {
  return RepeatChar(character, width - static_cast<int>(TextLength(text))) + std::string(text);
}

std::string PadLeftTo(std::string_view text, int width) { return PadLeftWith(text, ' ', width); }

std::string PadTo(std::string_view text, int width) { return PadRightTo(CutText(text, std::max(width, 0)), width); }

}  // namespace kdx
