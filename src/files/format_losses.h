// format_losses.h: what the older file formats can't hold.
#pragma once

#include <string>

#include "common/file_dialogs.h"

namespace kdx {

// A line for each kind of thing on the current board that would be missing in such a file, or another one there.
std::string ListWhatIsLost(SaveType type);

}  // namespace kdx
