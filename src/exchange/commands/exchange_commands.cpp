// exchange_commands.cpp: asks for the file, and says what was left out.
#include "exchange/commands/exchange_commands.h"

#include <string>

#include "boarddb/board.h"
#include "boarddb/extents.h"
#include "boarddb/lists.h"
#include "boarddb/undo.h"
#include "boarddb/walks.h"
#include "common/commands.h"
#include "common/cursor.h"
#include "common/file_dialogs.h"
#include "common/file_names.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/slots.h"
#include "common/status_line.h"
#include "common/strings.h"
#include "common/texts.h"
#include "common/window_helpers.h"
#include "edit/changed_objects.h"
#include "exchange/dxf_export.h"
#include "exchange/dxf_import.h"
#include "exchange/hyperlynx_export.h"
#include "platform/text_file.h"

namespace kdx {

namespace {

// Runs the exports and the DXF import from the file name to the closing messages. Two of the
// exports share a frame that disables the board windows and shows progress around a writer
// function, while the DXF export needs only a busy cursor. The import reads inside an undo group,
// then reports what was left out and posts a zoom command.
constexpr int zoomToBoard = 539;  // a command

// The frame of the files for other programs.
void RunExport(const std::string& fileName, const char* format, bool (*write)(const std::string& fileName)) {
  RenumberBoardRecords();
  {
    const BoardWindowsDisabled disabled;
    const ProgressPhase phase(LoadResourceText(368) + " " + fileName + " (" + format + ")", 0, true);
    int nets = 0, components = 0;
    ForEachNet([&](Net*) { ++nets; });
    ForEachComponent([&](Component*) { ++components; });
    // Steps expected of the writer: 10 nets and 5 components give 4 * 10 + 8 * 5 = 80.
    SetProgressTotal(4 * nets + 8 * components);
    write(fileName);
  }
  // Comes after the block, so the progress phase has ended and the windows are released before the
  // status line is cleaned up.
  ClearStatusTexts();
  UpdateStatusLine();
}

// The other program takes an empty file.
bool WriteBetaSoftFile(const std::string& fileName) {
  TextFile file;
  file.Create(fileName);
  return CloseWrittenFile(file);
}

}  // namespace

void ExportBetaSoft() {
  std::string name = ChangeFileExtension(GetBoardFileName(), "inp");
  if (AskBetaSoftFileName(name)) RunExport(name, "BetaSoft", WriteBetaSoftFile);
}

void ExportHyperLynx() {
  std::string name = ChangeFileExtension(GetBoardFileName(), "hyp");
  if (AskHyperLynxFileName(name)) RunExport(name, "HyperLynx", WriteHyperLynxFile);
}

void ExportDxf() {
  std::string name = ChangeFileExtension(GetBoardFileName(), "DXF");
  if (!AskDxfFileName(name)) return;
  const BusyCursor busy;
  WriteDxfFile(name);
}

void ImportDxf() {
  std::string name = "*.DXF";
  if (!AskExistingFileName("DXF File", name, "dxf", 0)) return;
  std::optional<DxfLeftOut> leftOut;
  {
    const BusyCursor busy;
    BeginUndoGroup("Import DXF");
    leftOut = ReadDxfFile(name);
    // No result, or work that was stopped and taken back, ends the import without a message from
    // here.
    if (!leftOut || TakeBackStoppedWork()) return;
    ComputeBoardExtents();
    // A file that added nothing leaves the board's modified mark alone.
    if (HasStepChanges()) MarkBoardModified();
  }
  std::string message;
  if (leftOut->OutOfRange > 0) message = "Entities Out Of Range Left Out : " + LongToStr(leftOut->OutOfRange);
  // One line for each kind, with a return only between lines: 3 of one kind and 2 of another give
  // two lines. Inside the loop, name is the kind and hides the file name.
  for (const auto& [name, count] : leftOut->NotKnown)
    message += (message.empty() ? "" : "\r") + std::string("Entities Left Out : ") + LongToStr(count) + " " + name;
  // Reached with an empty message only if nothing was left out either; a file whose entities were
  // all left out gets the list instead.
  if (message.empty() && !HasStepChanges()) return ShowStopMessage("No Drawing Found In " + name);
  if (!message.empty()) ShowInfoMessage(message);
  PostCommand(zoomToBoard);
}

}  // namespace kdx
