// format_losses.h: what the older file formats can't hold.
#pragma once

#include <optional>
#include <string>

#include "boarddb/records.h"
#include "common/file_dialogs.h"

namespace kdx {

// What of the current board would not come back from such a file, or come back as something else, in lines. Nothing
// after a failure, which was reported.
std::optional<std::string> ListWhatIsLost(SaveType type);

// The size of a pad on its own layer as it lies on the board, since these formats know no turned pads.
WorldPoint GetSizeAsItLies(const Pad* pad);

}  // namespace kdx
