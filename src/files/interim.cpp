// interim.cpp: what waits for the opening and saving of board files, which is being built.
#include "files/board_files.h"
#include "files/text_board.h"

namespace kdx {

LoadResult LoadBoardFile(const std::string& fileName, bool& hasBoardRecord) {
  const TextBoardResult result = ReadTextBoardFile(fileName, 9);
  hasBoardRecord = result.HasBoardRecord;
  return result.Read ? Loaded : LoadFailed;
}

bool SaveBoardAs() { return false; }

}  // namespace kdx
