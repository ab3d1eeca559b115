// save_commands.h: Save, Save All, Save As and Save Copy As.
#pragma once

namespace kdx {

// False when cancelled or not written completely; the board then counts as unsaved and keeps its history.
bool SaveBoard();
bool SaveBoardAs();
bool SaveBoardCopyAs();  // the board keeps its name
void SaveAllBoards();

}  // namespace kdx
