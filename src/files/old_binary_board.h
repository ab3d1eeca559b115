// old_binary_board.h: the older binary board files, "PCB FILE 7" and "PCB FILE 8", which are read only.
#pragma once

#include <string>

namespace kdx {

// Reads into the current board, which is empty. `version` is 7 or 8. False when the failure was reported or the user
// stopped.
bool ReadOldBinaryBoardFile(const std::string& fileName, int version, bool& hasBoardRecord);

}  // namespace kdx
