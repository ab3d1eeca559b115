// backup_commands.h: when backups are made, and how one comes back.
#pragma once

namespace kdx {

void StartAutoBackup();  // from now on until the program ends
// What was backed up because the session ended: asks for each board whether its changes are to come back.
void OfferRescuedBoards();
void RestoreFromBackup();

}  // namespace kdx
