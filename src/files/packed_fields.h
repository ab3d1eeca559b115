// packed_fields.h: numbers and texts at fixed places of the records that binary files consist of. Numbers stand with
// their low byte first. What lies beyond the end of a record reads as 0.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "common/units.h"

namespace kdx {

int ByteAt(std::string_view record, size_t offset);
int WordAt(std::string_view record, size_t offset);  // with its sign
inline Length MilsAt(std::string_view record, size_t offset) { return Mil(WordAt(record, offset)); }
inline int NumberAt(std::string_view record, size_t offset) { return WordAt(record, offset) & 0xFFFF; }
std::int32_t LongAt(std::string_view record, size_t offset);
double RealAt(std::string_view record, size_t offset);                           // 6 bytes; always finite
std::string TextAt(std::string_view record, size_t offset, size_t length);       // up to a zero byte
std::string ShortTextAt(std::string_view record, size_t offset, size_t length);  // behind a byte that counts it

void PutByte(std::string& record, size_t offset, int value);
void PutWord(std::string& record, size_t offset, int value);
void PutLong(std::string& record, size_t offset, std::int32_t value);
void PutReal(std::string& record, size_t offset, double value);
void PutText(std::string& record, size_t offset, size_t length, std::string_view text);  // the rest stays as it is
void PutShortText(std::string& record, size_t offset, size_t length, std::string_view text);

}  // namespace kdx
