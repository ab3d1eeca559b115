// command_table.cpp: finds a command by its number.
#include "app/command_table.h"

#include <vector>

#include "app/command_lists.h"
#include "app/presets.h"

namespace kdx {

namespace {

// Gathers the command lists and the presets into one vector on first use, with the command number
// as the index, so a lookup needs no search. A slot that nothing fills keeps number 0, which
// FindCommand reports as nil. ReplaceCommand overwrites a slot in place, so pointers already
// handed out show the new command.
constexpr int lastWindowCommand = 1003;  // the highest number of all

std::vector<Command> IndexCommands() {
  std::vector<Command> index(lastWindowCommand + 1);
  for (const auto list : commandLists)
    for (const Command& command : list()) index[command.number] = command;
  // Presets come after the lists, so a preset takes the slot if numbers collide.
  for (const PresetCommand& preset : ListPresets())
    index[preset.number] = {preset.number, "RunPreset", preset.flags, RunPreset};
  return index;
}

std::vector<Command>& Index() {
  static std::vector<Command> index = IndexCommands();
  return index;
}

}  // namespace

const Command* FindCommand(int number) {
  const std::vector<Command>& index = Index();
  return number > 0 && number < static_cast<int>(index.size()) && index[number].number ? &index[number] : nullptr;
}

void ReplaceCommand(const Command& command) { Index()[command.number] = command; }

}  // namespace kdx
