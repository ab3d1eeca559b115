// text_file.cpp: reads a whole text file at once and writes through a buffer.
#include "platform/text_file.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "platform/code_page.h"
#include "platform/io_result.h"
#include "platform/utf8.h"

namespace kdx {
namespace {

// Reading loads the whole file into text_ and moves position_ through it; writing goes through
// writer_, and each way of opening discards earlier work first. While an I/O result is pending,
// reads give empty or zero values, so a caller can read a series and check once at the end.
// ReadLine and Write convert between the code page and the program's text unless UTF-8 is in use,
// whereas words and characters are raw bytes.
bool IsSpace(char c) { return static_cast<unsigned char>(c) <= ' '; }
bool IsControl(char c) { return static_cast<unsigned char>(c) < ' ' && c != '\t'; }

}  // namespace

bool TextFile::OpenForReading(const std::string& path) {
  Discard();
  std::optional<std::string> bytes = ReadWholeFile(path);
  if (!bytes) return false;
  path_ = path;
  text_ = std::move(*bytes);
  // Ctrl-Z ends the text, as in DOS files. Without one, find gives npos and min keeps the full
  // size.
  text_.resize(std::min(text_.find('\x1A'), text_.size()));
  // A file with no line feed at all may end its lines with carriage returns alone.
  if (text_.find('\n') == std::string::npos) std::replace(text_.begin(), text_.end(), '\r', '\n');
  const bool saysUtf8 = text_.starts_with("\xEF\xBB\xBF");
  // The mark has to go before anything is read, or it would stick to the first word.
  if (saysUtf8) text_.erase(0, 3);
  readsUtf8_ =
      saysUtf8 || encoding_ == TextEncoding::Utf8 || (encoding_ == TextEncoding::CodePageOrUtf8 && IsUtf8(text_));
  return true;
}

bool TextFile::Create(const std::string& path, Replacement* replacement) {
  Discard();
  return writer_.Open(path, replacement);
}

bool TextFile::OpenForAppending(const std::string& path, std::string_view beginning) {
  Discard();
  return writer_.OpenForAppending(path, beginning);
}

bool TextFile::Close() {
  text_.clear();
  position_ = 0;
  if (writer_.IsOpen()) return writer_.Close();
  return !PendingIoResult();  // it may not have been created
}

void TextFile::Discard() {
  text_.clear();
  position_ = 0;
  writer_.Discard();
}

// Carriage returns count as a line end only when nothing but more of them stands before the line
// feed or the end of the text: true at "\r\r\n", false at "\rA".
bool TextFile::AtLineEnd() const {
  return AtEnd() || text_[position_] == '\n' ||
         (text_[position_] == '\r' && text_.find_first_not_of('\r', position_) == text_.find('\n', position_));
}

std::string_view TextFile::ReadBytes() {
  if (AtEnd()) return {};
  const size_t end = std::min(text_.find('\n', position_), text_.size());
  // The view points into text_, so it holds only until the file is closed, discarded or opened
  // again.
  std::string_view line(text_.data() + position_, end - position_);
  position_ = std::min(end + 1, text_.size());
  if (PendingIoResult()) return {};
  while (line.ends_with('\r')) line.remove_suffix(1);  // two after a copy that added one
  return line;
}

std::string TextFile::ReadLine() {
  const std::string_view line = ReadBytes();
  return readsUtf8_ ? std::string(line) : DecodeText(line);
}

void TextFile::SkipLine() { ReadBytes(); }

std::vector<std::string> TextFile::ReadLines() {
  std::vector<std::string> lines;
  while (!AtEnd() && !PendingIoResult()) lines.push_back(ReadLine());
  return lines;
}

char TextFile::ReadCharacter() {
  const char character = AtEnd() ? '\0' : text_[position_++];
  return PendingIoResult() ? '\0' : character;
}

// Skips line ends as well as blanks, but leaves the character after the word unread, so AtLineEnd
// can tell whether more follows on the same line.
std::string_view TextFile::Word() {
  while (!AtEnd() && IsSpace(text_[position_])) ++position_;
  const size_t start = position_;
  while (!AtEnd() && !IsSpace(text_[position_])) ++position_;
  if (PendingIoResult()) return {};
  return std::string_view(text_).substr(start, position_ - start);
}

std::string TextFile::NameLineAt(size_t position) const {
  const auto line = 1 + std::count(text_.cbegin(), text_.cbegin() + std::ptrdiff_t(position), '\n');
  return path_ + "\rLine " + std::to_string(line);
}

// The word must be a view into text_, since its address gives the position and so the line number.
void TextFile::SetBadNumber(std::string_view word) {
  SetIoResult(IoBadNumber, NameLineAt(size_t(word.data() - text_.data())));
}

int32_t TextFile::ReadInteger() {
  std::string_view word = Word();
  if (word.empty()) return 0;
  // from_chars takes no plus sign. "+5" becomes "5", but "+-5" keeps its plus and so fails as a
  // bad number.
  if (word.size() > 1 && word[0] == '+' && word[1] != '-') word.remove_prefix(1);
  int32_t value = 0;
  const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), value);
  // The whole word must be used and fit: "12.5" and "2147483648" are both bad integers.
  if (error == std::errc() && end == word.data() + word.size()) return value;
  SetBadNumber(word);
  return 0;
}

