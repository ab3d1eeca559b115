// own_commands.h: gives the program its commands back that a test has replaced by its own.
#pragma once

#include "app/command_table.h"

namespace kdx {

struct OwnCommands {
  const Command before[2] = {*FindCommand(31), *FindCommand(32)};
  ~OwnCommands() {
    for (const Command& command : before) ReplaceCommand(command);
  }
};

}  // namespace kdx
