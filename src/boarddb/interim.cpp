// interim.cpp: what waits for the settings blocks that are being built.
#include "boarddb/board.h"
#include "boarddb/settings.h"

namespace kdx {

SettingsBlocks& GetSettingsBlocks() {
  static SettingsBlocks defaults;
  return CurrentBoard ? CurrentBoard->Settings : defaults;
}

}  // namespace kdx
