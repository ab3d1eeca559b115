// defaults_values.cpp: the forms of the values in the defaults file.
#include "app/defaults_values.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "common/strings.h"
#include "common/units.h"
#include "platform/text_file.h"

namespace kdx {

void DefaultsValues::Begin() {
  if (!Reading()) return;
  // Empty lines before numbers count for nothing.
  while (*next_ < lines_->size() && TrimBlanks((*lines_)[*next_]).empty()) ++*next_;
  // A key line isn't taken, so values that are too few can't swallow the next key. words_ is then
  // empty, and each number fails and keeps its old value. It is only a view, so the lines must
  // outlive it.
  if (*next_ < lines_->size() && !isKey_((*lines_)[*next_]))
    words_ = (*lines_)[(*next_)++];
  else
    words_ = {}, damaged_ = true;
}

// Words left over on the line are dropped. On writing, exchange hands over the finished line and
// empties line_ for the next one.
void DefaultsValues::End() {
  words_ = {};
  if (!Reading()) written_.push_back(std::exchange(line_, {}));
}

// Looks at the next line without taking it; with no line left the answer is 0.
std::size_t DefaultsValues::CountWords() {
  std::size_t count = 0;
  bool inWord = false;
  for (char c : *next_ < lines_->size() ? (*lines_)[*next_] : std::string()) {
    if (c != ' ' && !inWord) ++count;
    inWord = c != ' ';
  }
  return count;
}

std::string_view DefaultsValues::TakeWord() {
  const auto skipBlanks = [&] { words_.remove_prefix(std::min(words_.find_first_not_of(" \t"), words_.size())); };
  skipBlanks();
  const std::string_view word = words_.substr(0, words_.find_first_of(" \t"));
  words_.remove_prefix(word.size());
  skipBlanks();
  return word;
}

bool DefaultsValues::TakeNumber(double& number) {
  const std::optional<double> read = ParseNumber(TakeWord());
  const bool isGood = read && std::isfinite(*read);
  // The flag is only added to, so a good number can't clear an earlier fault.
  damaged_ |= !isGood;
  if (isGood) number = *read;
  return isGood;
}

bool DefaultsValues::TakeWholeNumber(std::int32_t& number) {
  const std::optional<std::int32_t> read = ParseWholeNumber(TakeWord());
  damaged_ |= !read;
  if (read) number = *read;
  return read.has_value();
}

void DefaultsValues::Put(std::string_view word) {
  if (!line_.empty()) line_ += ' ';
  line_ += word;
}

void DefaultsValues::Take(OldMils length) {
  if (!Reading()) return Take(length.value);
  double number;
  // The number is scaled before it is held to the board, so the limit applies to board units in
  // both kinds of file.
  if (TakeNumber(number)) length.value = HoldToBoard(oldFile_ ? number * unitsPerMil : number);
}

void DefaultsValues::Take(Scientific real) {
  if (!Reading()) return Put(ScientificText(real.value));
  if (!TakeNumber(real.value)) return;
  // Only a value marked oldMils is scaled, then rounded to a whole unit.
  if (oldFile_ && real.oldMils) real.value = std::nearbyint(real.value * unitsPerMil);
}

void DefaultsValues::Take(Fixed real) {
  if (!Reading()) return Put(FixedText(real.value, real.width, real.decimals));
  TakeNumber(real.value);
}

void DefaultsValues::Take(ColourParts colour) {
  std::uint32_t whole = 0;
  for (const int shift : {0, 8, 16}) {
    auto part = static_cast<std::uint8_t>(colour.value >> shift);
    Take(part);
    whole |= std::uint32_t{part} << shift;
  }
  colour.value = whole;
}

// The whole line, empty or not. A text with a line break would shift all that follows.
void DefaultsValues::Text(std::string& text) {
  if (!Reading())
    written_.push_back(text.find_first_of("\r\n") == std::string::npos ? text : std::string());
  else if (*next_ < lines_->size() && !isKey_((*lines_)[*next_]))
    text = (*lines_)[(*next_)++];
  else
    damaged_ = true;
}

void DefaultsValues::Block(std::vector<std::string> written,
                           FunctionRef<bool(std::span<const std::string>& lines)> read) {
  if (!Reading()) {
    // Replaces what written_ held, so a block must be the first value of its key.
    written_ = std::move(written);
    return;
  }
  // The reader shortens this span from the front; what remains tells where the next value starts,
  // even after a failure.
  std::span<const std::string> left = std::span(*lines_).subspan(*next_);
  damaged_ |= !read(left);
  *next_ = lines_->size() - left.size();
}

}  // namespace kdx
