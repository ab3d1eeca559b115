// gerber_import_commands.cpp: asks for the film and shows the board with what was read.
#include "output/commands/gerber_import_commands.h"

#include <string>

#include "boarddb/board.h"
#include "boarddb/extents.h"
#include "boarddb/undo.h"
#include "common/cursor.h"
#include "common/file_dialogs.h"
#include "common/messages.h"
#include "edit/changed_objects.h"
#include "output/gerber_import.h"
#include "view/zoom.h"

namespace kdx {

namespace {

// Reads films back onto the board as one undo group. Both commands go through Import, which asks
// for a name, runs the reader it was given, and marks and shows the board if something changed.
void ShowWholeBoard() {
  ComputeBoardExtents();
  ZoomToBoard();
}

void Import(void (*read)(const std::string& name)) {
  std::string name = "*.G??";
  if (!AskExistingFileName("", name, "", 194)) return;
  const BusyCursor busy;
  BeginUndoGroup("Import Gerber");
  read(name);
  // Stopped work is taken back first; otherwise a stopped import could go on to the message about
  // a missing film or mark the board as modified.
  if (TakeBackStoppedWork()) return;
  if (!HasStepChanges()) return ShowStopMessage("No Film Found In " + name);
  MarkBoardModified();
  ShowWholeBoard();
}

}  // namespace

void ImportGerberFile() {
  Import([](const std::string& name) { ReadGerberFile(name); });
}

void ImportBatchGerber() {
  Import([](const std::string& name) { ReadGerberFiles(name, ShowWholeBoard); });
}

}  // namespace kdx
