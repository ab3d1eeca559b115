// open_boards.h: the boards that are open in windows.
#pragma once

#include <vector>

#include "boarddb/board.h"

namespace kdx {

// The newest first. The frame keeps it; walk a copy when a board may close meanwhile.
inline std::vector<Board*> OpenBoardList;

}  // namespace kdx
