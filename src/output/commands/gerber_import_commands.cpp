// gerber_import_commands.cpp: asks for a film, and reads it or the whole set that it belongs to.
#include "output/commands/gerber_import_commands.h"

#include "boarddb/board.h"
#include "boarddb/extents.h"
#include "boarddb/undo.h"
#include "common/cursor.h"
#include "common/file_dialogs.h"
#include "common/progress.h"
#include "output/gerber_import.h"
#include "output/output_layers.h"
#include "view/zoom.h"

namespace kdx {

namespace {

bool AskFilm(std::string& name) {
  name = "*.G??";
  return AskExistingFileName("", name, "", 194);
}

void ShowWholeBoard() {
  ComputeBoardExtents();
  ZoomToBoard();
}

void ReadOntoLayer(const std::string& name, int layer) {
  if (!layer || OperationAborted || !FileExists(name)) return;
  const int before = GetCurrentLayer();
  SetCurrentLayer(layer);
  ReadGerberFile(name);
  SetCurrentLayer(before);
}

}  // namespace

void ImportGerberFile() {
  std::string name;
  if (!AskFilm(name)) return;
  const BusyCursor busy;
  BeginUndoGroup("Import Gerber");
  MarkBoardModified();
  ReadGerberFile(name);
  ShowWholeBoard();
}

void ImportBatchGerber() {
  std::string name;
  if (!AskFilm(name)) return;
  const BusyCursor busy;
  const SplitPath split = SplitFileName(name);
  const std::string base = split.directory + split.baseName;
  BeginUndoGroup("Import Gerber");
  MarkBoardModified();
  for (int code = 1; code < static_cast<int>(GerberLayerCodes.size()); ++code)
    ReadOntoLayer(base + ".G" + std::string(GerberLayerCodes[code]), OutputCodeToLayer(code));
  for (const char* extension : {".DDR", ".DGD"}) ReadOntoLayer(base + extension, DrillDrawingLayer);
  ShowWholeBoard();
}

}  // namespace kdx
