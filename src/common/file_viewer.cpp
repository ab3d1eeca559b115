// file_viewer.cpp: starts the viewers of the options.
#include "common/file_viewer.h"

#include "common/messages.h"
#include "common/options.h"
#include "common/progress.h"
#include "platform/programs.h"

namespace kdx {

bool KeepFocusAfterCommand = false;

void LaunchFileViewer(const std::string& fileName, bool useSpreadsheet) {
  const std::string& program = useSpreadsheet ? Options->CsvEditorName : Options->AsciiEditorName;
  if (OperationAborted || program.empty()) return;
  if (ShowFileWith(program, fileName))
    KeepFocusAfterCommand = true;
  else
    ShowStopMessage("No program on this desktop shows the file :\r" + fileName);
}

}  // namespace kdx
