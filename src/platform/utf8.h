// utf8.h: tells texts in UTF-8 from those in the code page, which look alike at times.
#pragma once

#include <string_view>

namespace kdx {

// For files of other programs, which may be of today or of then.
bool IsUtf8(std::string_view bytes);

}  // namespace kdx
