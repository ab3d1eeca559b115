// file_viewer.cpp: starts the viewers of the options.
#include "common/file_viewer.h"

#include "common/messages.h"
#include "common/options.h"
#include "common/program_dialog.h"
#include "common/progress.h"
#include "platform/code_page.h"
#include "platform/files.h"
#include "platform/programs.h"
#include "platform/utf8.h"

namespace kdx {

bool KeepFocusAfterCommand = false;

namespace {

// In a window of our own, where the desktop has no program for texts.
void ShowFile(const std::string& fileName) {
  const std::optional<std::string> text = ReadWholeFile(fileName);
  if (!text) return ReportUnreadableFile();
  TProgramDialog dialog("SHOW_FILE");
  dialog.SetCaption(fileName);
  dialog.SetText(101, IsUtf8(*text) ? *text : DecodeText(*text));
  dialog.Run();
}

}  // namespace

bool LaunchProgram(const std::string& program, const std::vector<std::string>& arguments) {
  if (!StartProgram(program, arguments)) return false;
  KeepFocusAfterCommand = true;
  return true;
}

void LaunchFileViewer(const std::string& fileName, bool useSpreadsheet) {
  const std::string& program = useSpreadsheet ? Options->CsvEditorName : Options->AsciiEditorName;
  if (OperationAborted || program.empty()) return;
  if (ShowFileWith(program, fileName))
    KeepFocusAfterCommand = true;
  else
    ShowFile(fileName);
}

}  // namespace kdx
