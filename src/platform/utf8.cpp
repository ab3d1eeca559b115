// utf8.cpp: looks at the bytes of a text.
#include "platform/utf8.h"

namespace kdx {

// Nearly every Chinese text of the code page has bytes that UTF-8 has not. Single characters may look like a letter of
// two bytes: on those alone a text is UTF-8 only when they are the signs and letters that stand with values and names.
bool IsUtf8(std::string_view bytes) {
  const auto isUsual = [](int code) {
    return code >= 0xC0 ? code <= 0xFF || code == 0x3A9 || code == 0x3BC : code >= 0xB0 && code <= 0xB5;
  };
  bool hasLong = false, hasUnusual = false;
  for (std::size_t i = 0; i < bytes.size();) {
    const unsigned char first = static_cast<unsigned char>(bytes[i]);
    const int more = first < 0x80                      ? 0
                     : first >> 5 == 6 && first > 0xC1 ? 1
                     : first >> 4 == 14                ? 2
                     : first >> 3 == 30                ? 3
                                                       : -1;
    if (more < 0 || more >= int(bytes.size() - i)) return false;
    for (int k = 1; k <= more; ++k)
      if ((static_cast<unsigned char>(bytes[i + k]) & 0xC0) != 0x80) return false;
    hasLong |= more > 1;
    hasUnusual |= more == 1 && !isUsual((first & 31) << 6 | (bytes[i + 1] & 63));
    i += more + 1;
  }
  return hasLong || !hasUnusual;
}

}  // namespace kdx
