// drill_command.cpp: asks for the name, marks the holes on the picture as they are written, and shows the report.
#include "output/commands/drill_command.h"

#include <string>

#include "boarddb/board.h"
#include "common/cursor.h"
#include "common/file_dialogs.h"
#include "common/file_names.h"
#include "common/file_viewer.h"
#include "common/messages.h"
#include "common/progress.h"
#include "common/slots.h"
#include "common/units.h"
#include "common/value_scope.h"
#include "output/drill_files.h"
#include "platform/files.h"
#include "platform/io_result.h"
#include "view/draw_state.h"
#include "view/shapes.h"

namespace kdx {

namespace {

void DrawHoleCross(WorldPoint at) {
  constexpr Length arm = Mil(30), width = Mil(1);
  SetDrawMode(NormalMode);
  SelectLayerColour(MultiLayer);
  DrawTrackLine(at.X - arm, at.Y, at.X + arm, at.Y, width);
  DrawTrackLine(at.X, at.Y - arm, at.X, at.Y + arm, width);
}

// The file that the drill reads has the name that notes on the board may have.
bool MayReplaceText(const std::string& name) {
  if (!FileExists(name)) return true;
  const IoResultAside aside;  // one that can't be read is asked about
  const std::string text = ReadWholeFile(name).value_or("");
  const bool isOfDrill = text.starts_with("M48") || text.starts_with("M72");
  return isOfDrill || AskOverwriteFile(name) == ButtonYes;
}

}  // namespace

void GenerateNcDrillFiles() {
  std::string name = ChangeFileExtension(GetBoardFileName(), "DRL");
  if (!AskDrillFileName(name) || !MayReplaceText(ChangeFileExtension(name, "TXT"))) return;
  const std::string report = ChangeFileExtension(name, "DRR");
  bool any;
  {
    const BusyCursor busy;
    const ValueScope marks(drillHoleWritten, std::function<void(WorldPoint)>(DrawHoleCross));
    any = WriteDrillFiles(report);
  }
  if (any)
    CallRedrawViewHook();
  else if (!OperationAborted)
    ShowNoHolesMessage();
  LaunchFileViewer(report);
}

}  // namespace kdx
