// auto_backup.h: numbered backups that are written from time to time beside the board files.
#pragma once

#include <string>

namespace kdx {

// Backs up every board that changed since its last backup when the interval of the options has passed. To be called
// often, while no command works on a board.
void AutoBackupTick();
void ResetAutoBackupClock();
void BackUpChangedBoards();  // now
// The current board, changed or not, before what can't be undone. Answers the file; empty when none was written, which
// has been said.
std::string BackUpBoard();

// Backs up the current board when the program has to end, and answers where. Where the board's directory takes no file
// or has gone with its disk, that is among the user's settings. Empty when there is no place at all.
std::string RescueBoard();

std::string BackupFileName(const std::string& boardFileName);    // the next one to write
std::string NewestBackupFile(const std::string& boardFileName);  // empty without one

}  // namespace kdx
