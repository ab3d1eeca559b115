// word_reader.h: takes the words of a binary board file apart.
#pragma once

#include <algorithm>
#include <cmath>
#include <optional>
#include <string>
#include <string_view>

#include "common/messages.h"
#include "common/progress.h"
#include "common/strings.h"
#include "files/binary_words.h"

namespace kdx {

// The stream of words. Anything but what was expected is reported once, stops the reading and reads as 0.
class WordReader {
 public:
  enum class Next { Data, String, Tag, End };

  explicit WordReader(std::string_view bytes) : bytes_(bytes) {}

  // What the next item is. Passes over fillers up to the end of their block.
  Next Peek() {
    while (true) {
      // The high byte alone marks a filler. Below `dataEnd_` such words were already judged to be
      // data.
      if (At(position_) >> 8 != FillerWord >> 8 || position_ < dataEnd_) break;
      size_t end = position_;
      // The second condition gets the scan going when the position is itself the start of a block.
      while (end % wordsPerBlock != 0 || end == position_) {
        if (At(end) >> 8 != FillerWord >> 8) break;
        ++end;
      }
      // Fillers are real only if they run to the end of the block. With blocks of 8 words, a run
      // over 5, 6 and 7 moves the position to 8; if word 7 is something else, `dataEnd_` becomes 7
      // and words 5 and 6 are handed out as data.
      if (end % wordsPerBlock == 0) {
        position_ = end;
      } else {  // it was data all the same
        if (!isRecovering_) ShowIntegrityRecoverMessage();
        isRecovering_ = true;
        dataEnd_ = end;
      }
    }
    if (position_ >= bytes_.size() / 2) return Next::End;
    switch (At(position_) & 0xFF00) {
      case StringWord: return Next::String;
      case EndWord: return Next::End;
      case TagWord: return Next::Tag;
      default: return Next::Data;
    }
  }

  // Asks for the word itself and passes over no fillers, whereas Peek also gives End when the
  // bytes run out.
  bool IsAtEndWord() const { return At(position_) >> 8 == EndWord >> 8; }

  // Sign-extends, so 0xFFFF is -1 here and 65535 in Number.
  int Word() { return Expect(Next::Data) ? static_cast<std::int16_t>(Take()) : 0; }
  int Number() { return Word() & 0xFFFF; }

  std::int32_t Long() {
    if (!Expect(Next::Data)) return 0;
    // Taken in a statement of its own, because the operands of | have no fixed order of
    // evaluation. Only the first word is checked, as the second may look like any item.
    const std::uint32_t high = Take();
    return static_cast<std::int32_t>(high << 16 | Take());
  }

  std::int32_t LongLowWordFirst() {
    if (!Expect(Next::Data)) return 0;
    const std::uint32_t low = Take();
    return static_cast<std::int32_t>(low | std::uint32_t{Take()} << 16);
  }

  std::string_view Bytes() {
    if (!Expect(Next::String)) return {};
    const size_t length = Take() & 0xFF;
    // The view points into the bytes given to the constructor, which must outlive it. The min
    // keeps substr from throwing when the position is past the end.
    const std::string_view text = bytes_.substr(std::min(position_ * 2, bytes_.size()), length);
    // Odd lengths are padded: 5 bytes take 3 words.
    position_ += (length + 1) / 2;
    if (text.size() < length) Fail();
    return text;
  }

  std::string Text(size_t length) {
    const std::string text = DecodeText(Bytes());
    return std::string(CutText(text, length));
  }

  double Real() {
    std::string_view text = Bytes();
    const std::optional<double> value = TakeNumber(text);
    if (!value && IsGood()) Fail();
    return value && std::isfinite(*value) ? *value : 0;
  }

  struct Attribute {
    int number;
    std::int32_t value;
  };
  // Doesn't check the kind of item, so Peek must have given Tag before.
  Attribute Tag(bool shortLongs) {
    const int number = Take() & 0xFF;
    if (number >= AttributeCount) return Fail(), Attribute{0, 0};
    const std::uint32_t first = Take();
    // With `shortLongs`, long attributes too take one word, which is sign-extended.
    if (!IsLongAttribute(number) || shortLongs) return {number, static_cast<std::int16_t>(first)};
    return {number, static_cast<std::int32_t>(first << 16 | Take())};
  }

  void Fail() {
    if (!failed_ && !OperationAborted) ShowFileCorruptionMessage();
    failed_ = true;
  }
  bool IsGood() const { return !failed_ && !OperationAborted; }

 private:
  std::uint16_t At(size_t position) const {
    if (position * 2 + 1 >= bytes_.size()) return 0;
    // Without the casts, a signed char from 0x80 up would fill the upper byte with ones.
    return static_cast<std::uint16_t>(std::uint8_t(bytes_[position * 2]) | std::uint8_t(bytes_[position * 2 + 1]) << 8);
  }
  std::uint16_t Take() { return At(position_++); }

  bool Expect(Next item) {
    if (IsGood() && Peek() != item) Fail();
    return IsGood();
  }

  std::string_view bytes_;
  size_t position_ = 0;  // in words
  size_t dataEnd_ = 0;   // up to here, what looks like filler is data
  bool isRecovering_ = false;
  bool failed_ = false;
};

}  // namespace kdx
