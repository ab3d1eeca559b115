// code_page.cpp: the tables of GB18030, taken once from the C library, and the two conversions.
#include "platform/code_page.h"

#include <iconv.h>

#include <cstdint>
#include <cstring>
#include <memory>

namespace kdx {
namespace {

// Converts between UTF-8 and GB18030, and measures or cuts UTF-8 text by the bytes it takes in
// GB18030. The tables cover characters below U+10000 and are filled through iconv at first need;
// those above are computed. DecodeText reads the tables itself, while EncodeText, TextLength and
// CutText step through NextCharacter and so agree on every length. Bytes that can't be decoded
// travel as code points from 0x10FF80 on, which NextCharacter turns back into the same single
// bytes.
constexpr uint32_t firstStrayByte = 0x10FF80;  // stands for byte 0x80; the following ones for the next bytes
// That form is 90 30 81 30: (0x90 - 0x81) * 12600 = 189000.
constexpr int planesStart = 189000;            // the four-byte form of U+10000, counted from 81 30 81 30

struct Tables {
  uint32_t fromUnicode[0x10000] = {};  // the bytes of a character, first byte highest; 0 when it has none
  uint16_t fromTwoBytes[0x8000] = {};  // by first byte - 0x80 and second byte
  uint16_t fromFourBytes[39420] = {};  // by place among the four-byte forms
};

// The bytes are digits with 126, 10, 126 and 10 possible values, so 81 31 81 30 is place 1260.
// They must be in range already; DecodeText checks them first.
int FourBytePlace(const unsigned char* b) {
  return (((b[0] - 0x81) * 10 + b[1] - 0x30) * 126 + b[2] - 0x81) * 10 + b[3] - 0x30;
}

// The inverse of FourBytePlace: 189000 gives 0x90308130.
uint32_t FourByteForm(int place) {
  const uint32_t b3 = 0x30 + place % 10, b2 = 0x81 + place / 10 % 126;
  const uint32_t b1 = 0x30 + place / 1260 % 10, b0 = 0x81 + place / 12600;
  return b0 << 24 | b1 << 16 | b2 << 8 | b3;
}

std::unique_ptr<Tables> MakeTables() {
  auto tables = std::make_unique<Tables>();
  iconv_t converter = iconv_open("GB18030", "UTF-16LE");
  // Without a converter the tables stay zero: other characters below U+10000 are then encoded as
  // '?', and their bytes decode as stray ones.
  for (uint32_t c = 0x80; c < 0x10000 && converter != iconv_t(-1); ++c) {
    // Surrogates are no characters by themselves.
    if (c >= 0xD800 && c < 0xE000) continue;
    char in[2] = {char(c & 255), char(c >> 8)};
    unsigned char out[8];
    char *from = in, *to = reinterpret_cast<char*>(out);
    size_t inLeft = 2, outLeft = sizeof out;
    if (iconv(converter, &from, &inLeft, &to, &outLeft) == size_t(-1)) {
      // Brings the converter back to its initial state after a failure, before the next character.
      iconv(converter, nullptr, nullptr, nullptr, nullptr);
      continue;
    }
    // Of 8 bytes of room, 6 left means a two-byte form and 4 left a four-byte form.
    if (outLeft == 6) {
      tables->fromUnicode[c] = out[0] << 8 | out[1];
      tables->fromTwoBytes[(out[0] - 0x80) << 8 | out[1]] = c;
    } else if (outLeft == 4 && FourBytePlace(out) < 39420) {
      tables->fromUnicode[c] = FourByteForm(FourBytePlace(out));
      tables->fromFourBytes[FourBytePlace(out)] = c;
    }
  }
  if (converter != iconv_t(-1)) iconv_close(converter);
  return tables;
}

const Tables& GetTables() {
  // Built once, even when several threads ask first. The tables take some 400 KB, hence the heap.
  static const std::unique_ptr<Tables> tables = MakeTables();
  return *tables;
}

size_t AsciiLength(std::string_view text) {
  size_t i = 0;
  for (uint64_t word; i + 8 <= text.size(); i += 8) {
    // Copied because the text may not be aligned for a 64-bit read. A word with any high bit set
    // is left to the loop below, which finds the exact byte.
    std::memcpy(&word, text.data() + i, 8);
    if (word & 0x8080808080808080u) break;
  }
  while (i < text.size() && static_cast<unsigned char>(text[i]) < 0x80) ++i;
  return i;
}

void AppendUtf8(std::string& text, uint32_t c) {
  if (c < 0x80) {
    text += char(c);
  } else if (c < 0x800) {
    text += {char(0xC0 | c >> 6), char(0x80 | (c & 63))};
  } else if (c < 0x10000) {
    text += {char(0xE0 | c >> 12), char(0x80 | (c >> 6 & 63)), char(0x80 | (c & 63))};
  } else {
    text += {char(0xF0 | c >> 18), char(0x80 | (c >> 12 & 63)), char(0x80 | (c >> 6 & 63)), char(0x80 | (c & 63))};
  }
}

struct Character {
  uint32_t bytes;  // in the code page, first byte highest
  int count;       // of these bytes
  size_t length;   // in UTF-8
};

// The character at the start of a UTF-8 text. A byte that breaks UTF-8 stands for itself.
Character NextCharacter(std::string_view text) {
  const auto* s = reinterpret_cast<const unsigned char*>(text.data());
  const unsigned char lead = s[0];
  if (lead < 0x80) return {lead, 1, 1};
  const size_t length = lead >= 0xF0 ? 4 : lead >= 0xE0 ? 3 : 2;
  // Keeps the lead byte's share of the value: 5, 4 or 3 bits for lengths 2, 3 and 4.
  uint32_t c = lead & (0x7F >> length);
  // The length is tested before the loop reads on, so a character cut off at the end counts as a
  // broken byte.
  bool valid = lead >= 0xC2 && lead < 0xF5 && length <= text.size();
  for (size_t i = 1; valid && i < length; ++i) {
    valid = (s[i] & 0xC0) == 0x80;
    c = c << 6 | (s[i] & 63);
  }
  constexpr uint32_t smallest[] = {0, 0, 0x80, 0x800, 0x10000};
  // Refuses values written longer than necessary, such as E0 80 80 for 0.
  if (!valid || c < smallest[length] || c > 0x10FFFF) return {lead, 1, 1};
  // Must come before the next test, which would give these a four-byte form.
  if (c >= firstStrayByte) return {c - firstStrayByte + 0x80, 1, length};
  if (c >= 0x10000) return {FourByteForm(planesStart + int(c - 0x10000)), 4, length};
  const uint32_t bytes = GetTables().fromUnicode[c];
  if (!bytes) return {'?', 1, length};
  return {bytes, bytes > 0xFFFF ? 4 : 2, length};
}

}  // namespace

std::string DecodeText(std::string_view bytes) {
  size_t i = AsciiLength(bytes);
  std::string text(bytes.substr(0, i));
  if (i == bytes.size()) return text;
  const Tables& tables = GetTables();
  // Two bytes often become three in UTF-8.
  text.reserve(bytes.size() + bytes.size() / 2);
  while (i < bytes.size()) {
    const auto* b = reinterpret_cast<const unsigned char*>(bytes.data()) + i;
    const size_t left = bytes.size() - i;
    uint32_t c = 0;
    size_t used = 1;
    if (b[0] < 0x80) {
      c = b[0];
    } else if (left >= 2 && b[0] > 0x80 && b[0] < 0xFF && b[1] >= 0x40) {
      // A second byte from 0x40 on marks a two-byte form; digits 0x30 to 0x39 lead to the
      // four-byte test.
      c = tables.fromTwoBytes[(b[0] - 0x80) << 8 | b[1]];
      used = 2;
    } else if (left >= 4 && b[0] > 0x80 && b[0] < 0xFF && b[1] >= 0x30 && b[1] <= 0x39 && b[2] > 0x80 && b[2] < 0xFF &&
               b[3] >= 0x30 && b[3] <= 0x39) {
      const int place = FourBytePlace(b);
      if (place < 39420) c = tables.fromFourBytes[place];
      if (place >= planesStart) c = 0x10000 + uint32_t(place - planesStart);
      // Code points reserved for stray bytes, and anything beyond, aren't accepted from the input,
      // or encoding would shorten them to one byte.
      if (c >= firstStrayByte) c = 0;
      used = 4;
    }
    // Zero means that nothing was found, except for a real zero byte.
    if (c || b[0] == 0) {
      AppendUtf8(text, c);
      i += used;
    } else {
      AppendUtf8(text, firstStrayByte + b[0] - 0x80);
      // Only the first byte is given up; the next one may start a valid character.
      ++i;
    }
  }
  return text;
}

std::string EncodeText(std::string_view text) {
  size_t i = AsciiLength(text);
  std::string bytes(text.substr(0, i));
  while (i < text.size()) {
    const Character c = NextCharacter(text.substr(i));
    for (int shift = 8 * (c.count - 1); shift >= 0; shift -= 8) bytes += char(c.bytes >> shift);
    i += c.length;
  }
  return bytes;
}

// Changes ASCII letters only; the bytes of longer UTF-8 characters lie above this range.
std::string UpperCase(std::string_view text) {
  std::string result(text);
  for (char& c : result)
    if (c >= 'a' && c <= 'z') c -= 'a' - 'A';
  return result;
}

// Equals the size of EncodeText's result, without building it.
size_t TextLength(std::string_view text) {
  size_t i = AsciiLength(text), length = i;
  while (i < text.size()) {
    const Character c = NextCharacter(text.substr(i));
    length += c.count;
    i += c.length;
  }
  return length;
}

std::string_view CutText(std::string_view text, size_t length) {
  if (text.size() <= length && AsciiLength(text) == text.size()) return text;
  size_t i = 0;
  for (size_t used = 0; i < text.size();) {
    const Character c = NextCharacter(text.substr(i));
    used += c.count;
    // A character that doesn't fit whole is dropped: with a length of 3, two characters of two
    // bytes each are cut to one.
    if (used > length) break;
    i += c.length;
  }
  return text.substr(0, i);
}

}  // namespace kdx
