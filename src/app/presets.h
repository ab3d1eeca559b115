// presets.h: the commands that set one current value: layer, grids, sizes, zoom and the like.
#pragma once

#include <vector>

namespace kdx {

struct PresetCommand {
  int number;
  unsigned flags;  // CommandFlags
};
std::vector<PresetCommand> ListPresets();
void RunPreset(int command);
// Those whose value is the current one; the entry for other values where no preset has it.
std::vector<int> FindCurrentPresets();

void SelectLayerPreset(int layer);  // also for the list of the status bar

void NewOriginCommand();
void ResetOriginCommand();

}  // namespace kdx
