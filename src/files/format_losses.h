// format_losses.h: what the older file formats can't hold.
#pragma once

#include <string>

#include "boarddb/records.h"
#include "common/file_dialogs.h"

namespace kdx {

// A line for each kind of thing on the current board that would be missing in such a file, or another one there.
std::string ListWhatIsLost(SaveType type);

// The size of a pad on its own layer as it lies on the board, since these formats know no turned pads.
WorldPoint GetSizeAsItLies(const Pad* pad);

}  // namespace kdx
