// defaults_values.h: the lines of values that stand below each key of the defaults file, written and read alike.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "common/function_ref.h"
#include "common/length.h"

namespace kdx {

// A value in a form of its own. Plain numbers and flags stand as they are.
struct OldMils {  // a length that files before version 2 hold in mil
  Length& value;
};
struct Scientific {
  double& value;
  bool oldMils = false;
};
struct ColourParts {  // red, green and blue
  std::uint32_t& value;
};
struct Fixed {
  double& value;
  int decimals = 3;
  int width = 5;
};

// Led along the fields of a key, it writes them or takes them over. What can't be read leaves its field.
class DefaultsValues {
 public:
  DefaultsValues() = default;  // writes
  // Reads: `lines` from `next` on; a line that is one of the `keys` ends the values before it.
  DefaultsValues(const std::vector<std::string>& lines, std::size_t& next, bool oldFile,
                 bool (*isKey)(std::string_view))
      : lines_(&lines), next_(&next), oldFile_(oldFile), isKey_(isKey) {}

  bool Reading() const { return lines_; }
  bool IsDamaged() const { return damaged_; }
  const std::vector<std::string>& GetWritten() const { return written_; }

  // The values with a blank between them.
  template <class... Values>
  void Line(Values&&... values) {
    Begin();
    (Take(values), ...);
    End();
  }
  // Those of a table, with a blank behind each; a shorter line leaves the later ones.
  template <class Table>
  void Entries(Table& table, int first, int last) {
    Begin();
    for (int i = first; i <= last && (!Reading() || !words_.empty()); ++i) Take(table[i]);
    if (!Reading()) line_ += ' ';
    End();
  }
  void Text(std::string& text);
  // Lines that have a form of their own. `read` takes them off the front and tells whether it could.
  void Block(std::vector<std::string> written, FunctionRef<bool(std::span<const std::string>& lines)> read);

  // For lines of more than one form: the words that the line still has.
  std::size_t CountWords();

 private:
  void Begin();
  void End();
  std::string_view TakeWord();
  bool TakeNumber(double& number);
  bool TakeWholeNumber(std::int32_t& number);
  void Put(std::string_view word);

  template <class Int>
  void Take(Int& value) {
    if (!Reading()) return Put(std::to_string(+value));
    std::int32_t number;
    if (!TakeWholeNumber(number)) return;
    if constexpr (sizeof(Int) == 1)  // a flag or a byte takes the low 8 bits
      value = static_cast<Int>(number & 255);
    else if (std::in_range<Int>(number))
      value = static_cast<Int>(number);
    else
      damaged_ = true;
  }
  void Take(double& value) { Take(Scientific{value}); }
  void Take(OldMils length);
  void Take(Scientific real);
  void Take(Fixed real);
  void Take(ColourParts colour);

  const std::vector<std::string>* lines_ = nullptr;
  std::size_t* next_ = nullptr;
  bool oldFile_ = false, damaged_ = false;
  bool (*isKey_)(std::string_view) = nullptr;
  std::string_view words_;
  std::string line_;
  std::vector<std::string> written_;
};

}  // namespace kdx
