// board_files.h: opens and saves board files of every format.
#pragma once

#include <string>

namespace kdx {

enum LoadResult { Loaded, LoadedAndRepaired, LoadFailed, LoadedWithDamagedNetlist };

// Loads into the current board, which is empty. A failure has been reported.
// `hasBoardRecord`: the file carried the board's own location, grids and view.
LoadResult LoadBoardFile(const std::string& fileName, bool& hasBoardRecord);

enum SaveType { SaveBinary, SaveText, SaveQuillbay, SaveOldText };

// Through a temporary file; the previous file stays as the backup. A failure has been reported and changes nothing.
bool SaveBoardFile(const std::string& fileName, SaveType type);

bool SaveBoard();
void SaveAllBoards();
bool SaveBoardAs();  // false when cancelled or not written completely
bool SaveBoardCopyAs();

}  // namespace kdx
