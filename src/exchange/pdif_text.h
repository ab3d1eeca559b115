// pdif_text.h: the blocks, words, numbers and strings of a PDIF file.
#pragma once

#include <cmath>
#include <optional>
#include <string>
#include <string_view>

#include "common/progress.h"
#include "common/strings.h"

namespace kdx {

class PdifText {
 public:
  explicit PdifText(std::string_view text) : text_(text) {}

  bool GoesOn() const { return at_ < text_.size() && !OperationAborted; }

  // To the next "{", "}" or "[", which is taken, and over comments. 0 at the end of the file.
  char NextBracket() {
    while (GoesOn()) {
      const char c = text_[at_++];
      if (c == '%') at_ = std::min(text_.find('\n', at_), text_.size());
      if (c == '{') StepProgress();
      depth_ += (c == '{') - (c == '}');
      if (c == '{' || c == '}' || c == '[') return c;
    }
    return '\0';
  }

  // Whether a value comes before the block or group ends.
  bool HasValue() {
    SkipBlanks();
    return GoesOn() && std::string_view("{}[]").find(text_[at_]) == std::string_view::npos;
  }

  // The word of a block, or a name. Empty when something else comes.
  std::string Word() {
    constexpr std::string_view others = "#$%'()-./?_";
    return Take([=](char c) {
      return IsDigit(c) || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || c & 0x80 ||
             others.find(c) != std::string_view::npos;
    });
  }
  std::string Key() { return UpperCase(Word()); }
  // A name with any characters, up to a blank or a bracket.
  std::string Name() {
    return Take([](char c) { return std::string_view(" \t\r\n{}[]").find(c) == std::string_view::npos; });
  }

  // What is no number is taken, and stands in LastToken.
  std::optional<double> Number() {
    LastToken = Name();
    const auto number = ParseNumber(LastToken);
    return number && std::isfinite(*number) ? number : std::nullopt;
  }
  int Integer(int without = 0) {
    const auto number = Number();
    return number ? int(std::lround(std::clamp(*number, -1e9, 1e9))) : without;
  }
  std::string LastToken;

  // Bare, between quotes or between parentheses. Between quotes, and at line ends, blanks in a row count as one; "\b"
  // is one, too.
  std::string String() {
    if (!HasValue()) return {};
    const char first = text_[at_], end = first == '"' ? '"' : first == '(' ? ')' : '\0';
    at_ += end != '\0';
    std::string string;
    bool wasBlank = false;
    for (; at_ < text_.size(); ++at_) {
      const char c = text_[at_];
      if (string.size() >= 255 && (c & 0xC0) != 0x80) break;  // where a quotation mark is missing
      const bool isLineEnd = c == '\r' || c == '\n', isBlank = c == ' ' || c == '\t' || isLineEnd;
      if (end ? c == end : isBlank || c == ']' || c == '}') break;
      if (isBlank) {
        if (!wasBlank || (end == ')' && !isLineEnd)) string += ' ';
      } else if (c == '\\' && at_ + 1 < text_.size()) {
        string += text_[++at_] == 'b' ? ' ' : text_[at_];
      } else {
        string += c;
      }
      wasBlank = isBlank;
    }
    if (end && at_ < text_.size()) ++at_;
    return std::string(CutText(string, 255));
  }

  void SkipGroup() { at_ = std::min(text_.find(']', at_), text_.size() - 1) + 1; }
  // How many blocks are open, and out of those that were opened since.
  int Depth() const { return depth_; }
  void LeaveTo(int depth) {
    for (; depth_ > depth && at_ < text_.size(); ++at_) depth_ += (text_[at_] == '{') - (text_[at_] == '}');
  }

 private:
  void SkipBlanks() {
    while (at_ < text_.size() && std::string_view(" \t\r\n,").find(text_[at_]) != std::string_view::npos) ++at_;
  }
  template <typename Test>
  std::string Take(Test isPart) {
    SkipBlanks();
    const std::size_t start = at_;
    while (at_ < text_.size() && isPart(text_[at_])) ++at_;
    return std::string(text_.substr(start, at_ - start));
  }

  std::string_view text_;
  std::size_t at_ = 0;
  int depth_ = 0;
};

}  // namespace kdx
