// code_page.h: texts between UTF-8, the program's form, and code page 936, the form in board files.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace kdx {

// GB18030 is read and written, so that every character has a form. A byte that is no character
// becomes one of 128 private characters in the UTF-8 text and comes back as the same byte.
std::string DecodeText(std::string_view bytes);
std::string EncodeText(std::string_view text);

// Touches a to z only.
std::string UpperCase(std::string_view text);

// The bytes that a UTF-8 text takes in the code page; also its columns, a Chinese character counting as two.
size_t TextLength(std::string_view text);

// The longest beginning of a UTF-8 text that takes at most `length` bytes in the code page. Cuts no character.
std::string_view CutText(std::string_view text, size_t length);

}  // namespace kdx