double TextFile::ReadReal() {
  std::string_view word = Word();
  if (word.empty()) return 0;
  if (word.size() > 1 && word[0] == '+' && word[1] != '-') word.remove_prefix(1);
  double value = 0;
  const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), value);
  // A number too small for a double, such as 1e-400, reads as 0 and is not reported.
  if (error == std::errc::result_out_of_range) return 0;
  // from_chars also accepts "inf" and "nan"; isfinite turns them into bad numbers.
  if (error == std::errc() && end == word.data() + word.size() && std::isfinite(value)) return value;
  SetBadNumber(word);
  return 0;
}

void TextFile::Write(std::string_view piece) {
  if (encoding_ == TextEncoding::Utf8) return writer_.Write(piece);
  writer_.Write(EncodeText(piece));
}

// A name out of somebody's file may hold a line end: what follows it must not stand on a line of its own.
void TextFile::WriteLine(std::string_view line) {
  if (std::any_of(line.begin(), line.end(), IsControl)) {
    std::string whole(line);
    std::replace_if(whole.begin(), whole.end(), IsControl, ' ');
    Write(whole);
  } else {
    Write(line);
  }
  writer_.Write("\r\n");
}

std::string ScientificText(double value) {
  if (!std::isfinite(value)) value = 0;
  char digits[40];
  const auto result = std::to_chars(digits, digits + sizeof digits, value, std::chars_format::scientific, 14);
  std::string text(digits, result.ptr);
  const size_t exponent = text.find('e');
  text[exponent] = 'E';
  // Fills the exponent up to four digits: 1.5 gives "e+00", 4 characters, so two zeros go in after
  // the sign and it ends in "E+0000".
  text.insert(exponent + 2, 6 + exponent - text.size(), '0');
  // The blank stands where a minus would, so both signs give 23 characters.
  return std::signbit(value) ? text : ' ' + text;
}

std::string FixedText(double value, int width, int decimals) {
  if (!std::isfinite(value)) value = 0;
  // The largest double has 309 digits before the point, which leaves room for a sign and dozens of
  // decimals.
  char digits[400];
  const auto result = std::to_chars(digits, digits + sizeof digits, value, std::chars_format::fixed, decimals);
  std::string text(digits, result.ptr);
  // Pads on the left and never cuts: 3.14159 with width 8 and 2 decimals gives four blanks and
  // "3.14".
  if (int(text.size()) < width) text.insert(0, size_t(width) - text.size(), ' ');
  return text;
}

}  // namespace kdx
