// auto_backup.h: numbered backups that are written from time to time beside the board files.
#pragma once

#include <string>

namespace kdx {

// Backs up every board that changed since its last backup when the interval of the options has passed. To be called
// often, while no command works on a board.
void AutoBackupTick();
void ResetAutoBackupClock();
void BackUpChangedBoards();  // now
// The current board, changed or not, before what can't be undone. Answers the file, beside the board's or, where there
// is none or its directory takes no other, among the user's settings; empty when none was written, which has been said.
// While the board has unsaved changes, the next session offers it (rescued_list.h).
std::string BackUpBoard();
std::string RescueBoard();  // the same without a word, when the program has to end

std::string BackupFileName(const std::string& boardFileName);    // the next one to write
std::string NewestBackupFile(const std::string& boardFileName);  // empty without one
std::string NewestBackupFile();                                  // of the current board

}  // namespace kdx
