// packed_fields.cpp: takes the records of binary files apart and puts them together.
#include "files/packed_fields.h"

#include <algorithm>
#include <cmath>

#include "platform/code_page.h"

namespace kdx {
namespace {

// substr throws when its start lies beyond the end, so the offset is first held to the record's
// size. A field wholly outside gives an empty view, one partly outside a short view.
std::string_view Part(std::string_view record, size_t offset, size_t length) {
  return record.substr(std::min(offset, record.size()), length);
}

// The fraction has 39 bits, in bytes 1 to 5, and a leading 1 that is not stored. So 1.0 is the
// exponent byte 129 with a fraction of zero.
constexpr int fractionBits = 39;
constexpr int exponentBias = 129;  // an exponent byte of 0 is the number 0

}  // namespace

int ByteAt(std::string_view record, size_t offset) {
  return offset < record.size() ? static_cast<std::uint8_t>(record[offset]) : 0;
}

// The cast to 16 bits brings the sign in: bytes FF FF give -1, which NumberAt turns into 65535.
int WordAt(std::string_view record, size_t offset) {
  return static_cast<std::int16_t>(ByteAt(record, offset) | ByteAt(record, offset + 1) << 8);
}

// Both halves are joined without their signs; a negative low half would otherwise fill the high
// one with ones.
std::int32_t LongAt(std::string_view record, size_t offset) {
  return static_cast<std::int32_t>(std::uint32_t(NumberAt(record, offset)) | std::uint32_t(NumberAt(record, offset + 2))
                                                                                 << 16);
}

double RealAt(std::string_view record, size_t offset) {
  const int exponent = ByteAt(record, offset);
  if (exponent == 0) return 0;
  // Byte 5 holds the sign in its top bit and the highest 7 bits of the fraction below it. The loop
  // then goes down to byte 1, the lowest.
  std::int64_t fraction = ByteAt(record, offset + 5) & 0x7F;
  for (size_t i = 4; i > 0; --i) fraction = fraction << 8 | ByteAt(record, offset + i);
  // Puts the leading 1 back at bit 39. With exponent byte 130 and 0x20 in byte 5 the fraction is a
  // quarter: 1.25 * 2 = 2.5.
  const double value = std::ldexp(double(fraction | std::int64_t{1} << fractionBits),  //
                                  exponent - exponentBias - fractionBits);
  return ByteAt(record, offset + 5) & 0x80 ? -value : value;
}

std::string TextAt(std::string_view record, size_t offset, size_t length) {
  const std::string_view bytes = Part(record, offset, length);
  return DecodeText(bytes.substr(0, bytes.find('\0')));
}

// A count above the field's length is held to that length.
std::string ShortTextAt(std::string_view record, size_t offset, size_t length) {
  return DecodeText(Part(record, offset + 1, std::min(length, size_t(ByteAt(record, offset)))));
}

// Keeps the low 8 bits of the value. Unlike the reading functions, it throws when the offset lies
// beyond the record.
void PutByte(std::string& record, size_t offset, int value) { record.at(offset) = static_cast<char>(value); }

void PutWord(std::string& record, size_t offset, int value) {
  PutByte(record, offset, value);
  PutByte(record, offset + 1, value >> 8);
}

void PutLong(std::string& record, size_t offset, std::int32_t value) {
  PutWord(record, offset, value);
  PutWord(record, offset + 2, value >> 16);
}

void PutReal(std::string& record, size_t offset, double value) {
  int exponent = 0;
  // The value as a fraction from 1/2 to 1, of which 40 bits are kept.
  auto bits = static_cast<std::int64_t>(
      std::nearbyint(std::ldexp(std::frexp(std::isfinite(value) ? std::abs(value) : 0, &exponent), fractionBits + 1)));
  // Just below 1 the rounding can give 2^40, one bit too many; half of it with the next exponent
  // is the same number.
  if (bits >> (fractionBits + 1)) {  // rounded up to 1
    bits >>= 1;
    ++exponent;
  }
  // frexp splits 1.0 into 1/2 and exponent 1, hence the 1 less: 1 + 129 - 1 = 129.
  exponent += exponentBias - 1;
  // What the exponent byte can't hold, too small or too large, is written as 0.
  if (bits == 0 || exponent <= 0 || exponent > 255) exponent = 0, bits = 0;
  PutByte(record, offset, exponent);
  for (size_t i = 1; i <= 4; ++i, bits >>= 8) PutByte(record, offset + i, static_cast<int>(bits & 0xFF));
  // By now bit 7 is the leading 1; the mask drops it and the sign takes its place.
  PutByte(record, offset + 5, static_cast<int>(bits & 0x7F) | (exponent && value < 0 ? 0x80 : 0));
}

// As many bytes are taken out as are put in, so the record keeps its length while the field lies
// inside it.
void PutText(std::string& record, size_t offset, size_t length, std::string_view text) {
  const std::string bytes = EncodeText(CutText(text, length));
  record.replace(offset, bytes.size(), bytes);
}

void PutShortText(std::string& record, size_t offset, size_t length, std::string_view text) {
  const std::string bytes = EncodeText(CutText(text, length));
  PutByte(record, offset, static_cast<int>(bytes.size()));
  record.replace(offset + 1, bytes.size(), bytes);
}

}  // namespace kdx
