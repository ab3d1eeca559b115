// text_fields.h: the lines of values that text board files are made of.
#pragma once

#include <charconv>
#include <string>
#include <string_view>
#include <type_traits>

#include "platform/text_file.h"

namespace kdx {

// A real in fixed-point form with three decimals, and one with all its digits.
struct FixedReal {
  double value;
  int width = 4;
};
struct FloatingReal {
  double value;
};

class FieldWriter {
 public:
  explicit FieldWriter(TextFile& file) : file_(file) {}

  // The values with a blank between them.
  template <typename First, typename... Others>
  void Line(const First& first, const Others&... others) {
    Put(first);
    ((line_ += ' ', Put(others)), ...);
    EndLine();
  }

  // A value with a blank behind it or in front; the line stays open.
  template <typename Value>
  void Spaced(const Value& value) {
    Put(value);
    line_ += ' ';
  }
  template <typename Value>
  void Led(const Value& value) {
    line_ += ' ';
    Put(value);
  }

  void EndLine();

  // Alone on its line.
  void Text(std::string_view text);

 private:
  void Put(const char* word) { line_ += word; }
  void Put(const FixedReal& real) { line_ += FixedText(real.value, real.width, 3); }
  void Put(const FloatingReal& real) { line_ += ScientificText(real.value); }
  template <typename Integer>
  requires std::is_integral_v<Integer> || std::is_enum_v<Integer>
  void Put(Integer value) {
    char digits[12];
    line_.append(digits, std::to_chars(digits, digits + sizeof digits, static_cast<int>(value)).ptr);
  }

  TextFile& file_;
  std::string line_;
};

class FieldReader {
 public:
  explicit FieldReader(TextFile& file) : file_(file) {}

  int Integer();
  bool Flag() { return (Integer() & 255) != 0; }
  double Real();
  std::string Text(size_t length);  // the rest of the line, at most so many bytes of the code page
  void SkipLine() { file_.SkipLine(); }

  // False once the file ended inside a value or before it, or a word was no number. Values are 0 or empty then.
  bool Complete() const;

 private:
  TextFile& file_;
  bool ended_ = false;
};

}  // namespace kdx
