// pads_text.h: the words, numbers and lines of a PADS file, and the units that they stand in.
#pragma once

#include <cmath>
#include <string>
#include <string_view>

#include "common/progress.h"
#include "common/strings.h"
#include "common/units.h"

namespace kdx {

// Words of one line.
class PadsLine {
 public:
  PadsLine(std::string_view text, const double& scale) : text_(text), scale_(scale) { SkipBlanks(); }

  bool HasMore() const { return !text_.empty(); }
  std::string Rest() const { return DecodeText(text_); }
  std::string_view Word() {
    const std::string_view word = text_.substr(0, text_.find_first_of(" \t"));
    text_.remove_prefix(word.size());
    SkipBlanks();
    return word;
  }
  double Number() {
    const auto number = ParseNumber(Word());
    return number && std::isfinite(*number) ? *number : 0;
  }
  int Integer() { return int(std::lround(std::clamp(Number(), -1e9, 1e9))); }
  Length Distance() { return HoldToBoard(Number() * scale_); }

 private:
  void SkipBlanks() { text_.remove_prefix(std::min(text_.find_first_not_of(" \t"), text_.size())); }

  std::string_view text_;
  const double& scale_;
};

class PadsText {
 public:
  explicit PadsText(std::string_view text) : text_(text) {}

  double Scale = unitsPerMil;  // database units in one unit of the file

  bool GoesOn() const { return at_ < text_.size() && !OperationAborted; }

  // Whether another section or signal begins here.
  bool IsAtStar() const { return at_ < text_.size() && text_[at_] == '*'; }

  // The next word, on whatever line.
  std::string Word() {
    const auto isWhite = [this] {
      return text_[at_] == '\0' || std::string_view(" \t\r\n").find(text_[at_]) != std::string_view::npos;
    };
    while (at_ < text_.size() && isWhite()) ++at_;
    const std::size_t start = at_;
    while (at_ < text_.size() && !isWhite()) ++at_;
    return DecodeText(text_.substr(start, at_ - start));
  }
  double Number() {
    const auto number = ParseNumber(Word());
    return number && std::isfinite(*number) ? *number : 0;
  }
  int Integer() { return int(std::lround(std::clamp(Number(), -1e9, 1e9))); }
  Length Distance() { return HoldToBoard(Number() * Scale); }

  // The rest of the present line.
  PadsLine Line() {
    StepProgress();
    const std::size_t end = std::min(text_.find('\n', at_), text_.size());
    std::string_view line = text_.substr(at_, end - at_);
    at_ = std::min(end + 1, text_.size());
    if (line.ends_with('\r')) line.remove_suffix(1);
    return {line, Scale};
  }
  void SkipLines(int count) {
    while (count-- > 0 && GoesOn()) Line();
  }

  // Whether a record begins, with its first word. Remarks are passed over; another word behind a star begins the next
  // section.
  bool NextRecord(std::string& word) {
    while (GoesOn()) {
      word = Word();
      if (!word.starts_with('*')) return !word.empty();
      if (UpperCase(word).find("*REMARK") == std::string::npos) return false;
      Line();
    }
    word.clear();
    return false;
  }

 private:
  std::string_view text_;
  std::size_t at_ = 0;
};

inline Length PadsTextHeight(Length length) { return Mil(std::nearbyint(length * 0.8 * 0.75 / unitsPerMil)); }

}  // namespace kdx
