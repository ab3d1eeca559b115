// file_at_fault.h: what stop messages name below their text.
#pragma once

#include <string>

namespace kdx {

// A path, and more in lines. Readers set it with a `ValueScope`; a file error brings its own.
extern std::string fileAtFault;

void ShowFileNotFoundMessage(const std::string& path);

}  // namespace kdx
