// damage.cpp: one damage at a time, chosen by chance.
#include "support/damage.h"

#include <algorithm>
#include <iterator>

namespace kdx {

namespace {

// Picks one of several kinds of damage by chance and applies it to a byte string in place.
// Everything random is drawn from the caller's generator, so the same bytes and the same generator
// state give the same damage again. Three draws out of ten put one of the values listed here
// between two separators; the others work on raw bytes without regard to structure. Some draws
// leave the bytes as they were, so a caller can't count on a difference.
const std::string& AnyValue(std::mt19937& random) {
  constexpr std::size_t beyondMeasure = 100'000;
  // Static, so the strings of 100'000 characters are built once, and the reference handed out
  // stays valid after the call.
  static const std::string values[] = {"0",
                                       "-1",
                                       "-0",
                                       "2147483647",
                                       "-2147483648",
                                       "99999999999",
                                       "32768",
                                       "255",
                                       "256",
                                       "35",
                                       "1e308",
                                       "1e999",
                                       "-1e-999",
                                       "nan",
                                       "inf",
                                       "-0.001",
                                       "65536",
                                       "",
                                       "ENDCOMP",
                                       "(",
                                       ")",
                                       "[",
                                       "*",
                                       "%",
                                       ",",
                                       "\"",
                                       "\r\nNETDEF",
                                       "6",
                                       "16001",
                                       "\r\nCOMP\r\n",
                                       std::string(1, '\0'),
                                       std::string(beyondMeasure, 'A'),
                                       std::string(beyondMeasure, '9'),
                                       std::string(beyondMeasure, '('),
                                       std::string(beyondMeasure, ' '),
                                       std::string(beyondMeasure, '\n')};
  return values[random() % std::size(values)];
}

}  // namespace

void DamageOnce(std::string& bytes, std::mt19937& random) {
  if (bytes.empty()) return;
  // The piece may reach beyond the end: with 10 bytes, place 8 and length 5 are possible. erase
  // and substr then stop at the last byte.
  const std::size_t at = random() % bytes.size(), length = 1 + random() % std::min<std::size_t>(400, bytes.size());
  switch (random() % 10) {
    case 0:  // one byte
      bytes[at] = static_cast<char>(random());
      break;
    case 1:  // one bit
      // The shift binds tighter than the exclusive or: a draw of 3 flips the bit of value 8 and
      // leaves the other seven.
      bytes[at] = static_cast<char>(bytes[at] ^ 1 << random() % 8);
      break;
    case 2:  // a piece is missing
      bytes.erase(at, length);
      break;
    case 3:  // a piece stands twice, or elsewhere
      // The place is at most size - 1, so the copy goes before some byte and is never appended.
      bytes.insert(random() % bytes.size(), bytes.substr(at, length));
      break;
    case 4:  // cut off
      // Place 0 leaves an empty string, which later calls return untouched.
      if (random() % 4 == 0) bytes.resize(at);
      break;
    case 5:  // a word that carries structure in binary files
      // Goes to an odd offset, 6 becoming 7. Where that lies past the end, as with 7 bytes, the
      // last byte is taken.
      bytes[std::min(at | 1, bytes.size() - 1)] = static_cast<char>(0xA0 + random() % 4);
      break;
    case 6:  // a line without an end
      if (random() % 4 == 0)
        std::replace_if(
            bytes.begin() + std::ptrdiff_t(at), bytes.end(), [](char c) { return c == '\n' || c == '\r'; }, ' ');
      break;
    default: {  // another value
      constexpr const char* ends = " ,;\t\r\n";
      // From place 0 in "a 12,b" the separators are found at 1 and 4, and the two bytes between
      // them are replaced. Two separators side by side enclose nothing, so the value is inserted
      // there. After the last separator the value reaches to the end of the bytes.
      const std::size_t start = bytes.find_first_of(ends, at);
      if (start == std::string::npos) break;
      const std::size_t end = std::min(bytes.find_first_of(ends, start + 1), bytes.size());
      bytes.replace(start + 1, end - start - 1, AnyValue(random));
    }
  }
}

}  // namespace kdx
