// code_page_test.cpp: every text of a board file comes back byte for byte.
#include "platform/code_page.h"

#include <gtest/gtest.h>

#include <random>

namespace kdx {
namespace {

// Checks the conversion between the bytes of a board file and UTF-8 in both directions: known
// pairs first, then bytes to text and back, then text to bytes and back. Bytes that form no
// character must survive as well.
TEST(CodePage, KnownCharacters) {
  const struct {
    const char *bytes, *text;
  } cases[] = {
      {"", ""},
      {"U1 *?", "U1 *?"},
      {"\xB6\xA5\xB2\xE3", "顶层"},
      {"R1\xA6\xB8 10k", "R1Ω 10k"},
      {"\x81\x30\x84\x36", "¥"},
      {"\x94\x39\xDA\x33", "💩"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(DecodeText(c.bytes), c.text);
    EXPECT_EQ(EncodeText(c.text), c.bytes);
  }
}

TEST(CodePage, AnyBytesComeBack) {
  std::mt19937 random(1);
  std::string all;
  for (int first = 0; first < 256; ++first)
    for (int second = 0; second < 256; ++second) all += {char(first), char(second)};
  // Four-byte forms: first and third byte 0x81 to 0xFE, second and fourth 0x30 to 0x39. The fixed
  // seed makes a failure repeatable.
  for (int i = 0; i < 100000; ++i)
    all += {char(0x81 + random() % 126), char(0x30 + random() % 10), char(0x81 + random() % 126),
            char(0x30 + random() % 10)};
  all += "\xE3\x32\x9A\x35\x81";  // the last character of all, then half a character
  EXPECT_TRUE(EncodeText(DecodeText(all)) == all);
  EXPECT_EQ(EncodeText(DecodeText("\x80\xFF")), "\x80\xFF");
}

TEST(CodePage, EveryCharacterHasAForm) {
  std::string text;
  // Leaves out surrogates, the private use area and the last two values.
  for (int c = 0x80; c < 0x10000; ++c)
    if ((c < 0xD800 || c >= 0xF900) && c < 0xFFFE)
      text += c < 0x800 ? std::string{char(0xC0 | c >> 6), char(0x80 | (c & 63))}
                        : std::string{char(0xE0 | c >> 12), char(0x80 | (c >> 6 & 63)), char(0x80 | (c & 63))};
  EXPECT_TRUE(DecodeText(EncodeText(text)) == text);
}

TEST(CodePage, MeasuresAndCutsBetweenCharacters) {
  // Lengths count two for a Chinese character, not its three UTF-8 bytes: 2 + 2 + 1 + 1 = 6. A cut
  // at 3 therefore keeps one character only.
  EXPECT_EQ(TextLength("顶层 1"), 6u);
  EXPECT_EQ(CutText("顶层 1", 6), "顶层 1");
  EXPECT_EQ(CutText("顶层 1", 3), "顶");
  EXPECT_EQ(CutText("顶层 1", 1), "");
  EXPECT_EQ(CutText("ABC", 2), "AB");
  EXPECT_EQ(TextLength(DecodeText("\x80\xFF")), 2u);
}

}  // namespace
}  // namespace kdx
