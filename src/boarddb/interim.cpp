// interim.cpp: what waits for the history and the settings blocks that are being built.
#include "boarddb/board.h"
#include "boarddb/settings.h"
#include "boarddb/undo.h"

namespace kdx {

void ClearUndoStack() {}
void ClearRedoStack() {}

SettingsBlocks& GetSettingsBlocks() {
  static SettingsBlocks defaults;
  return CurrentBoard ? CurrentBoard->Settings : defaults;
}

}  // namespace kdx
