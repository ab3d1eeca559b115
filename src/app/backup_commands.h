// backup_commands.h: when backups are made, and how one comes back.
#pragma once

namespace kdx {

void StartAutoBackup();  // from now on until the program ends
void RestoreFromBackup();

}  // namespace kdx
