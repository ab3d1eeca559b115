// word_writer.h: puts the words of a binary board file together.
#pragma once

#include <string>
#include <string_view>

#include "common/strings.h"
#include "files/binary_words.h"
#include "platform/text_file.h"

namespace kdx {

// The stream of words. What a reader would take for something else makes the file unusable.
class WordWriter {
 public:
  void Word(int value) {
    MakeRoom(1);
    CheckData(value);
    Put(value);
  }

  void Word(std::uint8_t value) { Word(int{static_cast<std::int8_t>(value)}); }

  void Long(std::int32_t value) {
    MakeRoom(2);
    CheckData(value >> 16);
    Put(value >> 16);
    Put(value);
  }

  void Tag(int attribute, std::int32_t value) {
    const bool isLong = IsLongAttribute(attribute);
    MakeRoom(isLong ? 3 : 2);
    Put(TagWord + attribute);
    if (isLong) Put(value >> 16);
    Put(value);
  }

  void Bytes(std::string_view bytes) {
    bytes = bytes.substr(0, 255);
    MakeRoom(1 + (bytes.size() + 1) / 2);
    Put(StringWord + static_cast<int>(bytes.size()));
    bytes_.append(bytes);
    if (bytes.size() % 2) bytes_ += '\0';
  }

  void Text(std::string_view text) { Bytes(EncodeText(CutText(text, 255))); }
  void Real(double value) { Bytes(ScientificText(value)); }

  // A number by which the file refers to a record.
  int Reference(int number) {
    if (number > 0xFFFF) isReadable_ = false;
    return number;
  }

  std::string Finish() {
    Put(EndWord);
    while (WordsInBlock() != 0) Put(0);
    return std::move(bytes_);
  }

  bool IsReadable() const { return isReadable_; }

 private:
  size_t WordsInBlock() const { return bytes_.size() / 2 % wordsPerBlock; }

  void Put(int word) {
    bytes_ += static_cast<char>(word);
    bytes_ += static_cast<char>(word >> 8);
  }

  // An item lies in one block, and at least one word stays free behind it.
  void MakeRoom(size_t words) {
    if (WordsInBlock() + 1 + words <= wordsPerBlock) return;
    while (WordsInBlock() != 0) Put(FillerWord);
  }

  void CheckData(int word) {
    if ((word & 0xFC00) == 0xA000) isReadable_ = false;
  }

  std::string bytes_;
  bool isReadable_ = true;
};

}  // namespace kdx
