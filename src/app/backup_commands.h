// backup_commands.h: when backups are made, and how one comes back.
#pragma once

namespace kdx {

void StartAutoBackup();  // from now on until the program ends
// For the end of the session: backs up and lists what was changed. False while something has to end first; to be called
// again then.
bool RescueBoards();
// What was backed up because the session ended: asks for each board whether its changes are to come back.
void OfferRescuedBoards();
void RestoreFromBackup();

}  // namespace kdx
