// names.cpp: the pieces of file names, and the names that follow one another.
#include "common/names.h"

#include <algorithm>
#include <iterator>

#include "common/strings.h"
#include "platform/files.h"

namespace kdx {

namespace {

// Takes paths apart, exchanges their extensions, and counts designators on. IncrementDesignator
// reads the step: a number goes to StepNumber, a letter to StepLetter, which hands an overflow
// past Z to CarryInto; names that can't be counted come back unchanged. This table serves
// GiveExtension, which compares in capitals and with the dot, so entries must be written that way;
// the lone "." lets a dot at the end of a name be replaced.
constexpr std::string_view writtenExtensions[] = {
    ".",    ".$$$", ".APT", ".BAK", ".BOM", ".DMP", ".DRC", ".DRL", ".DRR", ".DSN", ".DXF", ".ECO", ".HYP",
    ".INP", ".LIB", ".LOG", ".NET", ".PAD", ".PCB", ".PDL", ".PIK", ".PLT", ".REP", ".TXT", ".VLD", ".WAS",
};

bool IsSign(char c) { return c == '+' || c == '-'; }
bool IsUpper(char c) { return c >= 'A' && c <= 'Z'; }
bool IsLetter(char c) { return IsUpper(c) || (c >= 'a' && c <= 'z'); }

// Where the characters at the end of `text` begin that `belongs` accepts.
template <class Test>
std::size_t TailBegin(std::string_view text, Test belongs) {
  // Gives text.size() when the last character already fails, and 0 when all of them belong.
  std::size_t begin = text.size();
  while (begin > 0 && belongs(text[begin - 1])) --begin;
  return begin;
}

std::string AddTo(std::string_view number, std::int64_t step) {
  // What doesn't parse, such as a mixture of digits and signs, is returned as it stood.
  const auto value = ParseWholeNumber(number);
  return value ? LongToStr(*value + step) : std::string(number);
}

// `name` must not be empty because of back(); IncrementDesignator sees to that.
std::string StepNumber(std::string_view name, std::int64_t step) {
  if (IsDigit(name.back())) {
    // A sign counts as part of the number at the end: D-3 by 1 becomes D-2.
    const std::size_t begin = TailBegin(name, [](char c) { return IsDigit(c) || IsSign(c); });
    return std::string(name.substr(0, begin)) + AddTo(name.substr(begin), step);
  }
  const std::size_t end = std::find_if_not(name.begin(), name.end(), IsDigit) - name.begin();
  // Digits in the middle alone are not counted: A1B stays.
  if (end == 0) return std::string(name);
  return AddTo(name.substr(0, end), step) + std::string(name.substr(end));
}

// Adds one to the text before a letter that went past Z: Z becomes A and carries on; what can't be counted on gets a
// new first letter behind it.
void CarryInto(std::string& rest, char first) {
  // `first` is 'A' or 'a', so `last` is the Z of the same case. For AZZ, `rest` is AZ: its Z turns
  // to A and the A before it to B, which gives BA and, with the new last letter, BAA.
  const char last = first + 25;
  std::size_t position = TailBegin(rest, [last](char c) { return c == last; });
  std::fill(rest.begin() + position, rest.end(), first);
  const char before = position > 0 ? rest[position - 1] : '\0';
  // 9 and Z have no successor in one character, so a letter is put in behind them: 9Z becomes 9AA,
  // while 1Z becomes 2A.
  if ((before >= '0' && before < '9') || (IsLetter(before) && before != 'Z' && before != 'z'))
    ++rest[position - 1];
  else
    rest.insert(position, 1, first);
}

std::string StepLetter(std::string_view name, int step) {
  // Digits behind the letter are kept: A1 by one letter becomes B1.
  const std::size_t digits = TailBegin(name, IsDigit);
  if (digits == 0 || !IsLetter(name[digits - 1])) return std::string(name);
  const char first = IsUpper(name[digits - 1]) ? 'A' : 'a';
  std::string rest(name.substr(0, digits - 1));
  int index = name[digits - 1] - first + step;
  // The index is at most 25 and the step at most 26, so one subtraction is enough. Y by C is 24 +
  // 3 = 27, leaving 1: B with a carry, AB.
  if (index >= 26) {
    index -= 26;
    CarryInto(rest, first);
  }
  return rest + static_cast<char>(first + index) + std::string(name.substr(digits));
}

}  // namespace

// Without a slash, rfind gives npos, and adding 1 wraps it to 0: the whole path is the name.
std::string ExtractFileName(std::string_view path) { return std::string(path.substr(path.rfind('/') + 1)); }

std::string ExtractDirectory(std::string_view path) {
  const std::size_t slash = path.rfind('/');
  if (slash == path.npos) return "";
  // A slash at the very front is kept, as the root would otherwise come out empty like a path
  // without a directory.
  return std::string(path.substr(0, std::max<std::size_t>(slash, 1)));
}

bool HasExtension(std::string_view path) { return !SplitFileName(path).extension.empty(); }

std::string ChangeFileExtension(std::string_view path, std::string_view extension) {
  const SplitPath split = SplitFileName(path);
  return split.directory + split.baseName + "." + std::string(extension);
}

std::string GiveExtension(std::string_view path, std::string_view extension) {
  const std::string present = UpperCase(SplitFileName(path).extension);
  // The comparison ignores case, and a path that already fits keeps its own spelling: a.pcb stays
  // when PCB is wanted.
  if (!extension.empty() && present == "." + UpperCase(extension)) return std::string(path);
  const bool isWritten = std::any_of(std::begin(writtenExtensions), std::end(writtenExtensions),
                                     [&](std::string_view written) { return present == written; });
  const std::string_view name = path.substr(0, path.size() - (isWritten ? present.size() : 0));
  return std::string(name) + (extension.empty() ? "" : ".") + std::string(extension);
}

std::string IncrementDesignator(std::string_view name, std::string_view step) {
  if (name.empty() || step.empty()) return std::string(name);
  const std::size_t sign = IsSign(step[0]) ? 1 : 0;
  // Only the sign and the digits at the front of the step count; whatever follows them is ignored.
  const std::size_t end = std::find_if_not(step.begin() + sign, step.end(), IsDigit) - step.begin();
  if (const auto number = ParseWholeNumber(step.substr(0, end))) return StepNumber(name, *number);
  const std::string letter = UpperCase(step.substr(0, 1));
  // A counts as 1, so C moves the letter on by 3; the case of the step doesn't matter.
  return IsLetter(letter[0]) ? StepLetter(name, letter[0] - 'A' + 1) : std::string(name);
}

}  // namespace kdx
