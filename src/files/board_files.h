// board_files.h: opens board files of every format, and saves them so that no moment is without a whole one.
#pragma once

#include <string>

#include "common/file_dialogs.h"  // SaveType

namespace kdx {

enum LoadResult { Loaded, LoadedAndRepaired, LoadFailed, LoadedWithDamagedNetlist };

// Loads into the current board, which is empty. A failure has been reported.
// `hasBoardRecord`: the file carried the board's own location, grids and view.
LoadResult LoadBoardFile(const std::string& fileName, bool& hasBoardRecord);
inline LoadResult LoadBoardFile(const std::string& fileName) {
  bool hasBoardRecord;
  return LoadBoardFile(fileName, hasBoardRecord);
}

// Writes the current board beside the old file and puts it in its place once it is complete; the old one stays as the
// backup. Whether the new file is in place. A failure has been reported and changes nothing.
bool SaveBoardFile(const std::string& fileName, SaveType type);

// The form that the board's file has, for whoever saves it without asking.
SaveType FormOfBoardFile();

// Where a board of this name is saved: its extension is always PCB, in the spelling that a file there has. A name
// without a directory lies in that of the last file dialog.
std::string SavedBoardFileName(const std::string& fileName);
// What is written then. Where the current board was opened through a link, that is the board file that it leads to. Any
// other link may have come with somebody's folder, and gives way to the board.
std::string FollowOpenedLink(const std::string& path);

}  // namespace kdx
