// hyperlynx_export.h: the board for a program that simulates signals.
#pragma once

#include <string>

namespace kdx {

// False when the file was not written, which is reported; an old file stays then.
bool WriteHyperLynxFile(const std::string& fileName);

}  // namespace kdx
