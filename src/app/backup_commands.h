// backup_commands.h: when backups are made, and how one comes back.
#pragma once

namespace kdx {

void StartAutoBackup();  // from now on until the program ends
// Also keeps the list of what the next session offers, should this one be cut off.
void BackUpWhenDue();
void ForgetBackups();  // the session ends, and what is in no file yet is not wanted
// For the end of the session: backs up and lists what was changed. False while something has to end first; to be called
// again then.
bool RescueBoards();
// What an earlier session has backed up, but not saved: asks for each board whether its changes are to come back.
void OfferRescuedBoards();
void RestoreFromBackup();

}  // namespace kdx
