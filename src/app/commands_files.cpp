// commands_files.cpp: the commands of board files and libraries, one a line.
#include "app/backup_commands.h"
#include "app/command_lists.h"
#include "files/commands/library_browser.h"
#include "files/commands/pad_library.h"
#include "files/commands/save_commands.h"
#include "files/rotations.h"

namespace kdx {

// Supplies the rows for saving boards, library dialogs and restoring a backup, which the command
// index copies into its slots by number.
std::span<const Command> FileCommands() {
  // The lambdas give the handler a procedure without arguments or result. Row 273 is greyed while
  // the board's placer window is open.
  static const Command commands[] = {
      {114, "SaveBoard", Interactive, [] { SaveBoard(); }},
      {115, "SaveAllBoards", Interactive, SaveAllBoards},
      {116, "SaveBoardAs", Interactive, [] { SaveBoardAs(); }},
      {117, "SaveBoardCopyAs", 0, [] { SaveBoardCopyAs(); }},
      {173, "RunLibraryBrowseDialog", Interactive, RunLibraryBrowseDialog},
      {228, "RunPadLibraryDialog", Interactive, RunPadLibraryDialog},
      {255, "RecalculateSelectedRotations", 0, RecalculateSelectedRotations},
      {273, "RestoreFromBackup", NotWhilePlacing, RestoreFromBackup},
  };
  return commands;
}

}  // namespace kdx
